import { fork } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { APP_DIR, PATH_TO_DB_FILE } from '../../constants/paths';
import { DataBase } from './DataBase';
import { OpenError } from './OpenError';
import { isPrepared } from './prepareFile';

/**
 * Brings the database of an earlier version up to date in a process of its own: with many letters that takes minutes,
 * and this one goes on showing its windows and answering later starts. `onBegin` is called when there is something to do.
 */
export async function upgradeIfOlder(onBegin: () => void): Promise<void> {
  if (!existsSync(PATH_TO_DB_FILE) || opensAtOnce()) return;
  onBegin();
  const child = fork(join(APP_DIR, 'dist', 'upgradeProcess.js'), {
    stdio: 'inherit',
    // The place for temporary files is often small, and the whole database may pass through it.
    env: { ...process.env, SQLITE_TMPDIR: dirname(PATH_TO_DB_FILE) },
  });
  const reason = await new Promise<string>((resolve) => {
    child.on('message', (text) => resolve(String(text)));
    child.on('error', ({ message }) => resolve(message));
    child.on('exit', (code, signal) => resolve(`обновление прервано (${signal ?? code})`));
  });
  if (reason) throw new OpenError(PATH_TO_DB_FILE, new Error(reason));
}

function opensAtOnce(): boolean {
  try {
    const dataBase = new DataBase({ role: 'worker' });
    try {
      return isPrepared(dataBase);
    } finally {
      dataBase.close();
    }
  } catch {
    return false;
  }
}
