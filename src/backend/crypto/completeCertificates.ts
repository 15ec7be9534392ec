import { findCertificate } from '../../shared/certificates/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import { certStore, dataBase } from '../singletons';
import { textOf } from './pkiItems';

/** Fills in records that only name a certificate. One that the store lacks stays as it is. */
export function certificateCompleter(): (item: PkiItem) => PkiItem {
  const stored = certStore.find({ type: ['CERTIFICATE'] });
  return (item) => {
    const found = item.x509 ? undefined : findCertificate(stored, item);
    return found ? { ...found, ...item, x509: textOf(certStore.getCertificate(found)) } : item;
  };
}

/** SQLite finds them faster than `JSON.parse`, among thousands of contacts. */
const LACKS_TEXT = `CASE WHEN json_valid(certificates) THEN EXISTS (
  SELECT 1 FROM json_each(certificates) WHERE CASE type WHEN 'object' THEN value ->> 'x509' IS NULL END) END`;

const PLACES = [
  { table: 'local_contacts', column: 'certificates', condition: LACKS_TEXT },
  { table: 'sign_profiles', column: 'profile', condition: 'json_valid(profile)' },
];

/**
 * Contacts and sign profiles of earlier versions only name their certificates. With the text of a certificate, they can use it after it is
 * removed from the store.
 */
export function completeStoredCertificates(): void {
  const complete = certificateCompleter();
  // Only a certificate has the thumbprint of a stored one, so all other parts stay as they are.
  const completePart = (_: string, part: unknown) =>
    typeof part === 'object' && part !== null ? complete(part) : part;
  for (const { table, column, condition } of PLACES)
    for (const { id, text } of dataBase.rows<{ id: number; text: string }>(
      `SELECT id, ${column} AS text FROM ${table} WHERE ${condition}`,
    )) {
      const completed = JSON.stringify(JSON.parse(text, completePart));
      if (completed !== text) dataBase.run(`UPDATE ${table} SET ${column} = ? WHERE id = ?`, completed, id);
    }
}
