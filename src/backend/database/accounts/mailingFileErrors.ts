import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import type { MailingSettings } from '../../../types/mailRules';
import { failure, messageOf } from '../../failure';
import { hasRow } from '../statements';
import type { Store } from '../Store';
import type { MailingUnderWay } from './mailingsUnderWay';
import { isWatchedDriveDisconnected } from './isWatchedDriveDisconnected';

/** Distinguishes a file from a later one with the same name, such as a daily report. */
type Seen = Pick<MailingUnderWay, 'size' | 'modified'>;

/**
 * Stores the path of a file that was mailed but could be neither moved nor deleted, so that it is not mailed again. Returns an
 * error record if that fails.
 */
export function registerUndeletedMailingFile(
  store: Store,
  path: string,
  errorDescription: string,
  mailing: MailingSettings,
  seen?: Seen,
): ErrorMsg | undefined {
  try {
    store.transaction(() => {
      store.run(
        `INSERT INTO MailingFileError (path, errorDescription, date, parentMailing)
       VALUES (@path, @errorDescription, @date, @parentMailing)
       ON CONFLICT (path) DO UPDATE SET errorDescription = excluded.errorDescription, date = excluded.date,
         parentMailing = excluded.parentMailing`,
        { path, errorDescription, date: String(new Date()), parentMailing: JSON.stringify(mailing) },
      );
      if (seen)
        store.run(
          'INSERT OR REPLACE INTO MailingFileSeen (path, size, modified) VALUES (?, ?, ?)',
          path,
          seen.size,
          seen.modified,
        );
    });
    return undefined;
  } catch (error) {
    return failure({
      title: 'Ошибка перемещения или удаления обработанного файла',
      text: `Ошибка добавления файла "${path}":\n\n${messageOf(error)}`,
      service: SECTION.mail,
      operation: 'Автоматическая рассылка',
    });
  }
}

/**
 * Whether the file was already mailed but could be neither moved nor deleted, so that it must not be mailed again. Returns false
 * if the path now belongs to a different file. Files stored by earlier versions are recognised by their path alone.
 */
export const isfileRegisteredAsMailingFileError = (store: Store, path: string, now?: Seen): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM MailingFileError AS file LEFT JOIN MailingFileSeen AS seen ON seen.path = file.path
     WHERE file.path = @path AND (@size IS NULL OR seen.path IS NULL OR (seen.size = @size AND seen.modified = @modified))`,
    { path, size: now?.size, modified: now?.modified },
  );

/** Deletes the rows of `MailingFileError` whose files no longer exist. */
export async function cleanResolvedMailingFileErrors(store: Store): Promise<void> {
  const files = store.executeQuery<{ path: string }>('SELECT path FROM MailingFileError');
  await Promise.all(
    files.map(async ({ path }) => {
      if (await isGone(store, path))
        store.executeCommand('DELETE FROM MailingFileError WHERE path = ?', false, path);
    }),
  );
}

/** Whether the file is deleted. False while its network folder is unreachable, or else all files there would be mailed again. */
async function isGone(store: Store, path: string): Promise<boolean> {
  try {
    await stat(path);
    return false;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return false;
    return isWatchedDriveDisconnected(store, dirname(path)).then(
      (isAway) => !isAway,
      () => false,
    );
  }
}
