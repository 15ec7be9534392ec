import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { SMTPAsyncSession } from '../../../../platform/mail/smtp/SMTPAsyncSession';
import type { SendMessageParams } from '../../../types/mailRequests';
import { sendingFunctions } from '../../backendDriver/functions/sending';
import { openStores } from '../../openStores';
import { dataBase } from '../../singletons';

/** A worker that saves or sends a letter and is killed as soon as it has done the named step. */
const [step = '', params = ''] = process.argv.slice(2);
const letter = JSON.parse(params) as SendMessageParams;
openStores('worker');
const actors = [dataBase, IMAPSession.prototype, SMTPAsyncSession.prototype] as unknown as Record<
  string,
  (...given: unknown[]) => unknown
>[];
const actor = actors.find((one) => step in one)!;
const act = actor[step]!;
actor[step] = async function (this: unknown, ...given) {
  await act.apply(this, given);
  process.kill(process.pid, 'SIGKILL');
};
await sendingFunctions[letter.isDraft ? 'saveMessageDraft' : 'sendMessage'](letter);
