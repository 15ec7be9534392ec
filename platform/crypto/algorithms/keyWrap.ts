import type { BlockCipher, SboxName } from './ciphers';

export interface WrappedKey28147 {
  /** 32 bytes. */
  encryptedKey: Uint8Array;
  /** 4 bytes. */
  mac: Uint8Array;
}

interface Wrap28147Options {
  /** The 32-byte key that both sides agreed on. */
  kek: Uint8Array;
  /** 8 bytes. */
  ukm: Uint8Array;
  sbox: SboxName;
  /** RFC 4357, 6.3 when true or absent (the key-encryption key is diversified first), 6.1 when false. */
  diversify?: boolean;
}

export function wrapKey28147(_options: Wrap28147Options & { key: Uint8Array }): WrappedKey28147 {
  throw new Error('not written yet');
}

/** Throws when the authentication code does not fit. */
export function unwrapKey28147(_options: Wrap28147Options & WrappedKey28147): Uint8Array {
  throw new Error('not written yet');
}

interface Kexp15Options {
  cipher: BlockCipher;
  macKey: Uint8Array;
  cipherKey: Uint8Array;
  /** Half a block: 4 or 8 bytes. */
  iv: Uint8Array;
}

/** R 1323565.1.017-2018: the key and its authentication code, both encrypted. */
export function kexp15(_options: Kexp15Options & { key: Uint8Array }): Uint8Array {
  throw new Error('not written yet');
}

/** Throws when the authentication code does not fit. */
export function kimp15(_options: Kexp15Options & { wrapped: Uint8Array }): Uint8Array {
  throw new Error('not written yet');
}
