import { createHash } from 'node:crypto';
import { hashBytes, HASH_LENGTH, type HashName } from '../algorithms/hash';
import { BerError } from '../asn1/ber';
import { concatBytes } from '../bytes';

/** One password in the two encodings that key derivation needs. */
export interface Password {
  readonly utf8: Uint8Array;
  /** RFC 7292, B.1: UTF-16 (big-endian) with two zero bytes at the end. */
  readonly wide: Uint8Array;
}

const wide = (text: string): Uint8Array => new Uint8Array(Buffer.from(`${text}\0`, 'utf16le').swap16());

/**
 * Returns the correct encoding of the password first, then those of faulty programs: some omit the two zero bytes of an
 * empty password, and old ones convert each byte of UTF-8 to a character.
 */
export function passwordForms(password: string): readonly [Password, ...Password[]] {
  const utf8 = new TextEncoder().encode(password);
  const forms: [Password, ...Password[]] = [{ utf8, wide: wide(password) }];
  if (password === '') forms.push({ utf8, wide: new Uint8Array() });
  if (utf8.length !== password.length) forms.push({ utf8, wide: wide(Buffer.from(utf8).toString('latin1')) });
  return forms;
}

/** Maximum number of iterations for one key. Common programs use up to 600 000, and fewer with the national hashes. */
const MOST_REPETITIONS = { common: 700_000, zode: 100_000 } as const;

/** Microseconds for one iteration. `MAX_WORK` limits the time for all keys of a file together. */
const COST = { pbkdf2: 0.5, repeatedHash: 2, zode: 10, zode94: 22 } as const;
const MAX_WORK = 3_000_000;

/**
 * Limits the time for hashing passwords, except with scrypt: the file sets the number of iterations, so a hostile one could ask
 * for hours.
 */
export class WorkLimit {
  #left = MAX_WORK;

  /** Counts `iterations` towards the limits and returns it as a number. Throws if a limit is exceeded. */
  spend(iterations: bigint, hash: HashName, derivation: 'pbkdf2' | 'repeatedHash'): number {
    const count = Number(iterations);
    const isZode = hash.startsWith('zode');
    if (!(count >= 1)) throw new BerError('A password is hashed at least once');
    this.#left -= count * (hash === 'zode94' ? COST.zode94 : isZode ? COST.zode : COST[derivation]);
    if (count > MOST_REPETITIONS[isZode ? 'zode' : 'common'] || this.#left < 0) {
      throw new BerError('The file asks for too many repetitions of the hash');
    }
    return count;
  }
}

const BLOCK_LENGTH: Record<HashName, number> = {
  zode94: 32,
  zode256: 64,
  zode512: 64,
  md5: 64,
  sha1: 64,
  sha224: 64,
  sha256: 64,
  sha384: 128,
  sha512: 128,
};

/** RFC 7292, B.3: the purpose of the derived bytes, which is hashed with the password. */
export const KeyUse = { key: 1, iv: 2, mac: 3 } as const;

const repeatTo = (bytes: Uint8Array, blocks: number): Uint8Array => {
  const length = Math.ceil(bytes.length / blocks) * blocks;
  return new Uint8Array(length).map((_, i) => bytes[i % bytes.length]!);
};

/** RFC 7292, B.2: the key derivation of PKCS#12 from before PBKDF2. */
export function pkcs12Key(options: {
  readonly hash: HashName;
  readonly password: Password;
  readonly salt: Uint8Array;
  readonly iterations: number;
  readonly use: (typeof KeyUse)[keyof typeof KeyUse];
  readonly length: number;
}): Uint8Array {
  const { hash, use, length } = options;
  const block = BLOCK_LENGTH[hash];
  const input = concatBytes(repeatTo(options.salt, block), repeatTo(options.password.wide, block));
  const key = new Uint8Array(length);
  // For common hashes, calls `createHash` directly: `hashBytes` is slower, and nearly all the time is spent here.
  const again = hash.startsWith('zode')
    ? (digest: Uint8Array): Uint8Array => hashBytes(hash, digest)
    : (digest: Uint8Array): Uint8Array => createHash(hash).update(digest).digest();
  for (let at = 0; at < length; at += HASH_LENGTH[hash]) {
    let digest = hashBytes(hash, new Uint8Array(block).fill(use), input);
    for (let i = 1; i < options.iterations; i++) digest = again(digest);
    key.set(digest.subarray(0, length - at), at);
    for (let part = 0; part < input.length; part += block) {
      // Adds the digest and 1 to each block, as big-endian numbers.
      let carry = 1;
      for (let i = block - 1; i >= 0; i--) {
        carry += input[part + i]! + digest[i % digest.length]!;
        input[part + i] = carry;
        carry >>= 8;
      }
    }
  }
  input.fill(0);
  return key;
}
