import { DATA } from './lib/data';
import { PI } from './lib/substitution';

export { DATA, DATA_LENGTH } from './lib/data';

// Every eighth row of the matrix in R 34.11-2012, 5.4. `buildTable` computes the seven rows after each: it divides every byte
// by x, modulo x^8 + x^4 + x^3 + x^2 + 1.
const ROWS: usize = memory.data<u64>([
  0x8e20faa72ba0b470, 0xa011d380818e8f40, 0x90dab52a387ae76f, 0x9d4df05d5f661451, 0x86275df09ce8aaa8,
  0x456c34887a3805b9, 0xe4fa2054a80b329c, 0x70a6a56e2440598e,
]);

// The iteration constants of R 34.11-2012, 5.5, lowest word first.
const CONSTANTS: usize = memory.data<u64>([
  0xdd806559f2a64507, 0x05767436cc744d23, 0xa2422a08a460d315, 0x4b7ce09192676901, 0x714eb88d7585c4fc,
  0x2f6a76432e45d016, 0xebcb2f81c0657c1f, 0xb1085bda1ecadae9, 0xe679047021b19bb7, 0x55dda21bd7cbcd56,
  0x5cb561c2db0aa7ca, 0x9ab5176b12d69958, 0x61d55e0f16b50131, 0xf3feea720a232b98, 0x4fe39d460f70b5d7,
  0x6fa3b58aa99d2f1a, 0x991e96f50aba0ab2, 0xc2b6f443867adb31, 0xc1c93a376062db09, 0xd3e20fe490359eb1,
  0xf2ea7514b1297b7b, 0x06f15e5f529c1f8b, 0x0a39fc286a3d8435, 0xf574dcac2bce2fc7, 0x220cbebc84e3d12e,
  0x3453eaa193e837f1, 0xd8b71333935203be, 0xa9d72c82ed03d675, 0x9d721cad685e353f, 0x488e857e335c3c7d,
  0xf948e1a05d71e4dd, 0xef1fdfb3e81566d2, 0x601758fd7c6cfe57, 0x7a56a27ea9ea63f5, 0xdfff00b723271a16,
  0xbfcd1747253af5a3, 0x359e35d7800fffbd, 0x7f151c1f1686104a, 0x9a3f410c6ca92363, 0x4bea6bacad474799,
  0xfa68407a46647d6e, 0xbf71c57236904f35, 0x0af21f66c2bec6b6, 0xcffaa6b71c9ab7b4, 0x187f9ab49af08ec6,
  0x2d66c4f95142a46c, 0x6fa4c33b7a3039c0, 0xae4faeae1d3ad3d9, 0x8886564d3a14d493, 0x3517454ca23c4af3,
  0x06476983284a0504, 0x0992abc52d822c37, 0xd3473e33197a93c9, 0x399ec6c7e6bf87c9, 0x51ac86febf240954,
  0xf4c70e16eeaac5ec, 0xa47f0dd4bf02e71e, 0x36acc2355951a8d9, 0x69d18d2bd1a5c42f, 0xf4892bcb929b0690,
  0x89b4443b4ddbc49a, 0x4eb7f8719c36de1e, 0x03e7aa020c6e4141, 0x9b1f5b424d93c9a7, 0x7261445183235adb,
  0x0e38dc92cb1f2a60, 0x7b2b8a9aa6079c54, 0x800a440bdbb2ceb1, 0x3cd955b7e00d0984, 0x3a7d3a1b25894224,
  0x944c9ad8ec165fde, 0x378f5a541631229b, 0x74b4c7fb98459ced, 0x3698fad1153bb6c3, 0x7a1e6c303b7652f4,
  0x9fe76702af69334b, 0x1fffe18a1b336103, 0x8941e71cff8a78db, 0x382ae548b2e4f3f3, 0xabbedea680056f52,
  0x6bcaa4cd81f32d1b, 0xdea2594ac06fd85d, 0xefbacd1d7d476e98, 0x8a1d71efea48b9ca, 0x2001802114846679,
  0xd8fa6bbbebab0761, 0x3002c6cd635afe94, 0x7bcd9ed0efc889fb, 0x48bc924af11bd720, 0xfaf417d5d9b21b99,
  0xe71da4aa88e12852, 0x5d80ef9d1891cc86, 0xf82012d430219f9b, 0xcda43c32bcdf1d77, 0xd21380b00449b17a,
  0x378ee767f11631ba,
]);

/** The state between calls. Callers copy it in and out, so that several hashes can use this module in turn. */
const STATE_BYTES = 272;
export const STATE: usize = memory.data(STATE_BYTES, 16);
export const STATE_LENGTH: u32 = STATE_BYTES;

const HASH = STATE;
const BIT_COUNT = STATE + 64;
const SUM = STATE + 128;
/** An incomplete block, and its length in bytes. */
const REST = STATE + 192;
const REST_LENGTH = STATE + 256;

const ZERO: usize = memory.data(64);

/** For each of the 8 bytes of a word, a table of 256 words that combines substitution and matrix multiplication. */
const TABLE: usize = memory.data(8 * 256 * 8, 64);

function buildTable(): void {
  for (let word = 0; word < 8; word++) {
    for (let value = 0; value < 256; value++) {
      const bits = load<u8>(PI + value);
      let sum: u64 = 0;
      let row = load<u64>(ROWS + ((7 - word) << 3));
      for (let bit = 7; bit >= 0; bit--) {
        if ((bits >> u8(bit)) & 1) sum ^= row;
        row = ((row >> 1) & 0x7f7f7f7f7f7f7f7f) ^ ((row & 0x0101010101010101) * 0x8e);
      }
      store<u64>(TABLE + ((word * 256 + value) << 3), sum);
    }
  }
}
buildTable();

/**
 * Blocks between two rounds: two buffers for the state and two for the key, used alternately. Each byte is stored in two
 * bytes, as an offset into TABLE. Words are read and written in pairs, which is much faster than extracting bytes from
 * words.
 */
const STATE_A: usize = memory.data(5 * 128, 64);
const KEY_A = STATE_A + 128;
const STATE_B = STATE_A + 256;
const KEY_B = STATE_A + 384;
/** The current round key as words, not as table offsets. It is XORed into the new state. */
const KEY = STATE_A + 512;

// @ts-ignore: decorator
@inline
function spread(to: usize, i: usize, words: v128): void {
  const low = i16x8.shl(i16x8.extend_low_i8x16_u(words), 3);
  const high = i16x8.shl(i16x8.extend_high_i8x16_u(words), 3);
  v128.store(to + 16 * i, v128.or(low, i16x8.splat(i16(i << 11))));
  v128.store(to + 16 * i + 16, v128.or(high, i16x8.splat(i16((i + 1) << 11))));
}

/** Returns the table offsets of bytes j and j + 1 of word i, two bytes each. */
// @ts-ignore: decorator
@inline
function at(from: usize, i: usize, j: usize): u32 {
  return load<u32>(from + 16 * i + 2 * j);
}

/**
 * Computes words j and j + 1 of the transformation LPS. The first is summed in vector registers and the second in integer
 * registers, so that the processor does both at the same time.
 */
// @ts-ignore: decorator
@inline
function transform(from: usize, j: usize): v128 {
  const x0 = at(from, 0, j);
  const v0 = v128.load64_zero(x0 & 0xffff, TABLE);
  const n0 = load<u64>(x0 >> 16, TABLE);
  const x1 = at(from, 1, j);
  const v1 = v128.load64_zero(x1 & 0xffff, TABLE);
  const n1 = load<u64>(x1 >> 16, TABLE);
  const x2 = at(from, 2, j);
  const v2 = v128.load64_zero(x2 & 0xffff, TABLE);
  const n2 = load<u64>(x2 >> 16, TABLE);
  const x3 = at(from, 3, j);
  const v3 = v128.load64_zero(x3 & 0xffff, TABLE);
  const n3 = load<u64>(x3 >> 16, TABLE);
  const x4 = at(from, 4, j);
  const v4 = v128.load64_zero(x4 & 0xffff, TABLE);
  const n4 = load<u64>(x4 >> 16, TABLE);
  const x5 = at(from, 5, j);
  const v5 = v128.load64_zero(x5 & 0xffff, TABLE);
  const n5 = load<u64>(x5 >> 16, TABLE);
  const x6 = at(from, 6, j);
  const v6 = v128.load64_zero(x6 & 0xffff, TABLE);
  const n6 = load<u64>(x6 >> 16, TABLE);
  const x7 = at(from, 7, j);
  const v7 = v128.load64_zero(x7 & 0xffff, TABLE);
  const n7 = load<u64>(x7 >> 16, TABLE);
  const vector = v128.xor(v128.xor(v128.xor(v0, v1), v128.xor(v2, v3)), v128.xor(v128.xor(v4, v5), v128.xor(v6, v7)));
  return i64x2.replace_lane(vector, 1, n0 ^ n1 ^ (n2 ^ n3) ^ (n4 ^ n5 ^ (n6 ^ n7)));
}

// @ts-ignore: decorator
@inline
function nextKey(from: usize, to: usize, constants: usize, i: usize): void {
  const words = transform(from, i);
  v128.store(KEY + 8 * i, words);
  spread(to, i, v128.xor(words, v128.load(constants + 8 * i)));
}

// @ts-ignore: decorator
@inline
function nextState(from: usize, to: usize, i: usize): void {
  spread(to, i, v128.xor(transform(from, i), v128.load(KEY + 8 * i)));
}

/** Computes the whole key before the state, so that the processor can start on the next key while it computes the state. */
// @ts-ignore: decorator
@inline
function round(state: usize, key: usize, newState: usize, newKey: usize, constants: usize): void {
  nextKey(key, newKey, constants, 0);
  nextKey(key, newKey, constants, 2);
  nextKey(key, newKey, constants, 4);
  nextKey(key, newKey, constants, 6);
  nextState(state, newState, 0);
  nextState(state, newState, 2);
  nextState(state, newState, 4);
  nextState(state, newState, 6);
}

// @ts-ignore: decorator
@inline
function firstKey(n: usize, i: usize): void {
  spread(KEY_B, i, v128.xor(v128.load(HASH + 8 * i), v128.load(n + 8 * i)));
}

// @ts-ignore: decorator
@inline
function firstState(m: usize, i: usize): void {
  spread(STATE_A, i, v128.xor(v128.load(m + 8 * i), v128.load(KEY + 8 * i)));
}

// @ts-ignore: decorator
@inline
function newHash(m: usize, i: usize): void {
  const words = v128.xor(transform(STATE_B, i), transform(KEY_B, i));
  v128.store(HASH + 8 * i, v128.xor(words, v128.xor(v128.load(HASH + 8 * i), v128.load(m + 8 * i))));
}

/**
 * The compression function g of R 34.11-2012, 8: updates HASH with the block at address m and the number at address n. Loops
 * over the words are unrolled for speed.
 */
function compress(m: usize, n: usize): void {
  firstKey(n, 0);
  firstKey(n, 2);
  firstKey(n, 4);
  firstKey(n, 6);
  nextKey(KEY_B, KEY_A, CONSTANTS, 0);
  nextKey(KEY_B, KEY_A, CONSTANTS, 2);
  nextKey(KEY_B, KEY_A, CONSTANTS, 4);
  nextKey(KEY_B, KEY_A, CONSTANTS, 6);
  firstState(m, 0);
  firstState(m, 2);
  firstState(m, 4);
  firstState(m, 6);
  for (let i = 1; i < 11; i += 2) {
    round(STATE_A, KEY_A, STATE_B, KEY_B, CONSTANTS + 64 * i);
    round(STATE_B, KEY_B, STATE_A, KEY_A, CONSTANTS + 64 * i + 64);
  }
  round(STATE_A, KEY_A, STATE_B, KEY_B, CONSTANTS + 64 * 11);
  newHash(m, 0);
  newHash(m, 2);
  newHash(m, 4);
  newHash(m, 6);
}

/** Adds the block to SUM, modulo 2^512. */
function addToSum(block: usize): void {
  let carry: u64 = 0;
  for (let i: usize = 0; i < 64; i += 8) {
    const a = load<u64>(SUM + i);
    const sum = a + load<u64>(block + i);
    const all = sum + carry;
    carry = u64(sum < a) | u64(all < sum);
    store<u64>(SUM + i, all);
  }
}

function hashBlock(block: usize, bits: u64): void {
  compress(block, BIT_COUNT);
  // No carry to the next word: messages never reach 2^64 bits.
  store<u64>(BIT_COUNT, load<u64>(BIT_COUNT) + bits);
  addToSum(block);
}

export function start(digestLength: u32): void {
  memory.fill(STATE, 0, STATE_BYTES);
  if (digestLength == 32) memory.fill(HASH, 1, 64);
}

/** Hashes the first `length` bytes of DATA. */
export function update(length: u32): void {
  let at = DATA;
  const end = DATA + length;
  const held = load<u32>(REST_LENGTH);
  if (held > 0) {
    const taken = min(64 - held, length);
    memory.copy(REST + held, at, taken);
    at += taken;
    store<u32>(REST_LENGTH, held + taken);
    if (held + taken < 64) return;
    hashBlock(REST, 512);
  }
  for (; at + 64 <= end; at += 64) hashBlock(at, 512);
  memory.copy(REST, at, end - at);
  store<u32>(REST_LENGTH, u32(end - at));
  forget();
}

/** Leaves the digest in HASH. A digest of 32 bytes is the upper half. */
export function finish(): void {
  const held = load<u32>(REST_LENGTH);
  memory.fill(REST + held, 0, 64 - held);
  store<u8>(REST + held, 1);
  hashBlock(REST, held * 8);
  compress(BIT_COUNT, ZERO);
  compress(SUM, ZERO);
  forget();
}

/** Clears intermediate results, which could reveal an HMAC or its key. */
function forget(): void {
  memory.fill(STATE_A, 0, 5 * 128);
}

/**
 * The iterations of PBKDF2 after the first one. DATA holds the result of the first iteration, which is updated in place.
 * From byte 128, DATA holds the two hash states after the padded HMAC keys, STATE_LENGTH bytes each.
 */
export function stretch(rounds: u32, length: u32): void {
  const code = DATA + 64;
  memory.copy(code, DATA, length);
  for (; rounds > 0; rounds--) {
    for (let state = DATA + 128; state <= DATA + 128 + STATE_BYTES; state += STATE_BYTES) {
      memory.copy(STATE, state, STATE_BYTES);
      if (length == 64) {
        hashBlock(code, 512);
      } else {
        memory.copy(REST, code, length);
        store<u32>(REST_LENGTH, length);
      }
      finish();
      memory.copy(code, HASH + 64 - length, length);
    }
    for (let i: u32 = 0; i < length; i += 8) store<u64>(DATA + i, load<u64>(DATA + i) ^ load<u64>(code + i));
  }
}
