import type { MailingSettings } from '../../../types/mailRules';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/**
 * A file that is being mailed. Its row stays until the file is dealt with (moved, deleted or left in its folder), even if the
 * process is killed before that.
 */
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

/**
 * Records that the file is about to be mailed, so that it is not mailed twice if the process is killed. If this throws, the file
 * must not be mailed.
 */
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

/**
 * `isSent` is true if a copy of the letter is stored, which proves that it was sent. False does not prove the opposite, because
 * the copy is stored after sending.
 */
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
