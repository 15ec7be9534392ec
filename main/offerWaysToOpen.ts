import { renameFile } from '../platform/files/renameFile';
import type { DesktopShell } from '../platform/shell';
import { OpenError } from '../src/backend/database/OpenError';
import { messageOf } from '../src/backend/failure';
import { causeInWords } from '../src/shared/causeInWords';
import { timestampOf } from '../src/shared/timestampOf';
import { PATH_TO_DB_FILE } from '../src/constants/paths';
import { tellTrouble } from './windows/tellTrouble';

const inWords = (error: unknown): string => {
  const text = messageOf(error);
  return causeInWords({ text }) ?? text;
};

/**
 * The data folder cannot be opened: says why. Only when it is the database that fails may the user set that aside and
 * begin anew. True when all is to be opened once more.
 */
export async function offerWaysToOpen(shell: DesktopShell, error: unknown): Promise<boolean> {
  console.error(error);
  const trouble =
    error instanceof OpenError
      ? {
          title: 'Не удалось открыть базу данных',
          path: error.file,
          reason: inWords(error.cause),
          ways: ['setAside', 'retry'] as const,
        }
      : {
          title: 'Не удалось открыть папку данных',
          path: (error as NodeJS.ErrnoException).path,
          reason: inWords(error),
          ways: ['retry'] as const,
        };
  const choice = await tellTrouble(shell, trouble);
  try {
    if (choice === 'setAside') await setAside(PATH_TO_DB_FILE);
  } catch (cause) {
    return offerWaysToOpen(shell, cause);
  }
  return choice !== 'quit';
}

/** Never deletes: the old file keeps its content beside the new one, with what it had not yet taken in. */
async function setAside(path: string): Promise<void> {
  const mark = timestampOf().replace(/\D/g, '');
  await renameFile(path, `${path}.${mark}`);
  for (const part of ['-wal', '-shm']) {
    await renameFile(path + part, `${path}.${mark}${part}`).catch(() => {});
  }
}
