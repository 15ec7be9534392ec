import type { pki } from '../../../platform/crypto';
import { newestFirst } from '../../shared/certificates/newestFirst';

/**
 * The certificate that the user means by a file with several. Authorities often send somebody's certificate together with their
 * own, or with that of last year, in any order.
 */
export function pickLeafCertificate(certificates: readonly pki.Certificate[]): pki.Certificate {
  const first = certificates.find(({ isCA }) => !isCA) ?? certificates[0]!;
  // A root may come with its twin that another authority has signed: that one is no root.
  const ofOwner = certificates.filter(
    ({ subjectName, isCA, isSelfSigned }) =>
      subjectName === first.subjectName && isCA === first.isCA && isSelfSigned === first.isSelfSigned,
  );
  return newestFirst(ofOwner)[0]!;
}
