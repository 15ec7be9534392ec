import { timingSafeEqual } from 'node:crypto';
import { concatBytes, expectBytes } from '../bytes';
import { BLOCK_LENGTH, cfb28147, ctrAcpkm, ecb28147, imit28147, omac } from './ciphers';
import type { BlockCipher, SboxName } from './ciphers';

export interface WrappedKey28147 {
  /** 32 bytes. */
  encryptedKey: Uint8Array;
  /** 4 bytes. */
  mac: Uint8Array;
}

interface Wrap28147Options {
  /** The key-encryption key: 32 bytes that both sides agreed on. */
  kek: Uint8Array;
  /** User keying material, 8 bytes. */
  ukm: Uint8Array;
  sbox: SboxName;
}

const checkCode = (expected: Uint8Array, given: Uint8Array): void => {
  if (expected.length !== given.length || !timingSafeEqual(expected, given)) {
    throw new Error('The wrapped key is damaged or was wrapped with another key');
  }
};

/** RFC 4357, 6.3: encrypts `key` with a key that is derived from `kek` and `ukm`. */
export function wrapKey28147({
  key,
  kek,
  ukm,
  sbox,
}: Wrap28147Options & { key: Uint8Array }): WrappedKey28147 {
  expectBytes(key, 32, 'key');
  const wrapping = diversifyKey(kek, ukm, sbox);
  const wrapped = {
    encryptedKey: ecb28147({ key: wrapping, sbox, direction: 'encrypt', data: key }),
    mac: imit28147({ key: wrapping, sbox, iv: ukm, data: key }),
  };
  wrapping.fill(0);
  return wrapped;
}

/** Throws if the authentication code does not match. */
export function unwrapKey28147({
  encryptedKey,
  mac,
  kek,
  ukm,
  sbox,
}: Wrap28147Options & WrappedKey28147): Uint8Array {
  expectBytes(encryptedKey, 32, 'encryptedKey');
  const wrapping = diversifyKey(kek, ukm, sbox);
  const key = ecb28147({ key: wrapping, sbox, direction: 'decrypt', data: encryptedKey });
  const expected = imit28147({ key: wrapping, sbox, iv: ukm, data: key });
  wrapping.fill(0);
  checkCode(expected, mac);
  return key;
}

/**
 * RFC 4357, 6.5: encrypts the key with itself, once for each of the 8 bytes of `ukm`. Each bit of the byte stands for a word
 * of the key. One half of the IV is the sum of the words with bit 1, the other half that of the words with bit 0.
 */
function diversifyKey(kek: Uint8Array, ukm: Uint8Array, sbox: SboxName): Uint8Array {
  expectBytes(ukm, 8, 'ukm');
  let key: Uint8Array = Uint8Array.from(expectBytes(kek, 32, 'kek'));
  for (const choice of ukm) {
    const words = new DataView(key.buffer, key.byteOffset);
    const sums = [0, 0];
    for (let i = 0; i < 8; i++) sums[(choice >> i) & 1]! += words.getUint32(4 * i, true);
    const iv = new Uint8Array(8);
    const halves = new DataView(iv.buffer);
    halves.setUint32(0, sums[1]!, true);
    halves.setUint32(4, sums[0]!, true);
    const cipher = cfb28147({ key, iv, sbox, direction: 'encrypt' });
    const next = cipher.update(key);
    cipher.final();
    key.fill(0);
    key = next;
  }
  return key;
}

interface Kexp15Options {
  cipher: BlockCipher;
  macKey: Uint8Array;
  cipherKey: Uint8Array;
  /** Half a block: 4 or 8 bytes. */
  iv: Uint8Array;
}

function encryptOnce({ cipher, cipherKey, iv }: Kexp15Options, data: Uint8Array): Uint8Array {
  const stream = ctrAcpkm({ cipher, key: cipherKey, iv });
  const out = stream.update(data);
  stream.final();
  return out;
}

/** R 1323565.1.017-2018, 4.2 (KExp15): encrypts the key together with its authentication code. */
export function kexp15(options: Kexp15Options & { key: Uint8Array }): Uint8Array {
  const { cipher, macKey, iv, key } = options;
  const open = concatBytes(key, omac(cipher, macKey, iv, key));
  const wrapped = encryptOnce(options, open);
  open.fill(0);
  return wrapped;
}

/** Decrypts a key that `kexp15` has encrypted. Throws if the authentication code does not match. */
export function kimp15(options: Kexp15Options & { wrapped: Uint8Array }): Uint8Array {
  const { cipher, macKey, iv, wrapped } = options;
  const opened = encryptOnce(options, wrapped);
  const key = opened.slice(0, Math.max(0, opened.length - BLOCK_LENGTH[cipher]));
  const code = opened.slice(key.length);
  opened.fill(0);
  checkCode(omac(cipher, macKey, iv, key), code);
  return key;
}
