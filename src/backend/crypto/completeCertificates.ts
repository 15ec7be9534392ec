import { findCertificate } from '../../shared/certificates/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import { certStore, dataBase } from '../singletons';
import { base64Of } from './pkiItems';

/**
 * Returns a function that adds the missing `x509` text to a record, and other properties that it lacks. If the certificate is not
 * in the store, the record stays as it is.
 */
export function certificateCompleter(): (item: PkiItem) => PkiItem {
  const stored = certStore.find({ type: ['CERTIFICATE'] });
  return (item) => {
    const found = item.x509 ? undefined : findCertificate(stored, item);
    return found ? { ...found, ...item, x509: base64Of(certStore.getCertificate(found)) } : item;
  };
}

/**
 * Finds contacts with certificates that lack the `x509` text. With thousands of contacts, SQLite does this faster than
 * `JSON.parse`.
 */
const LACKS_TEXT = `CASE WHEN json_valid(certificates) THEN EXISTS (
  SELECT 1 FROM json_each(certificates) WHERE CASE type WHEN 'object' THEN value ->> 'x509' IS NULL END) END`;

const PLACES = [
  { table: 'local_contacts', column: 'certificates', condition: LACKS_TEXT },
  { table: 'sign_profiles', column: 'profile', condition: 'json_valid(profile)' },
];

/**
 * Adds the `x509` text to the certificates of contacts and sign profiles from earlier versions. They can then use a certificate
 * even after it is removed from the store.
 */
export function completeStoredCertificates(): void {
  const complete = certificateCompleter();
  // `complete` only changes records with the thumbprint of a stored certificate, so it can be called for every object.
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
