import { rename } from 'node:fs/promises';
import type { DesktopShell } from '../platform/shell';
import { messageOf } from '../src/backend/failure';
import { timestampOf } from '../src/shared/timestampOf';
import { PATH_TO_DB_FILE } from '../src/constants/paths';
import { bridgeScript } from './windows/bridge';

type Choice = 'retry' | 'setAside' | 'quit';

/**
 * The store cannot be opened: says why, and sets the file aside when the user wants to begin anew. Often nothing is
 * wrong with it: the disk was full, or another program held the file. True when it is to be opened once more.
 */
export async function offerFreshDatabase(shell: DesktopShell, error: unknown): Promise<boolean> {
  console.error(error);
  const window = shell.openWindow({
    page: 'trouble.html',
    width: 560,
    height: 420,
    isResizable: false,
    messages: {
      toMain: { names: ['retry', 'setAside', 'quit'] satisfies Choice[] },
      toPage: { names: ['trouble'] },
    },
    script: bridgeScript,
  });
  // The path stands above it already.
  const { cause = error } = error as Error;
  window.send('trouble', { path: PATH_TO_DB_FILE, reason: messageOf(cause) });
  const choice = await new Promise<Choice>((resolve) => {
    window.on('message', ({ name }) => resolve(name as Choice));
    window.on('closed', () => resolve('quit'));
  });
  await window.close();
  try {
    if (choice === 'setAside') await setAside(PATH_TO_DB_FILE);
  } catch (cause) {
    return offerFreshDatabase(shell, cause);
  }
  return choice !== 'quit';
}

/** Never deletes: the old file keeps its content beside the new one, with what it had not yet taken in. */
async function setAside(path: string): Promise<void> {
  const mark = timestampOf().replace(/\D/g, '');
  await rename(path, `${path}.${mark}`);
  for (const part of ['-wal', '-shm']) await rename(path + part, `${path}.${mark}${part}`).catch(() => {});
}
