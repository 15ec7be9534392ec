import { isPast } from '../../shared/text/isPast';
import type { PkiItem } from '../../types/pkiItem';

/** Whether the certificate of a web service protects the connection to it. */
export const isServiceCertificateValid = (certificate: PkiItem | undefined): boolean =>
  Boolean(certificate?.status && !hasExpired(certificate));

/** Returns why the certificate is invalid, or undefined if it is valid. */
export function whyServiceCertificateInvalid(certificate: PkiItem | undefined): string | undefined {
  if (!certificate) return 'У ресурса отсутствует сертификат сервера';
  if (isServiceCertificateValid(certificate)) return undefined;
  if (certificate.reason) return certificate.reason;
  return hasExpired(certificate) ? 'Срок действия сертификата истёк' : 'Сертификат не прошёл проверку';
}

const hasExpired = ({ notAfter }: PkiItem): boolean => notAfter !== undefined && isPast(notAfter);
