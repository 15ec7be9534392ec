/** Encrypts or decrypts a stream piece by piece; pieces may have any length. */
export interface StreamCipher {
  update(data: Uint8Array): Uint8Array;
  /** Ends the cipher and forgets the key; the stream ciphers here have nothing left to give. */
  final(): Uint8Array;
}

export interface MacMaker {
  update(data: Uint8Array): this;
  digest(): Uint8Array;
}

export type Direction = 'encrypt' | 'decrypt';

/** The block ciphers of R 34.12-2015; an IV for counter mode has half a block: 4 or 8 bytes. */
export type BlockCipher = 'magma' | 'kuznyechik';

export const BLOCK_LENGTH: Record<BlockCipher, number> = { magma: 8, kuznyechik: 16 };

/** Substitution tables of 28147-89: Z is today's; A to D and the test set are those of RFC 4357. */
export type SboxName = 'Z' | 'A' | 'B' | 'C' | 'D' | 'test' | 'hash' | 'hashTest';

export const sboxByOid = (_oid: string): SboxName | undefined => undefined;

export const sboxOid = (_name: SboxName): string => '';

/** 28147-89 with feedback and, every 1024 bytes, the key meshing of RFC 4357, 2.3.2. */
export function cfb28147(_options: {
  key: Uint8Array;
  iv: Uint8Array;
  sbox: SboxName;
  direction: Direction;
}): StreamCipher {
  throw new Error('not written yet');
}

/** 28147-89 on whole blocks of 8 bytes, each for itself. */
export function ecb28147(_options: {
  key: Uint8Array;
  sbox: SboxName;
  direction: Direction;
  data: Uint8Array;
}): Uint8Array {
  throw new Error('not written yet');
}

/** The 4-byte authentication code of 28147-89, without key meshing. */
export function imit28147(_options: {
  key: Uint8Array;
  sbox: SboxName;
  iv?: Uint8Array;
  data: Uint8Array;
}): Uint8Array {
  throw new Error('not written yet');
}

/** Counter mode; the key changes after each section (bytes). Encrypting and decrypting are the same. */
export function ctrAcpkm(_options: {
  cipher: BlockCipher;
  key: Uint8Array;
  iv: Uint8Array;
  /** Without it the key never changes. */
  sectionSize?: number;
}): StreamCipher {
  throw new Error('not written yet');
}

/** The authentication code of R 34.13-2015 in its full length: 8 or 16 bytes. */
export function createOmac(_cipher: BlockCipher, _key: Uint8Array): MacMaker {
  throw new Error('not written yet');
}

export function omac(cipher: BlockCipher, key: Uint8Array, ...data: readonly Uint8Array[]): Uint8Array {
  const mac = createOmac(cipher, key);
  for (const part of data) mac.update(part);
  return mac.digest();
}
