import type { PrivateKey } from '../keys/privateKey';

/** What the attributes of an entry tell: a name for people, and the mark that key and certificate share. */
export interface Pkcs12Labels {
  readonly friendlyName?: string;
  readonly localKeyId?: Uint8Array;
}

export interface Pkcs12Contents {
  readonly keys: readonly (Pkcs12Labels & { readonly key: PrivateKey })[];
  /** DER of each certificate. */
  readonly certificates: readonly (Pkcs12Labels & { readonly der: Uint8Array })[];
  /** DER of each revocation list. */
  readonly revocationLists: readonly Uint8Array[];
}

/** Checks that the bytes are a PKCS#12 file, without a password; throws `BerError` for anything else. */
export function expectPkcs12(_der: Uint8Array): void {
  throw new Error('not written yet');
}

/** Throws `WrongPasswordError`, or `DamagedFileError` when the password is right and the contents are not. */
export function openPkcs12(_der: Uint8Array, _password: string): Pkcs12Contents {
  throw new Error('not written yet');
}

export interface Pkcs12Fields {
  readonly key?: PrivateKey;
  /** DER; the first one belongs to the key. */
  readonly certificates: readonly Uint8Array[];
  readonly password: string;
  readonly friendlyName?: string;
}

/** Makes a file with the national algorithms for a ZODE key, with AES and SHA-256 for any other. */
export function buildPkcs12(_fields: Pkcs12Fields): Uint8Array {
  throw new Error('not written yet');
}
