/*
 * Derives keys and codes with HMAC, PBKDF2 and KDF_TREE. Hashes whose names start with `zode` are
 * computed by the program's own code, the others by `node:crypto`. `hmac` is the base: `pbkdf2`
 * uses it for the first iteration of each block and leaves the rest to a stretching function, and
 * `kdfTree` joins several of its codes.
 */
import { createHmac, pbkdf2Sync } from 'node:crypto';
import { concatBytes } from '../bytes';
import { HASH_LENGTH, hashBytes, type HashName } from './hash';
import { streebog } from './streebog';

type ZodeHash = Extract<HashName, `zode${string}`>;

const isZode = (name: HashName): name is ZodeHash => name.startsWith('zode');

/** The inner and the outer key of HMAC, padded to one block of the hash. */
function paddedKeys(name: ZodeHash, key: Uint8Array): [inner: Uint8Array, outer: Uint8Array] {
  const block = new Uint8Array(name === 'zode94' ? 32 : 64);
  // A key longer than the block is replaced by its hash; a shorter one keeps its zero padding.
  // With `zode512`, a key of 64 bytes is used as it is and one of 65 bytes is hashed.
  block.set(key.length > block.length ? hashBytes(name, key) : key);
  // `map` makes new arrays, so clearing `block` leaves them intact.
  const keys: [Uint8Array, Uint8Array] = [block.map((byte) => byte ^ 0x36), block.map((byte) => byte ^ 0x5c)];
  block.fill(0);
  return keys;
}

export function hmac(name: HashName, key: Uint8Array, ...data: readonly Uint8Array[]): Uint8Array {
  if (!isZode(name)) {
    const mac = createHmac(name, key);
    for (const part of data) mac.update(part);
    return new Uint8Array(mac.digest());
  }
  const [inner, outer] = paddedKeys(name, key);
  // The inner hash covers the parts in order, as if they were joined.
  const code = hashBytes(name, outer, hashBytes(name, inner, ...data));
  inner.fill(0);
  outer.fill(0);
  return code;
}

/** RFC 8018, 5.2. */
export function pbkdf2(
  name: HashName,
  password: Uint8Array,
  salt: Uint8Array,
  iterations: number,
  length: number,
): Uint8Array {
  if (!isZode(name)) return new Uint8Array(pbkdf2Sync(password, salt, iterations, length, name));
  if (!Number.isInteger(iterations) || iterations < 1 || iterations > 2 ** 31) {
    throw new RangeError(`iterations: a positive number expected, got ${iterations}`);
  }
  const result = new Uint8Array(length);
  // Blocks are numbered from 1. For 40 bytes with a 32-byte hash, the second block starts at 32
  // and gives 8 bytes.
  for (let at = 0, number = 1; at < length; at += HASH_LENGTH[name], number++) {
    const counter = new Uint8Array(4);
    // Big-endian, the default of `DataView`, as PBKDF2 requires.
    new DataView(counter.buffer).setUint32(0, number);
    const block = hmac(name, password, salt, counter);
    if (name === 'zode94') stretch94(block, password, iterations - 1);
    else stretch(name, block, password, iterations - 1);
    // Without the cut, `set` would throw when the last block is longer than the room left.
    result.set(block.subarray(0, length - at), at);
    block.fill(0);
  }
  return result;
}

function stretch94(block: Uint8Array, password: Uint8Array, rounds: number): void {
  // A copy, because `block` collects the XOR of all codes while each new code is made from the
  // previous one alone.
  let code: Uint8Array = block.slice();
  for (; rounds > 0; rounds--) {
    code = hmac('zode94', password, code);
    for (let i = 0; i < block.length; i++) block[i]! ^= code[i]!;
  }
}

/**
 * Applies `rounds` more iterations of PBKDF2 to `block`, in a single WebAssembly call. The hash states after the padded HMAC
 * keys are computed once, not in each iteration.
 */
function stretch(name: 'zode256' | 'zode512', block: Uint8Array, password: Uint8Array, rounds: number): void {
  const states = paddedKeys(name, password).map((key) => {
    const state = streebog.newState();
    streebog.step(state, (wasm) => wasm.start(HASH_LENGTH[name]));
    streebog.stream(state, key, (wasm, length) => wasm.update(length));
    key.fill(0);
    return state;
  });
  // The block comes first, padded to 128 bytes, then the inner state and the outer one, in the
  // order of `paddedKeys`.
  const input = concatBytes(block, new Uint8Array(128 - block.length), ...states);
  streebog.step(streebog.newState(), (wasm, data) => {
    data.set(input);
    wasm.stretch(rounds, block.length);
    // Must come before the clearing below. The result reaches the caller through its own array.
    block.set(data.subarray(0, block.length));
    data.fill(0, 0, input.length);
  });
  for (const secret of [input, ...states]) secret.fill(0);
}

/** OIDs of HMAC functions, as named in password-based encryption. */
const HMAC_OIDS: Record<string, HashName> = {
  '1.2.643.2.2.10': 'zode94',
  '1.2.643.7.1.1.4.1': 'zode256',
  '1.2.643.7.1.1.4.2': 'zode512',
  '1.2.840.113549.2.7': 'sha1',
  '1.2.840.113549.2.8': 'sha224',
  '1.2.840.113549.2.9': 'sha256',
  '1.2.840.113549.2.10': 'sha384',
  '1.2.840.113549.2.11': 'sha512',
};

/**
 * Gives undefined for an OID that is not listed.
 */
export const hmacHashByOid = (oid: string): HashName | undefined => HMAC_OIDS[oid];

/** R 50.1.113-2016, 4.5: KDF_TREE with HMAC of 256 bits and a counter of one byte. */
export function kdfTree(key: Uint8Array, label: Uint8Array, seed: Uint8Array, length: number): Uint8Array {
  // The counter byte ends at 255, and each block has 32 bytes.
  if (length < 1 || length > 255 * 32) throw new RangeError(`length: at most 8160 bytes, got ${length}`);
  const bits = length * 8;
  // The length in bits, high byte first; the array keeps the low 8 bits of each number. 64 bytes
  // are 512 bits, written as 2, 0.
  const bitCount = Uint8Array.from(bits > 0xffff ? [bits >> 16, bits >> 8, bits] : [bits >> 8, bits]);
  const blocks = Array.from({ length: Math.ceil(length / 32) }, (_, i) =>
    hmac('zode256', key, Uint8Array.of(i + 1), label, Uint8Array.of(0), seed, bitCount),
  );
  return concatBytes(...blocks).slice(0, length);
}
