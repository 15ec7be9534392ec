import { rename } from 'node:fs/promises';
import type { DesktopShell } from '../platform/shell';
import { messageOf } from '../src/backend/failure';
import { timestampOf } from '../src/shared/timestampOf';
import { PATH_TO_DB_FILE } from '../src/constants/paths';
import { bridgeScript } from './windows/bridge';

/** The store cannot be opened: says why, and sets the file aside when the user wants to begin anew. */
export async function offerFreshDatabase(shell: DesktopShell, error: unknown): Promise<boolean> {
  console.error(error);
  const window = shell.openWindow({
    page: 'trouble.html',
    width: 560,
    height: 360,
    isResizable: false,
    messages: { toMain: { names: ['setAside', 'quit'] }, toPage: { names: ['trouble'] } },
    script: bridgeScript,
  });
  window.send('trouble', { path: PATH_TO_DB_FILE, reason: messageOf(error) });
  const isWanted = await new Promise<boolean>((resolve) => {
    window.on('message', ({ name }) => resolve(name === 'setAside'));
    window.on('closed', () => resolve(false));
  });
  if (isWanted) await setAside(PATH_TO_DB_FILE);
  await window.close();
  return isWanted;
}

/** Never deletes: the old file keeps its content beside the new one, with what it had not yet taken in. */
async function setAside(path: string): Promise<void> {
  const mark = timestampOf().replace(/\D/g, '');
  await rename(path, `${path}.${mark}`);
  for (const part of ['-wal', '-shm']) await rename(path + part, `${path}.${mark}${part}`).catch(() => {});
}
