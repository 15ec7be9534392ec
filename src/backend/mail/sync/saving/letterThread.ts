/** A thread that saves letters: a new account brings tens of thousands. */
import { parseUnprotectedMessage } from '../../../../../platform/mail/parseUnprotectedMessage';
import { answerCalls } from '../../../../../platform/threads/answerCalls';
import { DataBase } from '../../../database';
import { setStores } from '../../../singletons';
import type { SaveLettersTask } from './saveLettersInThread';
import { saveLetters } from './saveLetters';

const dataBase = new DataBase({ role: 'worker' });
/**
 * The library waits by itself here. It asks ever more seldom, so that all others go first, and it fails nothing: a failure in a
 * thread whose process is ending would take that down with an abort.
 */
dataBase.rows('PRAGMA busy_timeout = 5000');
/** A power cut may take the letters that came last: their server still has them, and they come again. */
dataBase.run('PRAGMA synchronous = normal');
// No certificates: letters that need them are left to the caller.
setStores({ dataBase, certStore: undefined as never });

answerCalls(async (message) => {
  const { target, letters, folder } = message as SaveLettersTask;
  // This one's server will not have them. It stays so, since orders overlap.
  if (target.account.eraseMailFromServer) dataBase.run('PRAGMA synchronous = full');
  try {
    return { result: await saveLetters(target, letters, folder, parseUnprotectedMessage) };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }
});
