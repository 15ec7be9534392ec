import type { PrivateKey } from '../keys/privateKey';
import type { CertificateData } from '../x509/certificate';
import type { Encoding, Place } from './content';

export type ContentCipher = 'zode28147' | 'magma' | 'kuznyechik' | 'aes128' | 'aes192' | 'aes256';

export interface EncryptRequest {
  readonly from: Place;
  readonly recipients: readonly CertificateData[];
  readonly cipher?: ContentCipher;
  readonly encoding?: Encoding;
  /** How the recipients get the key; foreign recipients always get the form of their own kind. */
  readonly recipientForm?: 'keyTransport' | 'keyAgreement';
}

export function encryptFile(request: EncryptRequest, target: string): void {
  throw new Error(`not yet: ${typeof request} ${target}`);
}

export function encryptBytes(request: EncryptRequest): Uint8Array {
  throw new Error(`not yet: ${typeof request}`);
}

/** How an encrypted file names one recipient, in the text forms of `CertificateData`. */
export interface RecipientId {
  readonly issuerName: string;
  readonly serial: string;
  readonly subjectKeyId: Uint8Array | undefined;
}

export function readRecipients(from: Place): RecipientId[] {
  throw new Error(`not yet: ${typeof from}`);
}

export const isRecipient = (id: RecipientId, certificate: CertificateData): boolean =>
  id.issuerName === certificate.issuerName && id.serial === certificate.serial;

export interface DecryptRequest {
  readonly from: Place;
  /** Keys that may open it; those of other people's entries are passed over. */
  readonly keys: readonly { readonly certificate: CertificateData; readonly privateKey: PrivateKey }[];
}

export function decryptFile(request: DecryptRequest, target: string): void {
  throw new Error(`not yet: ${typeof request} ${target}`);
}

export function decryptBytes(request: DecryptRequest): Uint8Array {
  throw new Error(`not yet: ${typeof request}`);
}
