import { stat } from 'node:fs/promises';
import { factsDiffer } from '../../shared/files/factsDiffer';
import type { FileFacts, FileInfo } from '../../types/fileInfo';
import { fileInfoOf } from './getFileInfo';

/** A file of the user's before anything is made of it. Nothing when it is not there: the operation tells of that. */
export async function statIfExists(path: string): Promise<FileInfo | undefined> {
  const found = await stat(path).catch(() => undefined);
  // Reading from a pipe or a device may never end.
  if (found && !found.isFile()) throw new Error('Это не файл');
  return found && fileInfoOf(path, found);
}

/**
 * For files that have been read: what was written into them since then would be lost, or not be what is signed. Backups and
 * links change the ctime alone, which says nothing of the contents.
 */
export async function expectUnchanged(
  noted: FileFacts,
  message = `Файл изменился во время обработки: ${noted.path}`,
): Promise<void> {
  const now = await statIfExists(noted.path);
  if (now && factsDiffer(noted, now, ['size', 'mtime'])) throw new Error(message);
}

const SINCE_CONFIRMED = 'Файл изменился после подтверждения. Проверьте его и запустите операцию ещё раз';

/** For files that the user has agreed to: somebody may have put something else into their place. */
export async function expectConfirmed(confirmed: FileFacts | undefined): Promise<void> {
  if (confirmed) await expectUnchanged(confirmed, SINCE_CONFIRMED);
}

export const notAsConfirmed = (): Error => new Error(SINCE_CONFIRMED);
