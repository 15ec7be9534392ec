import type { CertificateData } from '../x509/certificate';
import { ExtensionOid } from '../x509/extensions';

/** What the certificate's key was used for. */
export type ChainPurpose = 'any' | 'signing' | 'timeStamping' | 'ocspSigning';

const TIME_STAMPING = '1.3.6.1.5.5.7.3.8';
const OCSP_SIGNING = '1.3.6.1.5.5.7.3.9';

/**
 * RFC 6960, 4.2.2.2.1: with this extension, the revocation status of an OCSP responder's certificate is not checked.
 */
const OCSP_NO_CHECK = '1.3.6.1.5.5.7.48.1.5';

export const skipsRevocationCheck = ({ extensions }: CertificateData, purpose?: ChainPurpose): boolean =>
  purpose === 'ocspSigning' && extensions.has(OCSP_NO_CHECK);

const signs = ({ keyUsage }: CertificateData): boolean =>
  !keyUsage || keyUsage.includes('digitalSignature') || keyUsage.includes('nonRepudiation');

export function isMeantFor(certificate: CertificateData, purpose: ChainPurpose): boolean {
  const { extendedKeyUsage = [], extensions } = certificate;
  switch (purpose) {
    case 'any':
      return true;
    case 'signing':
      return signs(certificate);
    case 'timeStamping':
      // RFC 3161, 2.3: time stamping must be the only extended key usage, and critical.
      return (
        signs(certificate) &&
        extendedKeyUsage.length === 1 &&
        extendedKeyUsage[0] === TIME_STAMPING &&
        extensions.get(ExtensionOid.extendedKeyUsage)!.critical
      );
    case 'ocspSigning':
      return signs(certificate) && extendedKeyUsage.includes(OCSP_SIGNING);
  }
}

/** Extensions that a certificate may mark as critical: they are checked in this folder, or they do not restrict a chain. */
const UNDERSTOOD = new Set<string>([
  ExtensionOid.subjectKeyIdentifier,
  ExtensionOid.authorityKeyIdentifier,
  ExtensionOid.keyUsage,
  ExtensionOid.extendedKeyUsage,
  ExtensionOid.basicConstraints,
  ExtensionOid.nameConstraints,
  ExtensionOid.subjectAltName,
  '2.5.29.18', // the issuer's alternative names
  ExtensionOid.crlDistributionPoints,
  ExtensionOid.authorityInfoAccess,
  ExtensionOid.identificationKind,
  ExtensionOid.subjectSignTool,
  ExtensionOid.issuerSignTool,
  OCSP_NO_CHECK,
  // These three concern certificate policies, which only restrict chains with the critical extension policyConstraints. Such
  // chains are rejected, because that extension is not in this list.
  ExtensionOid.certificatePolicies,
  '2.5.29.33',
  '2.5.29.54',
]);

/** RFC 5280, 4.2: a certificate with an unknown critical extension must be rejected. */
export const hasUnknownCriticalExtension = ({ extensions }: CertificateData): boolean =>
  [...extensions].some(([oid, { critical }]) => critical && !UNDERSTOOD.has(oid));
