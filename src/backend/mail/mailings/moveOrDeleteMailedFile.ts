import { stat } from 'node:fs/promises';
import type { MailingSettings } from '../../../types/mailRules';
import { isSignatureOfOther } from '../../crypto/detachedContent';
import { moveFilePromise, resolveFileNames, removeFile } from '../../files';

/** What to do with a file after its letter was sent or refused. */
export interface FileAction {
  readonly action: MailingSettings['sentFileActions' | 'errorFileActions'];
  /** Target folder of "move". */
  readonly folder: string;
}

/**
 * Moves or deletes a file, so that its mailing does not send it again. Does not move it if `isStillThere` returns false, because
 * another file has taken its place.
 */
export async function moveOrDeleteMailedFile(
  path: string,
  { action, folder }: FileAction,
  mailing: MailingSettings,
  active: readonly MailingSettings[],
  isStillThere: () => Promise<boolean> = () => Promise.resolve(true),
): Promise<void> {
  if (action === 'delete') return removeFile(path);
  if (action !== 'move')
    throw new Error(
      'Ошибка настроек - не указано действие после успешной обработки файла (переместить или удалить).',
    );
  if (!folder) throw new Error('Ошибка настроек - не указана папка, в которую перемещать файл.');
  const others = active.filter(({ id }) => id !== mailing.id);
  if (await leadsBack(folder, mailing, others))
    throw new Error('Ошибка настроек - файл перемещается в папку, из которой файлы отправляются.');
  // A document and its signature are moved one after the other. `resolveFileNames` makes sure that their names still match.
  const [name] = await resolveFileNames([path], folder, isSignatureOfOther);
  // `resolveFileNames` may have taken long to read a large document, so check the file again.
  if (await isStillThere()) await moveFilePromise(path, folder, name);
}

/** Whether a file moved to `folder` would be sent again by `mailing`, possibly after other mailings have moved it on. */
async function leadsBack(
  folder: string,
  mailing: MailingSettings,
  others: readonly MailingSettings[],
): Promise<boolean> {
  if (await isWatched(folder, mailing)) return true;
  for (const other of others) {
    const { sentFileActions, folderPathForProcessed: next } = other;
    if (sentFileActions !== 'move' || !(await isWatched(folder, other))) continue;
    const rest = others.filter((one) => one !== other);
    if (await leadsBack(next, mailing, rest)) return true;
  }
  return false;
}

async function isWatched(folder: string, { foldersPaths }: MailingSettings): Promise<boolean> {
  for (const { value } of foldersPaths) if (await isSameFolder(value, folder)) return true;
  return false;
}

async function isSameFolder(first: string, second: string): Promise<boolean> {
  // Windows file ids exceed `MAX_SAFE_INTEGER`: as plain numbers, those of different folders could be equal.
  const [one, other] = await Promise.all(
    [first, second].map((path) => stat(path, { bigint: true }).catch(() => undefined)),
  );
  return one !== undefined && one.dev === other?.dev && one.ino === other.ino;
}
