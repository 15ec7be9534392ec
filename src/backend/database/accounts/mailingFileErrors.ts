import { readdir, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { ErrorMsg } from '../../../types/errors';
import type { MailingSettings } from '../../../types/mailRules';
import { failure, messageOf } from '../../failure';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/** Files that were mailed but could be neither moved nor deleted. While one is listed here it is not mailed again. */
export function registerUndeletedMailingFile(
  store: Store,
  path: string,
  errorDescription: string,
  mailing: MailingSettings,
): ErrorMsg | undefined {
  try {
    store.run(
      `INSERT INTO MailingFileError (path, errorDescription, date, parentMailing)
       VALUES (@path, @errorDescription, @date, @parentMailing)
       ON CONFLICT (path) DO UPDATE SET errorDescription = excluded.errorDescription, date = excluded.date,
         parentMailing = excluded.parentMailing`,
      { path, errorDescription, date: String(new Date()), parentMailing: JSON.stringify(mailing) },
    );
    return undefined;
  } catch (error) {
    return failure({
      title: 'Ошибка перемещения или удаления обработанного файла',
      text: `Ошибка добавления файла "${path}":\n\n${messageOf(error)}`,
      service: 'Почта',
      operation: 'Автоматическая рассылка',
    });
  }
}

export const isfileRegisteredAsMailingFileError = (store: Store, path: string): boolean =>
  hasRow(store, 'SELECT 1 FROM MailingFileError WHERE path = ?', path);

/** Forgets the files that are gone by now. */
export async function cleanResolvedMailingFileErrors(store: Store): Promise<void> {
  const files = store.executeQuery<{ path: string }>('SELECT path FROM MailingFileError');
  await Promise.all(
    files.map(async ({ path }) => {
      if (await isGone(path))
        store.executeCommand('DELETE FROM MailingFileError WHERE path = ?', false, path);
    }),
  );
}

/** A network folder that is away for a moment must not make all its files count as gone: they would be mailed again. */
async function isGone(path: string): Promise<boolean> {
  try {
    await stat(path);
    return false;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return false;
    return readdir(dirname(path)).then(
      () => true,
      () => false,
    );
  }
}
