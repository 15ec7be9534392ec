/*
 * Tells whether the certificate a profile signs with is the given one; an undefined choice never
 * matches, and encryption recipients are not compared.
 */
import { isSameInStore } from '../../shared/certificates/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import type { SignProfile } from '../../types/signProfile';

export const signsWith = ({ selectedCertificateOfSign: own }: SignProfile, certificate: PkiItem): boolean =>
  own !== undefined && isSameInStore(own, certificate);
