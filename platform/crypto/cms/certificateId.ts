import { Tag, childrenOf, contextTag, expectTag, octetsOf, type BerValue } from '../asn1/ber';
import { der, derSequence } from '../asn1/der';
import { equalBytes } from '../bytes';
import { serialText, type CertificateData } from '../x509/certificate';
import { nameText, sameName } from '../x509/names';

/** How signers and recipients name their certificate: by issuer and serial number, or by its key identifier. */
export interface CertificateId {
  /** In the same text form as in `CertificateData`. Empty if `subjectKeyId` is set. */
  readonly issuerName: string;
  readonly serial: string;
  /** DER of the Name. */
  readonly issuer: Uint8Array | undefined;
  readonly subjectKeyId: Uint8Array | undefined;
}

export function readCertificateId(id: BerValue): CertificateId {
  if ((id.tag & ~0x20) === contextTag(0)) {
    return { issuerName: '', serial: '', issuer: undefined, subjectKeyId: octetsOf(id) };
  }
  const [issuer, serial] = childrenOf(expectTag(id, Tag.sequence));
  return {
    issuerName: nameText(expectTag(issuer, Tag.sequence).raw),
    serial: serialText(expectTag(serial, Tag.integer).body),
    issuer: issuer!.raw,
    subjectKeyId: undefined,
  };
}

export const encodeCertificateId = ({ issuer, serialBytes }: CertificateData): Uint8Array =>
  derSequence(issuer, der(Tag.integer, serialBytes));

/** How many certificates are tried if several match the same signer or OCSP responder. Only hostile files have more. */
export const MAX_CANDIDATES = 10;

/** Whether the identifier fits the certificate. It may fit others too, as anybody can copy an issuer and serial number. */
export const matchesCertificate = (
  id: Pick<CertificateId, 'serial' | 'issuer' | 'subjectKeyId'>,
  certificate: CertificateData,
): boolean =>
  id.issuer
    ? id.serial === certificate.serial && sameName(id.issuer, certificate.issuer)
    : !!id.subjectKeyId &&
      !!certificate.subjectKeyId &&
      equalBytes(id.subjectKeyId, certificate.subjectKeyId);
