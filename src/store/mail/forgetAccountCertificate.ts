/*
 * Resets the stored certificate of the mail accounts whose certificate has the given hash and
 * category to an empty JSON object, with a missing category taken as `MY`.
 */
import { SECTION } from '../../constants/sections';
import type { PkiItem } from '../../types/pkiItem';
import { changeDatabase } from '../requests/database';

/** Mail accounts that sign with a certificate are left without one. */
export async function forgetAccountCertificate({ hash = '', category = 'MY' }: PkiItem): Promise<void> {
  // `->>` fails on malformed JSON, so `CASE` tests the column first. Without `ELSE` such a row
  // yields NULL and is left alone.
  await changeDatabase(
    [
      {
        query: `UPDATE MailAccount SET certificate = '{}' WHERE CASE WHEN json_valid(certificate)
          THEN certificate ->> '$.hash' = ? AND certificate ->> '$.category' = ? END`,
        values: [hash, category],
      },
    ],
    { service: SECTION.mail, operation: 'Сохранение в базу данных' },
  );
}
