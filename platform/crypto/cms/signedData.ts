import type { PrivateKey } from '../keys/privateKey';
import type { CertificateData } from '../x509/certificate';
import type { Content, Encoding, Place } from './content';
import type { SignerInfo } from './signerInfo';

/** A signature file as read or made: everything but the content itself, which may be of any size. */
export interface SignedData {
  readonly contentType: string;
  /** Undefined in a detached signature. */
  readonly content: Content | undefined;
  /** DER of the certificates that it carries. */
  readonly certificates: readonly Uint8Array[];
  readonly revocationLists: readonly Uint8Array[];
  readonly signers: readonly SignerInfo[];
}

/** Reads a signature, DER, BER or PEM, told by its first bytes. Throws when it is something else. */
export function readSignedData(from: Place): SignedData {
  throw new Error(`not yet: ${typeof from}`);
}

export interface SignRequest {
  /** A signature that gets one more signer; the others stay as they are, byte for byte. */
  readonly signedData?: SignedData;
  /** Not needed for a further signer of an attached signature. */
  readonly content?: Content;
  readonly detached?: boolean;
  readonly withoutAttributes?: boolean;
  readonly certificate: CertificateData;
  readonly privateKey: PrivateKey;
  /** Certificates that the file carries besides the signer's own. */
  readonly chain?: readonly CertificateData[];
  readonly signingTime?: Date;
}

/** Signs at once, without any network service: CAdES-BES, or the bare form without attributes. */
export function sign(request: SignRequest): SignedData {
  throw new Error(`not yet: ${typeof request}`);
}

export function writeSignedData(signedData: SignedData, target: string, encoding: Encoding): void {
  throw new Error(`not yet: ${typeof signedData} ${target} ${encoding}`);
}

export function encodeSignedData(signedData: SignedData, encoding: Encoding): Uint8Array {
  throw new Error(`not yet: ${typeof signedData} ${encoding}`);
}

/** Writes the content of an attached signature into a file of its own. */
export function writeContent(signedData: SignedData, target: string): void {
  throw new Error(`not yet: ${typeof signedData} ${target}`);
}

/** The carried certificate that made the signature, or one of `others` that the signer names. */
export function findSignerCertificate(
  signedData: SignedData,
  signer: SignerInfo,
  others: readonly CertificateData[] = [],
): CertificateData | undefined {
  throw new Error(`not yet: ${typeof signedData} ${typeof signer} ${others.length}`);
}

export type BrokenReason =
  | 'otherCertificate'
  | 'contentChanged'
  | 'contentTypeWrong'
  | 'attributesWrong'
  | 'signatureWrong'
  | 'algorithmUnknown';

export type SignerCheck =
  | { readonly state: 'valid' }
  | { readonly state: 'broken'; readonly reason: BrokenReason; readonly message: string }
  /** A detached signature whose content was not given. */
  | { readonly state: 'noContent' };

export interface VerifyRequest {
  readonly signedData: SignedData;
  readonly signer: SignerInfo;
  /** The one certificate whose key counts: the one whose chain is shown to the user. */
  readonly certificate: CertificateData;
  /** Needed for a detached signature. */
  readonly content?: Content;
}

export function verifySigner(request: VerifyRequest): SignerCheck {
  throw new Error(`not yet: ${typeof request}`);
}
