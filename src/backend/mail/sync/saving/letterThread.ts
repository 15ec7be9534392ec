/** Worker thread that stores letters, because a new account may bring tens of thousands. */
import { parseUnprotectedMessage } from '../../../../../platform/mail/parseUnprotectedMessage';
import { answerCalls } from '../../../../../platform/threads/answerCalls';
import { DataBase } from '../../../database';
import { setStores } from '../../../singletons';
import type { SaveLettersTask } from './saveLettersInThread';
import { saveLetters } from './saveLetters';

const dataBase = new DataBase({ role: 'worker' });
/**
 * In this thread, SQLite itself waits for a locked database. Elsewhere, it throws an error, and `Connection` tries again at once.
 * Here, such an error could abort a process that is just ending. SQLite also tries less often, so that other connections go
 * first.
 */
dataBase.rows('PRAGMA busy_timeout = 5000');
/** Faster, but a power cut may lose the last letters. Their server still has them, so they are fetched again. */
dataBase.run('PRAGMA synchronous = normal');
// No certificates: letters that need them are left to the caller.
setStores({ dataBase, certStore: undefined as never });

answerCalls(async (message) => {
  const { target, letters, folder } = message as SaveLettersTask;
  // This account erases letters from its server, so a power cut must not lose them. The setting is not reset, because tasks
  // overlap.
  if (target.account.eraseMailFromServer) dataBase.run('PRAGMA synchronous = full');
  try {
    return { result: await saveLetters(target, letters, folder, parseUnprotectedMessage) };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }
});
