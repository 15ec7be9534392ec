import type { MailingSettings } from '../../../types/mailRules';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/** A file whose letter goes out. It stands here until the file has left its folder, also when a process is killed meanwhile. */
export interface MailingUnderWay {
  readonly path: string;
  /** In bytes; with the next it tells the file from a later one of the same name. */
  readonly size: number;
  /** In milliseconds. */
  readonly modified: number;
  readonly accountId: number;
  readonly messageId: string;
  readonly mailing: MailingSettings;
}

/** Fails when it cannot be stored, or is under way already: then the file must not be mailed. */
export function beginMailing(store: Store, { mailing, ...file }: MailingUnderWay): void {
  store.run(
    `INSERT INTO MailingUnderWay (path, size, modified, accountId, messageId, mailing)
     VALUES (@path, @size, @modified, @accountId, @messageId, @mailing)`,
    { ...file, mailing: JSON.stringify(mailing) },
  );
}

export const endMailing = (store: Store, path: string): void =>
  void store.run('DELETE FROM MailingUnderWay WHERE path = ?', path);

export const isMailingUnderWay = (store: Store, path: string): boolean =>
  hasRow(store, 'SELECT 1 FROM MailingUnderWay WHERE path = ?', path);

/** `isSent` says that a copy of the letter was kept: it has gone out. Without one nobody knows. */
export const getMailingsUnderWay = (store: Store): (MailingUnderWay & { readonly isSent: boolean })[] =>
  store
    .rows<Omit<MailingUnderWay, 'mailing'> & { readonly mailing: string; readonly isSent: number }>(
      `SELECT *, EXISTS (
         SELECT 1 FROM Preview WHERE messageId = file.messageId AND accountId = file.accountId
       ) AS isSent FROM MailingUnderWay AS file ORDER BY path`,
    )
    .map(({ mailing, isSent, ...file }) => ({
      ...file,
      mailing: JSON.parse(mailing) as MailingSettings,
      isSent: isSent === 1,
    }));
