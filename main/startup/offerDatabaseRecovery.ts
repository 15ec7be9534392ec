import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { copyFile } from '../../platform/files/copyFile';
import { renameFile } from '../../platform/files/renameFile';
import type { DesktopShell } from '../../platform/shell';
import { copiesOf } from '../../src/backend/database/upgradeBackups';
import { OpenError } from '../../src/backend/database/OpenError';
import { messageOf } from '../../src/backend/failure';
import { flushToDisk, isGone } from '../../src/backend/files';
import { causeInWords } from '../../src/shared/text/causeInWords';
import { timestampOf } from '../../src/shared/text/timestampOf';
import { PATH_TO_DB_FILE, PATH_TO_DB_MARK } from '../../src/constants/paths';
import type { Trouble } from '../../src/types/trouble';
import { tellTrouble } from '../windows/tellTrouble';

const inWords = (error: unknown): string => {
  const text = messageOf(error);
  return causeInWords({ text }) ?? text;
};

/**
 * The data folder cannot be opened: says why. Only when it is the database that fails may the user set that aside and
 * begin anew. True when all is to be opened once more.
 */
export async function offerDatabaseRecovery(shell: DesktopShell, error: unknown): Promise<boolean> {
  console.error(error);
  const [copy] = error instanceof OpenError ? copiesOf(PATH_TO_DB_FILE) : [];
  const trouble: Trouble =
    error instanceof OpenError
      ? {
          title: 'Не удалось открыть базу данных',
          path: error.file,
          reason: inWords(error.cause),
          copyOf: copy && new Date(copy.madeAt).toLocaleDateString('ru', { dateStyle: 'long' }),
          ways: [
            ...(copy ? (['takeCopy'] as const) : []),
            existsSync(error.file) ? 'setAside' : 'beginAnew',
            'retry',
          ],
        }
      : {
          title: 'Не удалось открыть папку данных',
          path: (error as NodeJS.ErrnoException).path,
          reason: inWords(error),
          ways: ['retry'],
        };
  const choice = await tellTrouble(shell, trouble);
  try {
    if (choice === 'setAside' || choice === 'beginAnew') {
      await setAside(PATH_TO_DB_FILE);
      await rm(PATH_TO_DB_MARK, { force: true });
    }
    if (choice === 'takeCopy') await putInPlace(copy!.path, PATH_TO_DB_FILE);
  } catch (cause) {
    // The database still can't be opened, so the user keeps all ways.
    return offerDatabaseRecovery(
      shell,
      error instanceof OpenError ? new OpenError(error.file, cause) : cause,
    );
  }
  return choice !== 'quit';
}

/** Until the copy is whole, the old file keeps its place: the disk may be full. */
async function putInPlace(copy: string, path: string): Promise<void> {
  const unfinished = `${path}.part`;
  try {
    await copyFile(copy, unfinished);
    await flushToDisk(unfinished);
    await setAside(path);
    await renameFile(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => {});
    throw error;
  }
}

/** Never deletes: the old file keeps its content beside the new one, with what it had not yet taken in. */
async function setAside(path: string): Promise<void> {
  // With its milliseconds: a copy that is damaged as well may follow at once.
  const mark = timestampOf().replace(/\D/g, '') + String(Date.now() % 1000).padStart(3, '0');
  await renameFile(path, `${path}.${mark}`).catch((error: unknown) => {
    if (!isGone(error)) throw error;
  });
  for (const part of ['-wal', '-shm', '-number']) {
    await renameFile(path + part, `${path}.${mark}${part}`).catch(() => {});
  }
}
