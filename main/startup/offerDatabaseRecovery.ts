import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { copyFile } from '../../platform/files/copyFile';
import { renameFile } from '../../platform/files/renameFile';
import type { DesktopShell } from '../../platform/shell';
import { listUpgradeBackups } from '../../src/backend/database/upgradeBackups';
import { OpenError } from '../../src/backend/database/OpenError';
import { messageOf } from '../../src/backend/failure';
import { flushToDisk, isNotFoundError } from '../../src/backend/files';
import { causeInWords } from '../../src/shared/text/causeInWords';
import { timestampOf } from '../../src/shared/text/timestampOf';
import { PATH_TO_DB_FILE, PATH_TO_DB_MARK } from '../../src/constants/paths';
import type { StartupProblem } from '../../src/types/StartupProblem';
import { showStartupTrouble } from '../windows/showStartupTrouble';

const inWords = (error: unknown): string => {
  const text = messageOf(error);
  return causeInWords({ text }) ?? text;
};

/**
 * Shows why the data folder cannot be opened. If the database is at fault, the user can restore a backup or start with a new
 * database. Returns true if the folder should be opened again.
 */
export async function offerDatabaseRecovery(shell: DesktopShell, error: unknown): Promise<boolean> {
  console.error(error);
  const [copy] = error instanceof OpenError ? listUpgradeBackups(PATH_TO_DB_FILE) : [];
  const trouble: StartupProblem =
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
  const choice = await showStartupTrouble(shell, trouble);
  try {
    if (choice === 'setAside' || choice === 'beginAnew') {
      await setAside(PATH_TO_DB_FILE);
      await rm(PATH_TO_DB_MARK, { force: true });
    }
    if (choice === 'takeCopy') await restoreBackup(copy!.path, PATH_TO_DB_FILE);
  } catch (cause) {
    // The database still cannot be opened, so offer the same choices again.
    return offerDatabaseRecovery(
      shell,
      error instanceof OpenError ? new OpenError(error.file, cause) : cause,
    );
  }
  return choice !== 'quit';
}

/** Replaces the database by a backup. The old file stays until the new one is complete, because the disk may be full. */
async function restoreBackup(copy: string, path: string): Promise<void> {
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

/** Renames the old database instead of deleting it, together with its write-ahead log, which may contain the latest changes. */
async function setAside(path: string): Promise<void> {
  // The milliseconds make the name unique, because the user may set aside a damaged backup right afterwards.
  const mark = timestampOf().replace(/\D/g, '') + String(Date.now() % 1000).padStart(3, '0');
  await renameFile(path, `${path}.${mark}`).catch((error: unknown) => {
    if (!isNotFoundError(error)) throw error;
  });
  for (const part of ['-wal', '-shm', '-number']) {
    await renameFile(path + part, `${path}.${mark}${part}`).catch(() => {});
  }
}
