import type { HashName } from './hash';

export function hmac(_name: HashName, _key: Uint8Array, ..._data: readonly Uint8Array[]): Uint8Array {
  throw new Error('not written yet');
}

export function pbkdf2(
  _name: HashName,
  _password: Uint8Array,
  _salt: Uint8Array,
  _iterations: number,
  _length: number,
): Uint8Array {
  throw new Error('not written yet');
}

/** The hash behind an HMAC identifier, as password-based schemes name their pseudo-random function. */
export const hmacHashByOid = (_oid: string): HashName | undefined => undefined;

/** R 50.1.113-2016, 4.5: KDF_TREE with HMAC-256 and one byte for the counter. */
export function kdfTree(
  _key: Uint8Array,
  _label: Uint8Array,
  _seed: Uint8Array,
  _length: number,
): Uint8Array {
  throw new Error('not written yet');
}
