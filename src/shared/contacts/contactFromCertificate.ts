/*
 * Fills a contact from a certificate's subject, read as one `attribute=value` per line, and from
 * its e-mail addresses.
 */
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import { certificateEmails } from '../certificates/certificateEmails';

export function contactFromCertificate(certificate: PkiItem): Partial<LocalContact> {
  const lines = (certificate.subjectName ?? '').split(/\r?\n/);
  const valueOf = (attribute: string): string | undefined => {
    // The "=" keeps "S" from matching "SN=" or "STREET=". The first match wins, and an empty value
    // becomes undefined, so an empty "G" falls back to "CN".
    const line = lines.find((one) => one.startsWith(`${attribute}=`));
    return line?.slice(attribute.length + 1).trim() || undefined;
  };
  const emails = certificateEmails(certificate);
  return {
    name: valueOf('G') ?? valueOf('CN'),
    surname: valueOf('SN'),
    organization: certificate.organizationName,
    organizationUnit: valueOf('OU'),
    title: valueOf('T'),
    region: valueOf('S'),
    city: valueOf('L'),
    address: valueOf('STREET'),
    UID: valueOf('UID'),
    ...(emails.length > 0 && { email: emails[0], emailArr: emails.map((value) => ({ value })) }),
  };
}
