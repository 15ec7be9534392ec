import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoredAttachment } from '../../../types/messageAttachment';
import { messageOf } from '../../failure';
import { beforeAllExtensions, isDirectory } from '../../files';
import { dataBase } from '../../singletons';
import { getAttachments } from '../letters/attachments';
import { type AttachmentToWrite, fileNameOf, writeAttachmentFiles } from '../letters/writeAttachmentFiles';
import { throwIfServerUnreachable } from './throwIfServerUnreachable';
import type { RuledLetter } from './ruledLetter';

type LetterWithFiles = Pick<RuledLetter, 'id' | 'containAttachments'>;

/** Returns the attachments of a letter with their contents, including inline images. Rejects if one of them is missing. */
export async function readAllAttachments({
  id,
  containAttachments,
}: LetterWithFiles): Promise<StoredAttachment[]> {
  const count = containAttachments ?? 0;
  if (count === 0 && dataBase.getAttachesInfo(id).length === 0) return [];
  const attachments = await getAttachments(id);
  if (attachments.length < count || attachments.some(({ content, size }) => !content && size)) {
    await throwIfServerUnreachable(id);
    throw new Error('Не удалось получить вложения письма');
  }
  return attachments;
}

/**
 * Saves all attachments of a letter to a folder, or none. If a file name is taken, adds a number. If a killed process may have
 * saved some (`isBegun`), saves only the missing ones.
 */
export async function saveAttachments(
  letter: LetterWithFiles,
  folder: string,
  isBegun: boolean,
): Promise<void> {
  const missing: AttachmentToWrite[] = [];
  for (const { content, ...attachment } of await readAllAttachments(letter)) {
    const bytes = Buffer.from(content ?? '', 'base64');
    const path = join(folder, fileNameOf(attachment));
    if (!isBegun || !(await isThere(path, bytes))) missing.push({ ...attachment, body: { content: bytes } });
  }
  await writeAttachmentFiles(folder, missing).catch((error: unknown) => {
    // Leave out the file name: on a full disk, hundreds of letters must report the same error, so that it is shown once.
    throw new Error(`${messageOf(error).split(',')[0]}: ${folder}`);
  });
}

/** Rejects if a folder does not exist, or if its drive is not mounted and only the mount point exists. */
export async function throwIfFolderUnavailable(folder: string): Promise<void> {
  if (!folder || !(await isDirectory(folder).catch(() => false)))
    throw new Error('Путь для сохранения не определен или не существует.');
  if (await dataBase.isDriveUnmounted(folder)) throw new Error(`Диск с папкой ${folder} не подключён`);
}

/** Whether a file with this name, or with a number added to it, has the same content. */
async function isThere(path: string, bytes: Buffer): Promise<boolean> {
  for (let number = 0; ; number++) {
    const place = beforeAllExtensions(path, number);
    const found = await stat(place).catch(() => undefined);
    if (!found) return false;
    if (found.size === bytes.length && (await readFile(place)).equals(bytes)) return true;
  }
}
