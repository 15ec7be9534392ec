import { stat } from 'node:fs/promises';
import type { MailingSettings } from '../../../types/mailRules';
import { isSignatureOfOther } from '../../crypto/detachedContent';
import { moveFilePromise, resolveFileNames, removeFile } from '../../files';

/** What is done with a file once its letter has gone out, or has not. */
export interface FileAction {
  readonly action: MailingSettings['sentFileActions' | 'errorFileActions'];
  /** Where "move" takes it. */
  readonly folder: string;
}

/**
 * Takes a file out of the folders that its mailing watches: there it would be mailed again. Another one that has come in its place
 * meanwhile stays.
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
  // Documents and their signatures come one by one, and numbers of their own would part them.
  const [name] = await resolveFileNames([path], folder, isSignatureOfOther);
  // A large document may have been read for that.
  if (await isStillThere()) await moveFilePromise(path, folder, name);
}

/** Whether the mailing finds again what is put into the folder, be it after other mailings have passed it on. */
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
  // Numbers of Windows are too long for a plain number: folders side by side would count as one.
  const [one, other] = await Promise.all(
    [first, second].map((path) => stat(path, { bigint: true }).catch(() => undefined)),
  );
  return one !== undefined && one.dev === other?.dev && one.ino === other.ino;
}
