import { statSync } from 'node:fs';

/** Environment variable with the inode and path of the database that the main process has open. Workers inherit it. */
const VARIABLE = 'OPENED_DATABASE';

const inodeAndPath = (file: string): string => `${statSync(file, { throwIfNoEntry: false })?.ino} ${file}`;

export function noteOpened(file: string): void {
  process.env[VARIABLE] = inodeAndPath(file);
}

/**
 * Deletes what `noteOpened` has stored. Call this before the main process opens the file, which may have been replaced since an
 * earlier attempt.
 */
export function forgetOpened(): void {
  delete process.env[VARIABLE];
}

/** Whether the file was replaced since the main process opened it, for example by a backup. */
export function isDatabaseFileReplaced(file: string): boolean {
  const opened = process.env[VARIABLE];
  return opened !== undefined && opened.endsWith(` ${file}`) && opened !== inodeAndPath(file);
}

/**
 * Throws if the file was replaced. The `-wal` file still belongs to the old one, and SQLite would write it into the new one and
 * ruin it.
 */
export function ensureNotReplaced(file: string): void {
  if (isDatabaseFileReplaced(file))
    throw new Error('Файл базы данных заменён, пока программа работала: закройте её и запустите снова');
}
