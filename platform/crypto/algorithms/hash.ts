/*
 * Gives the Zode hashes, which run in WebAssembly, and those of Node one common interface.
 * `createHasher` picks the implementation by name, and `hashBytes` uses it to hash several parts
 * as if they were joined. The tables translate between names, digest lengths and OIDs.
 */
import { createHash } from 'node:crypto';
import { createHasher94, createStreebog } from './zodeHashes';

export type HashName =
  'zode94' | 'zode256' | 'zode512' | 'sha1' | 'sha224' | 'sha256' | 'sha384' | 'sha512' | 'md5';

export interface Hasher {
  update(data: Uint8Array): this;
  /** Can be called only once. */
  digest(): Uint8Array;
}

/** Length of each digest in bytes. */
export const HASH_LENGTH: Record<HashName, number> = {
  zode94: 32,
  zode256: 32,
  zode512: 64,
  sha1: 20,
  sha224: 28,
  sha256: 32,
  sha384: 48,
  sha512: 64,
  md5: 16,
};

export function createHasher(name: HashName): Hasher {
  if (name === 'zode94') return createHasher94();
  if (name === 'zode256' || name === 'zode512') return createStreebog(HASH_LENGTH[name]);
  const hash = createHash(name);
  return {
    update(data) {
      hash.update(data);
      return this;
    },
    // Node returns a `Buffer`, whose `slice` shares memory with the original. The copy is a plain
    // `Uint8Array`, as the Zode hashers return, whose `slice` copies.
    digest: () => new Uint8Array(hash.digest()),
  };
}

export function hashBytes(name: HashName, ...data: readonly Uint8Array[]): Uint8Array {
  const hasher = createHasher(name);
  for (const part of data) hasher.update(part);
  return hasher.digest();
}

const OIDS: Record<HashName, string> = {
  zode94: '1.2.643.2.2.9',
  zode256: '1.2.643.7.1.1.2.2',
  zode512: '1.2.643.7.1.1.2.3',
  sha1: '1.3.14.3.2.26',
  sha224: '2.16.840.1.101.3.4.2.4',
  sha256: '2.16.840.1.101.3.4.2.1',
  sha384: '2.16.840.1.101.3.4.2.2',
  sha512: '2.16.840.1.101.3.4.2.3',
  md5: '1.2.840.113549.2.5',
};

/**
 * The reverse of `OIDS`. It relies on no two names having the same OID, as the later one would
 * replace the earlier.
 */
const NAMES = new Map(Object.entries(OIDS).map(([name, oid]) => [oid, name as HashName]));

export const hashOid = (name: HashName): string => OIDS[name];

export const hashNameByOid = (oid: string): HashName | undefined => NAMES.get(oid);
