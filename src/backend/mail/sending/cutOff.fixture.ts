import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { SendMessageParams } from '../../../types/mailRequests';
import { sendingFunctions } from '../../backendDriver/functions/sending';
import { openStores } from '../../openStores';
import { dataBase } from '../../singletons';
import { dieAfter } from '../dieAfter.fixture';
import { withSessions } from '../server/ServerSessions';
import { uploadUnfiledLetters } from './uploadUnfiledLetters';
import { waitForCopyUploads } from './saveSentCopy';

/** A worker that saves or sends a letter and is killed right after the step, which is the name of a method. */
const [step = '', params = ''] = process.argv.slice(2);
const letter = JSON.parse(params) as SendMessageParams;
openStores('worker');
dieAfter(step, IMAPSession.prototype);
await sendingFunctions[letter.isDraft ? 'saveMessageDraft' : 'sendMessage'](letter);
// Do what the next sync does: upload the copy.
await waitForCopyUploads();
dataBase.run('UPDATE UnfiledPreview SET notBefore = 0');
await withSessions((sessions) => uploadUnfiledLetters(sessions, letter.message.profileId));
