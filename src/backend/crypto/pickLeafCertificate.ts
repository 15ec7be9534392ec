import type { pki } from '../../../platform/crypto';
import { newestFirst } from '../../shared/certificates/newestFirst';

/**
 * Returns the certificate that the user means, if a file contains several. CAs often add their own certificates or last year's
 * certificate of the same owner, in any order.
 */
export function pickLeafCertificate(certificates: readonly pki.Certificate[]): pki.Certificate {
  const first = certificates.find(({ isCA }) => !isCA) ?? certificates[0]!;
  // A CA may have a root certificate and another one, issued by a different CA. Only certificates of the same kind are compared.
  const ofOwner = certificates.filter(
    ({ subjectName, isCA, isSelfSigned }) =>
      subjectName === first.subjectName && isCA === first.isCA && isSelfSigned === first.isSelfSigned,
  );
  return newestFirst(ofOwner)[0]!;
}
