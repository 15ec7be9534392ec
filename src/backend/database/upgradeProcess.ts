import { isMainThread, parentPort, Worker } from 'node:worker_threads';
import { messageOf } from '../failure';
import { DataBase } from './DataBase';
import { OpenError } from './OpenError';

/**
 * Brings the database up to date beside the main process and says how that has ended: an empty text, or the reason why
 * not. The work is done in a thread, so that this process hears when the main one has died and ends at once; the next
 * start would otherwise find the file locked. The file bears it: it stands as its last finished step has left it.
 */
if (isMainThread) {
  const end = () => process.kill(process.pid, 'SIGKILL');
  process.on('disconnect', end);
  // The main process may have died while this one was still loading.
  if (!process.connected) end();
  new Worker(import.meta.filename)
    .on('message', (reason: string) => process.send?.(reason, () => process.exit()))
    .on('error', (error) => process.send?.(messageOf(error), () => process.exit()));
} else {
  let reason = '';
  try {
    new DataBase({ role: 'main' }).close();
  } catch (error) {
    reason = messageOf(error instanceof OpenError ? error.cause : error);
  }
  parentPort?.postMessage(reason);
}
