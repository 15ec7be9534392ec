// Encrypts and decrypts single blocks with 28147-89 or Magma. Both have the same rounds but a different byte order, so callers
// convert blocks to 64-bit numbers, with the half that enters the first round in the lower 32 bits.

/**
 * The state of an algorithm between calls. It starts with the key: eight words in the order of the first rounds. Callers
 * copy the state in and out, so that several ciphers or hashes can use a module in turn.
 */
export const STATE: usize = memory.data(160, 16);
export const STATE_LENGTH: u32 = 160;
export const KEY = STATE;

/**
 * Substitutions with eight rows each: the first row replaces the lowest four bits of a word, the last row the highest. The row
 * 0xc462... replaces 0 by c, 1 by 4, 2 by 6, 3 by 2, and so on.
 */
const SUBSTITUTIONS: usize = memory.data<u64>([
  // 0: set Z, RFC 7836, appendix C
  0xc462a5b9e8d703f1, 0x68239a5c1e47bd0f, 0xb3582fade174c960, 0xc821d4f670a53e9b, 0x7f5a816d093eb42c,
  0x5df692cab78143e0, 0x8e25691cf4b0da37, 0x17ed05834fa69cb2,
  // 1 to 4: sets A to D, RFC 4357, 11.1
  0x96328b17a4efc0d5, 0x37e98af0526cb4d1, 0xe462b3d8cf5a0719, 0xe7acd13902b4f856, 0xb5198df0e423c7a6,
  0x3adc120b75948fe6, 0x1d297a608c45f3be, 0xbaf50ce8623917d4, 0x84b135092eacd67f, 0x012a4d5c973fb86e,
  0xec0a92db758f3614, 0x750db6123acf4e98, 0x27cf95ab140d68e3, 0x83264debc17fa095, 0x52ab91c374d06f8e,
  0x04be8371a296fd5c, 0x1bc29d0f458ea763, 0x017db4528efc9a63, 0x825049fa37cd6e1b, 0x36015da8b297efc4,
  0x8db0451293ce6fa7, 0xc9b18e247365a0fd, 0xa968de20f35b41c7, 0x7405a2fec61bd938, 0xfc2a645079ed1b83,
  0xb634cfe27d805a91, 0x1cb0fe65ad489372, 0x15eca70d62b493f8, 0x0c89d2ab73654ef1, 0x80f325eb1a47c9d6,
  0x306f1e92d8c4ba57, 0x1a68fb04c3597d2e,
  // 5: the test set, RFC 4357, 11.1
  0x42f59108e3bcd7a6, 0xc9fe813a274d60b5, 0xd8ec739a15246f0b, 0xe9b25f710dc6a438, 0x3e59680dab7c21f4,
  0x8f6b19c5d37a0e24, 0x9bc0367548ef1a2d, 0xc652b09d3e7af418,
  // 6 and 7: for the hash R 34.11-94, RFC 4357, 11.2
  0xa4568137dce092bf, 0x5f402db91763cea8, 0x7fce94103b526a8d, 0x4a7c0f28e165db93, 0x764b9c2a180efd35,
  0x7624d9f0a15b8ec3, 0xde41705a3c8f629b, 0x13a95b4f867ed02c, 0x4a92d80e6b1c7f53, 0xeb4c6dfa23810759,
  0x581da342efc7609b, 0x7da1089fe46cb253, 0x6c715fd84a9e03b2, 0x4ba0721d36859cfe, 0xdb413f590ae7682c,
  0x1fd057a4923e6b8c,
]);

/**
 * For each byte of a word, a table of 256 entries that combines its two substitutions and the rotation by 11 bits. During the
 * rounds, halves of blocks are stored multiplied by 8, the size of an entry in bytes. So each byte is already the offset of its
 * entry, which saves an instruction in each round.
 */
const TABLE: usize = memory.data(4 * 256 * 8, 64);
const T1 = TABLE + 2048;
const T2 = TABLE + 4096;
const T3 = TABLE + 6144;
let selected: u32 = u32.MAX_VALUE;

// @ts-ignore: decorator
@inline
export function substitute(set: u32, row: u32, value: u32): u32 {
  return u32(load<u64>(SUBSTITUTIONS + ((set * 8 + row) << 3)) >> (60 - 4 * value)) & 15;
}

/** Selects the substitution for the following calls. */
export function select(set: u32): void {
  if (set == selected) return;
  selected = set;
  for (let byte = 0; byte < 4; byte++) {
    for (let value = 0; value < 256; value++) {
      const both = substitute(set, 2 * byte, value & 15) | (substitute(set, 2 * byte + 1, value >> 4) << 4);
      store<u64>(TABLE + ((byte * 256 + value) << 3), u64(rotl<u32>(both << (8 * byte), 11)) << 3);
    }
  }
}

/** One round: returns the new value of half b, computed with the other half a and a word of the key. */
// @ts-ignore: decorator
@inline
function round(b: u64, a: u64, word: usize): u64 {
  const sum = a + (u64(load<u32>(KEY + 4 * word)) << 3);
  const first = b ^ load<u64>(u32(sum) & 0x7f8, TABLE) ^ load<u64>(u32(sum >> 24) & 0x7f8, T3);
  return first ^ (load<u64>(u32(sum >> 8) & 0x7f8, T1) ^ load<u64>(u32(sum >> 16) & 0x7f8, T2));
}

// @ts-ignore: decorator
@inline
function lowerHalf(block: u64): u64 {
  return (block & 0xffffffff) << 3;
}

// @ts-ignore: decorator
@inline
function upperHalf(block: u64): u64 {
  return (block >> 32) << 3;
}

// @ts-ignore: decorator
@inline
function join(lower: u64, upper: u64): u64 {
  return (lower >> 3) | ((upper >> 3) << 32);
}

export function encrypt(block: u64): u64 {
  let a = lowerHalf(block);
  let b = upperHalf(block);
  for (let i = 0; i < 3; i++) {
    b = round(b, a, 0);
    a = round(a, b, 1);
    b = round(b, a, 2);
    a = round(a, b, 3);
    b = round(b, a, 4);
    a = round(a, b, 5);
    b = round(b, a, 6);
    a = round(a, b, 7);
  }
  for (let i = 7; i > 0; i -= 2) {
    b = round(b, a, i);
    a = round(a, b, i - 1);
  }
  return join(b, a);
}

export function decrypt(block: u64): u64 {
  let a = lowerHalf(block);
  let b = upperHalf(block);
  for (let i = 0; i < 8; i += 2) {
    b = round(b, a, i);
    a = round(a, b, i + 1);
  }
  for (let i = 23; i > 0; i -= 2) {
    b = round(b, a, i & 7);
    a = round(a, b, (i - 1) & 7);
  }
  return join(b, a);
}

/** The first 16 of the 32 rounds. The MAC of 28147-89 uses only these. */
export function sixteenRounds(block: u64): u64 {
  let a = lowerHalf(block);
  let b = upperHalf(block);
  for (let i = 0; i < 16; i += 2) {
    b = round(b, a, i & 7);
    a = round(a, b, (i + 1) & 7);
  }
  return join(a, b);
}
