import type { BerValue } from '../asn1/ber';

export interface Attribute {
  readonly oid: string;
  /** The whole SEQUENCE as it stands in the file. */
  readonly raw: Uint8Array;
  readonly values: readonly BerValue[];
}

/** One signer as the file gives it; ranges are views of its bytes. */
export interface SignerInfo {
  readonly raw: Uint8Array;
  /** How the signer names the certificate, in the text forms of `CertificateData`; or by its key identifier. */
  readonly issuerName: string;
  readonly serial: string;
  readonly subjectKeyId: Uint8Array | undefined;
  readonly digestAlgorithm: string;
  readonly signatureAlgorithm: { readonly oid: string; readonly parameters?: Uint8Array };
  readonly signature: Uint8Array;
  /** Undefined when the signature covers the content directly. */
  readonly signedAttributes: readonly Attribute[] | undefined;
  readonly unsignedAttributes: readonly Attribute[];
  readonly signingTime: Date | undefined;
}
