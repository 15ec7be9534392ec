import { hashOid } from '../algorithms/hash';
import { signatureDigest } from '../keys/publicKey';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { EncodedObject, type EncodedHandle } from './encodedObject';
import type { DataFormat } from './enums';
import { showCertificate } from './showCertificate';

export interface CertificateHandle extends EncodedHandle<CertificateData> {
  /** Certificates from the same signature or chain. They help to find issuers, but never count as trusted roots. */
  readonly companions?: readonly CertificateData[];
}

/**
 * Returns the OID of the hash that a signature algorithm uses, or '' if the algorithm does not determine it. For RSA-PSS, always
 * returns SHA-1, the default, because the parameters with the real hash are not known here.
 */
export const digestOidOf = (signatureOid: string): string => {
  const name = signatureDigest(signatureOid);
  return name ? hashOid(name) : '';
};

export class Certificate extends EncodedObject<CertificateData, CertificateHandle> {
  constructor(handle: CertificateHandle = {}) {
    super(handle);
  }

  static load(path: string, format?: DataFormat): Certificate {
    const certificate = new Certificate();
    certificate.load(path, format);
    return certificate;
  }

  static import(bytes: Uint8Array, format?: DataFormat): Certificate {
    const certificate = new Certificate();
    certificate.import(bytes, format);
    return certificate;
  }

  protected parse(der: Uint8Array): CertificateData {
    return parseCertificate(der);
  }

  protected get pemLabel(): string {
    return 'CERTIFICATE';
  }

  get subjectName(): string {
    return this.data.subjectName;
  }

  get issuerName(): string {
    return this.data.issuerName;
  }

  get subjectFriendlyName(): string {
    return this.data.subjectFriendlyName;
  }

  get issuerFriendlyName(): string {
    return this.data.issuerFriendlyName;
  }

  get organizationName(): string {
    return this.data.organizationName;
  }

  get serialNumber(): string {
    return this.data.serial;
  }

  get notBefore(): Date {
    return this.data.notBefore;
  }

  get notAfter(): Date {
    return this.data.notAfter;
  }

  get version(): number {
    return this.data.version;
  }

  get signatureAlgorithm(): string {
    return this.data.signatureAlgorithm.oid;
  }

  get signatureDigestAlgorithm(): string {
    return digestOidOf(this.data.signatureAlgorithm.oid);
  }

  get publicKeyAlgorithm(): string {
    return this.data.publicKeyAlgorithm;
  }

  get keyUsageString(): string[] {
    return [...(this.data.keyUsage ?? [])];
  }

  get enhancedKeyUsage(): string[] {
    return [...(this.data.extendedKeyUsage ?? [])];
  }

  get OCSPUrls(): string[] {
    return [...this.data.ocspUrls];
  }

  get CAIssuersUrls(): string[] {
    return [...this.data.caIssuerUrls];
  }

  get isSelfSigned(): boolean {
    return this.data.isSelfSigned;
  }

  get isCA(): boolean {
    return this.data.basicConstraints?.ca ?? false;
  }

  duplicate(): Certificate {
    return new Certificate({ ...this.handle });
  }

  /** Opens the certificate dialog of the operating system. Returns false if it has none. */
  view(): boolean {
    return showCertificate(this.data.der);
  }
}
