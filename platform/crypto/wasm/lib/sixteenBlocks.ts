// Encrypts 16 blocks at a time with 28147-89 or Magma, several times faster than one by one. The bytes are rearranged into
// vectors called slices: slice i holds byte i of all 16 blocks, so that one instruction substitutes four bits in each block.
import { KEY, substitute } from './rounds28147';

const WORK_BYTES = 3 * 128 + 8 * 96;
const WORK: usize = memory.data(WORK_BYTES, 64);
/** The blocks to encrypt, as 64-bit numbers like the argument of `encrypt`. */
export const BLOCKS = WORK;
const SLICES = WORK + 128;
const OTHER_SLICES = WORK + 256;
/** For each word of the key, its bytes in the form that the additions in `encryptSlices` need. */
const KEYS = WORK + 384;
const KEY_BYTES = 96;

/**
 * For each byte of a word, what replaces its lower four bits (LOW) and its upper four bits (HIGH), already rotated by 11 bits.
 * HIGH_ABOVE holds the bits of HIGH that the rotation moves on to the next byte.
 */
const LOW: usize = memory.data(4 * 16, 64);
const HIGH: usize = memory.data(4 * 16, 64);
const HIGH_ABOVE: usize = memory.data(4 * 16, 64);

let selected: u32 = u32.MAX_VALUE;

function select(substitution: u32): void {
  if (substitution == selected) return;
  selected = substitution;
  for (let byte: u32 = 0; byte < 4; byte++) {
    for (let value: u32 = 0; value < 16; value++) {
      const high = substitute(substitution, 2 * byte + 1, value);
      const at = 16 * byte + value;
      store<u8>(LOW + at, u8(substitute(substitution, 2 * byte, value) << 3));
      store<u8>(HIGH + at, u8(high << 7));
      store<u8>(HIGH_ABOVE + at, u8(high >> 1));
    }
  }
}

/** Prepares the current key for `encryptSixteen`. Call `forgetSixteen` at the end to clear it. */
export function readySixteen(substitution: u32): void {
  select(substitution);
  for (let i: usize = 0; i < 8; i++) {
    const to = KEYS + i * KEY_BYTES;
    const k0 = load<u8>(KEY + 4 * i);
    const k1 = load<u8>(KEY + 4 * i, 1);
    const k2 = load<u8>(KEY + 4 * i, 2);
    const k3 = load<u8>(KEY + 4 * i, 3);
    v128.store(to, i8x16.splat(k0));
    v128.store(to, i8x16.splat(k1 + 1), 16);
    v128.store(to, i8x16.splat(k1 == 255 ? 0 : -1), 32);
    v128.store(to, i8x16.splat(k2 + 1), 48);
    v128.store(to, i8x16.splat(k2 == 255 ? 0 : -1), 64);
    v128.store(to, i8x16.splat(k3 + 1), 80);
  }
}

export function forgetSixteen(): void {
  memory.fill(WORK, 0, WORK_BYTES);
}

// @ts-ignore: decorator
@inline
function atLeast(a: v128, b: v128): v128 {
  return i8x16.eq(i8x16.min_u(a, b), b);
}

// @ts-ignore: decorator
@inline
function high(bytes: v128): v128 {
  return v128.and(i16x8.shr_u(bytes, 4), i8x16.splat(15));
}

// @ts-ignore: decorator
@inline
function low(bytes: v128): v128 {
  return v128.and(bytes, i8x16.splat(15));
}

// @ts-ignore: decorator
@inline
function mix(a: v128, ta: usize, b: v128, tb: usize): v128 {
  const h = i8x16.swizzle(v128.load(HIGH + ta), high(a));
  return v128.xor(
    v128.xor(i8x16.swizzle(v128.load(LOW + ta), low(a)), h),
    i8x16.swizzle(v128.load(HIGH_ABOVE + tb), high(b)),
  );
}

/** All 32 rounds. The halves of each block are swapped at the end. */
function encryptSlices(): void {
  let a0 = v128.load(OTHER_SLICES);
  let a1 = v128.load(OTHER_SLICES, 16);
  let a2 = v128.load(OTHER_SLICES, 32);
  let a3 = v128.load(OTHER_SLICES, 48);
  let b0 = v128.load(OTHER_SLICES, 64);
  let b1 = v128.load(OTHER_SLICES, 80);
  let b2 = v128.load(OTHER_SLICES, 96);
  let b3 = v128.load(OTHER_SLICES, 112);
  let s0: v128, s1: v128, s2: v128, s3: v128, carry: v128;
  for (let i = 0; i < 32; i += 2) {
    const k1 = KEYS + KEY_BYTES * (i < 24 ? i & 7 : 31 - i);
    const k2 = i < 24 ? k1 + KEY_BYTES : k1 - KEY_BYTES;
    s0 = i8x16.add(a0, v128.load(k1));
    carry = atLeast(s0, a0);
    s1 = i8x16.add(i8x16.add(a1, v128.load(k1, 16)), carry);
    carry = v128.and(atLeast(s1, a1), v128.or(carry, v128.load(k1, 32)));
    s2 = i8x16.add(i8x16.add(a2, v128.load(k1, 48)), carry);
    carry = v128.and(atLeast(s2, a2), v128.or(carry, v128.load(k1, 64)));
    s3 = i8x16.add(i8x16.add(a3, v128.load(k1, 80)), carry);
    b0 = v128.xor(b0, mix(s3, 48, s2, 32));
    b1 = v128.xor(b1, mix(s0, 0, s3, 48));
    b2 = v128.xor(b2, mix(s1, 16, s0, 0));
    b3 = v128.xor(b3, mix(s2, 32, s1, 16));
    s0 = i8x16.add(b0, v128.load(k2));
    carry = atLeast(s0, b0);
    s1 = i8x16.add(i8x16.add(b1, v128.load(k2, 16)), carry);
    carry = v128.and(atLeast(s1, b1), v128.or(carry, v128.load(k2, 32)));
    s2 = i8x16.add(i8x16.add(b2, v128.load(k2, 48)), carry);
    carry = v128.and(atLeast(s2, b2), v128.or(carry, v128.load(k2, 64)));
    s3 = i8x16.add(i8x16.add(b3, v128.load(k2, 80)), carry);
    a0 = v128.xor(a0, mix(s3, 48, s2, 32));
    a1 = v128.xor(a1, mix(s0, 0, s3, 48));
    a2 = v128.xor(a2, mix(s1, 16, s0, 0));
    a3 = v128.xor(a3, mix(s2, 32, s1, 16));
  }
  v128.store(SLICES, b0);
  v128.store(SLICES, b1, 16);
  v128.store(SLICES, b2, 32);
  v128.store(SLICES, b3, 48);
  v128.store(SLICES, a0, 64);
  v128.store(SLICES, a1, 80);
  v128.store(SLICES, a2, 96);
  v128.store(SLICES, a3, 112);
}

/** Interleaves the first 64 bytes with the last 64. Four calls turn 16 blocks into 8 slices, three more turn them back. */
function interleave(from: usize, to: usize): void {
  for (let i: usize = 0; i < 4; i++) {
    const a = v128.load(from + 16 * i);
    const b = v128.load(from + 16 * i, 64);
    v128.store(to + 32 * i, v128.shuffle<u8>(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23));
    v128.store(
      to + 32 * i,
      v128.shuffle<u8>(a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31),
      16,
    );
  }
}

/** Encrypts BLOCKS in place. */
export function encryptSixteen(): void {
  interleave(BLOCKS, SLICES);
  interleave(SLICES, OTHER_SLICES);
  interleave(OTHER_SLICES, SLICES);
  interleave(SLICES, OTHER_SLICES);
  encryptSlices();
  interleave(SLICES, OTHER_SLICES);
  interleave(OTHER_SLICES, SLICES);
  interleave(SLICES, BLOCKS);
}
