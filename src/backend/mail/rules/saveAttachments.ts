import type { StoredAttachment } from '../../../types/messageAttachment';
import { messageOf } from '../../failure';
import { cleanFileName, isDirectory, joinInside, writeNewFile } from '../../files';
import { dataBase } from '../../singletons';
import { getAttachments } from '../letters/attachments';
import type { RuledLetter } from './ruledLetter';

/** The attachments of a letter with their contents, pictures of its text included. Fails when one is not to be had. */
export async function expectAttachments({
  id,
  containAttachments,
}: RuledLetter): Promise<StoredAttachment[]> {
  const count = containAttachments ?? 0;
  if (count === 0 && dataBase.getAttachesInfo(id).length === 0) return [];
  const attachments = await getAttachments(id);
  if (attachments.length < count || attachments.some(({ content, size }) => !content && size))
    throw new Error('Не удалось получить вложения письма');
  return attachments;
}

/** Saves the attachments of a letter to a folder, each under a free name. */
export async function saveAttachments(letter: RuledLetter, folder = ''): Promise<void> {
  if (!letter.containAttachments) return;
  if (!folder || !(await isDirectory(folder).catch(() => false)))
    throw new Error('Путь для сохранения не определен или не существует.');
  const failures = new Set<string>();
  for (const { filename, content } of await expectAttachments(letter)) {
    const path = joinInside(folder, cleanFileName(filename?.trim() || 'Вложение'));
    await writeNewFile(path, Buffer.from(content ?? '', 'base64')).catch((error: unknown) =>
      // Without the name of the file: hundreds of letters may meet the same full disk.
      failures.add(`${messageOf(error).split(',')[0]}: ${folder}`),
    );
  }
  if (failures.size > 0) throw new Error([...failures].join('\n'));
}
