import { isMainThread, parentPort, Worker } from 'node:worker_threads';
import { messageOf } from '../failure';
import { DataBase } from './DataBase';
import { OpenError } from './OpenError';

/**
 * Upgrades the database and sends the main process an empty text, or the reason for a failure. The work runs in a thread, so that
 * this process can end at once if the main process dies: otherwise the next start would find the file locked. Ending is safe,
 * because each step is a transaction.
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
