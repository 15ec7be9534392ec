import { stat } from 'node:fs/promises';
import { factsDiffer } from '../../shared/files/factsDiffer';
import type { FileFacts, FileInfo } from '../../types/fileInfo';
import { fileInfoOf } from './getFileInfo';

/**
 * Returns the properties of a file, or undefined if it cannot be accessed: the operation that needs the file reports the error.
 * Throws if the path is no regular file.
 */
export async function statIfExists(path: string): Promise<FileInfo | undefined> {
  const found = await stat(path).catch(() => undefined);
  // Reading from a pipe or a device may never end.
  if (found && !found.isFile()) throw new Error('Это не файл');
  return found && fileInfoOf(path, found);
}

/**
 * Throws if the file was modified after `noted`, its state when it was read. Without this check, the changes would be lost, or
 * signed although the user has not seen them. The ctime is not compared, because backups and new hard links change it but not the
 * content.
 */
export async function expectUnchanged(
  noted: FileFacts,
  message = `Файл изменился во время обработки: ${noted.path}`,
): Promise<void> {
  const now = await statIfExists(noted.path);
  if (now && factsDiffer(noted, now, ['size', 'mtime'])) throw new Error(message);
}

const SINCE_CONFIRMED = 'Файл изменился после подтверждения. Проверьте его и запустите операцию ещё раз';

/** Throws if the file was modified since the user confirmed the operation. */
export async function expectConfirmed(confirmed: FileFacts | undefined): Promise<void> {
  if (confirmed) await expectUnchanged(confirmed, SINCE_CONFIRMED);
}

export const changedSinceConfirmedError = (): Error => new Error(SINCE_CONFIRMED);
