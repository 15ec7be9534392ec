/*
 * Clears a whole set of certificates from the stored mail accounts with a single UPDATE.
 */
import { SECTION } from '../../constants/sections';
import type { PkiItem } from '../../types/pkiItem';
import { changeDatabase } from '../requests/database';

/** Removes the certificates from the stored mail accounts that sign with them. */
export async function forgetAccountCertificates(certificates: readonly PkiItem[]): Promise<void> {
  // Each key must have the form that the query builds, category, space, hash, such as `MY AB12`.
  // The list travels as one JSON parameter, so the query text is the same for any number of
  // certificates, and an empty list matches no row.
  const removed = certificates.map(({ hash = '', category = 'MY' }) => `${category} ${hash}`);
  await changeDatabase(
    [
      {
        query: `UPDATE MailAccount SET certificate = '{}' WHERE CASE WHEN json_valid(certificate)
          THEN (certificate ->> '$.category') || ' ' || (certificate ->> '$.hash')
            IN (SELECT value FROM json_each(?)) END`,
        values: [JSON.stringify(removed)],
      },
    ],
    { service: SECTION.mail, operation: 'Сохранение в базу данных' },
  );
}
