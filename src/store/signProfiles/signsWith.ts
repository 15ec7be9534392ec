import { isSameCertificate } from '../../shared/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import type { SignProfile } from '../../types/signProfile';

/** A certificate may lie among the personal ones and among those of others, too: only the one in the same store is meant. */
export const signsWith = ({ selectedCertificateOfSign: own }: SignProfile, certificate: PkiItem): boolean =>
  own !== undefined && isSameCertificate(own, certificate) && own.category === certificate.category;
