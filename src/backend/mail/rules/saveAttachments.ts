import { readFile, stat } from 'node:fs/promises';
import type { StoredAttachment } from '../../../types/messageAttachment';
import { messageOf } from '../../failure';
import { beforeAllExtensions, cleanFileName, isDirectory, joinInside, writeNewFile } from '../../files';
import { dataBase } from '../../singletons';
import { getAttachments } from '../letters/attachments';
import { expectServer } from './expectServer';
import type { RuledLetter } from './ruledLetter';

type LetterWithFiles = Pick<RuledLetter, 'id' | 'containAttachments'>;

/** The attachments of a letter with their contents, pictures of its text included. Fails when one is not to be had. */
export async function expectAttachments({
  id,
  containAttachments,
}: LetterWithFiles): Promise<StoredAttachment[]> {
  const count = containAttachments ?? 0;
  if (count === 0 && dataBase.getAttachesInfo(id).length === 0) return [];
  const attachments = await getAttachments(id);
  if (attachments.length < count || attachments.some(({ content, size }) => !content && size)) {
    await expectServer(id);
    throw new Error('Не удалось получить вложения письма');
  }
  return attachments;
}

/**
 * Saves the attachments of a letter to a folder, each under a free name. When a process that was killed has begun with that
 * (`isRepeated`), those that are there stay the only ones.
 */
export async function saveAttachments(
  letter: LetterWithFiles,
  folder: string,
  isRepeated: boolean,
): Promise<void> {
  await expectFolder(folder);
  const failures = new Set<string>();
  for (const { filename, content } of await expectAttachments(letter)) {
    const path = joinInside(folder, cleanFileName(filename?.trim() || 'Вложение'));
    const bytes = Buffer.from(content ?? '', 'base64');
    if (isRepeated && (await isThere(path, bytes))) continue;
    await writeNewFile(path, bytes).catch((error: unknown) =>
      // Without the name of the file: hundreds of letters may meet the same full disk.
      failures.add(`${messageOf(error).split(',')[0]}: ${folder}`),
    );
  }
  if (failures.size > 0) throw new Error([...failures].join('\n'));
}

/** Fails when a folder is not there, or only what its drive has left in its place. */
export async function expectFolder(folder: string): Promise<void> {
  if (!folder || !(await isDirectory(folder).catch(() => false)))
    throw new Error('Путь для сохранения не определен или не существует.');
  if (await dataBase.isMountPointAway(folder)) throw new Error(`Диск с папкой ${folder} не подключён`);
}

/** Whether a file of this name, or of that with a number, holds the same. */
async function isThere(path: string, bytes: Buffer): Promise<boolean> {
  for (let number = 0; ; number++) {
    const place = beforeAllExtensions(path, number);
    const found = await stat(place).catch(() => undefined);
    if (!found) return false;
    if (found.size === bytes.length && (await readFile(place)).equals(bytes)) return true;
  }
}
