import { stat, rm } from 'node:fs/promises';
import type { MailingSettings } from '../../../types/mailRules';
import { moveFilePromise } from '../../files';

/** What is done with a file once its letter has gone out, or has not. */
export interface FileAction {
  readonly action: MailingSettings['sentFileActions' | 'errorFileActions'];
  /** Where "move" takes it. */
  readonly folder: string;
}

/** Takes a file out of the folders that its mailing watches: there it would be mailed again. */
export async function takeAway(
  path: string,
  { action, folder }: FileAction,
  { foldersPaths }: MailingSettings,
): Promise<void> {
  if (action === 'delete') return rm(path);
  if (action !== 'move')
    throw new Error(
      'Ошибка настроек - не указано действие после успешной обработки файла (переместить или удалить).',
    );
  if (!folder) throw new Error('Ошибка настроек - не указана папка, в которую перемещать файл.');
  for (const { value } of foldersPaths)
    if (await isSameFolder(value, folder))
      throw new Error('Ошибка настроек - файл перемещается в папку, из которой файлы отправляются.');
  await moveFilePromise(path, folder);
}

async function isSameFolder(first: string, second: string): Promise<boolean> {
  const [one, other] = await Promise.all([first, second].map((path) => stat(path).catch(() => undefined)));
  return one !== undefined && one.dev === other?.dev && one.ino === other.ino;
}
