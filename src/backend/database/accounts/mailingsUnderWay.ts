import type { MailingSettings } from '../../../types/mailRules';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/** A file that is being mailed. Its row stays until the file is moved or deleted, even if the process is killed before that. */
export interface MailingUnderWay {
  readonly path: string;
  /** In bytes. `size` and `modified` distinguish the file from a later one with the same name. */
  readonly size: number;
  /** In milliseconds since the epoch. */
  readonly modified: number;
  readonly accountId: number;
  readonly messageId: string;
  readonly mailing: MailingSettings;
}

/** Throws if the row cannot be stored or already exists. The file must not be mailed then. */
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

/** `isSent` is true if a copy of the letter is stored, which proves that it was sent. False proves nothing. */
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
