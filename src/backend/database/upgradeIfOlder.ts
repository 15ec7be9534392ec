import { fork } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { APP_DIR, PATH_TO_DB_FILE } from '../../constants/paths';
import { DataBase } from './DataBase';
import { OpenError } from './OpenError';
import { isPrepared } from './prepareFile';

/**
 * Upgrades an older database in a child process. With many letters this takes minutes, and the main process must keep responding.
 * `onBegin` is called if an upgrade is needed or the file cannot be opened.
 */
export async function upgradeIfOlder(onBegin: () => void): Promise<void> {
  if (!existsSync(PATH_TO_DB_FILE) || isUpToDate()) return;
  onBegin();
  const child = fork(join(APP_DIR, 'dist', 'upgradeProcess.js'), {
    stdio: 'inherit',
    // SQLite may write a temporary copy of the whole database, which would not fit into the temporary folder of many systems.
    env: { ...process.env, SQLITE_TMPDIR: dirname(PATH_TO_DB_FILE) },
  });
  const reason = await new Promise<string>((resolve) => {
    child.on('message', (text) => resolve(String(text)));
    child.on('error', ({ message }) => resolve(message));
    child.on('exit', (code, signal) => resolve(`обновление прервано (${signal ?? code})`));
  });
  if (reason) throw new OpenError(PATH_TO_DB_FILE, new Error(reason));
}

function isUpToDate(): boolean {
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
