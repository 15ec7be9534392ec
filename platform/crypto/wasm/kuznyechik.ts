import { DATA } from './lib/data';
import { PI } from './lib/substitution';

export { DATA, DATA_LENGTH } from './lib/data';

/** The state between calls. Callers copy it in and out, so that several ciphers can use this module in turn. */
const STATE_BYTES = 208;
export const STATE: usize = memory.data(STATE_BYTES, 16);
export const STATE_LENGTH: u32 = STATE_BYTES;

/** Ten round keys. Before `start`, the first 32 bytes hold the key itself. */
const KEYS = STATE;
/** The counter (`ctr`), or the MAC so far (`mac`). */
const CHAIN = STATE + 160;
/** The current block of key stream (`ctr`), or an incomplete block of data (`mac`). */
const BLOCK = STATE + 176;
/** Bytes encrypted with the current key (`ctr`), or bytes in BLOCK (`mac`). */
const USED = STATE + 192;
/** Bytes after which the key changes; 0 for never. */
const SECTION = STATE + 196;

// R 34.12-2015, 4.1.2: the coefficients of the linear function, for the bytes of a block in order.
const FACTORS: usize = memory.data<u8>([
  148, 32, 133, 16, 194, 192, 1, 251, 1, 192, 194, 16, 133, 32, 148, 1,
]);

/** For each of the 16 bytes of a block, a table of 256 blocks that combines substitution and linear transformation. */
const TABLE: usize = memory.data(16 * 256 * 16, 64);
const SCRATCH: usize = memory.data(16, 16);

/** Multiplies in the field modulo x^8 + x^7 + x^6 + x + 1. */
function multiply(a: u32, b: u32): u32 {
  let product: u32 = 0;
  for (; b > 0; b >>= 1) {
    if (b & 1) product ^= a;
    a = (a << 1) ^ ((a >> 7) * 0x1c3);
  }
  return product;
}

/** Applies the linear transformation L to the block in SCRATCH: 16 steps of a shift register. */
function transform(): void {
  for (let step = 0; step < 16; step++) {
    let sum: u32 = 0;
    for (let i = 0; i < 16; i++) sum ^= multiply(load<u8>(FACTORS + i), load<u8>(SCRATCH + i));
    memory.copy(SCRATCH + 1, SCRATCH, 15);
    store<u8>(SCRATCH, sum);
  }
}

function buildTable(): void {
  const bits = memory.data(8 * 16, 16);
  for (let place = 0; place < 16; place++) {
    for (let bit = 0; bit < 8; bit++) {
      memory.fill(SCRATCH, 0, 16);
      store<u8>(SCRATCH + place, u8(1) << u8(bit));
      transform();
      v128.store(bits + (bit << 4), v128.load(SCRATCH));
    }
    for (let value = 0; value < 256; value++) {
      const replaced = load<u8>(PI + value);
      let sum = i64x2.splat(0);
      for (let bit = 0; bit < 8; bit++) {
        if ((replaced >> u8(bit)) & 1) sum = v128.xor(sum, v128.load(bits + (bit << 4)));
      }
      v128.store(TABLE + ((place * 256 + value) << 4), sum);
    }
  }
}
buildTable();

/**
 * Blocks between two rounds. Each byte is stored in two bytes and multiplied by 16, so that it is an offset into its table.
 * There is room for four blocks, because the processor computes them faster together.
 */
const SPREAD: usize = memory.data(4 * 32, 64);

// @ts-ignore: decorator
@inline
function spread(to: usize, block: v128): void {
  v128.store(to, i16x8.shl(i16x8.extend_low_i8x16_u(block), 4));
  v128.store(to, i16x8.shl(i16x8.extend_high_i8x16_u(block), 4), 16);
}

/** Applies substitution and linear transformation to a block that `spread` has written. */
// @ts-ignore: decorator
@inline
function lookUp(at: usize): v128 {
  const a = v128.xor(v128.load(load<u16>(at), TABLE), v128.load(load<u16>(at, 2), TABLE + 0x1000));
  const b = v128.xor(
    v128.load(load<u16>(at, 4), TABLE + 0x2000),
    v128.load(load<u16>(at, 6), TABLE + 0x3000),
  );
  const c = v128.xor(
    v128.load(load<u16>(at, 8), TABLE + 0x4000),
    v128.load(load<u16>(at, 10), TABLE + 0x5000),
  );
  const d = v128.xor(
    v128.load(load<u16>(at, 12), TABLE + 0x6000),
    v128.load(load<u16>(at, 14), TABLE + 0x7000),
  );
  const e = v128.xor(
    v128.load(load<u16>(at, 16), TABLE + 0x8000),
    v128.load(load<u16>(at, 18), TABLE + 0x9000),
  );
  const f = v128.xor(
    v128.load(load<u16>(at, 20), TABLE + 0xa000),
    v128.load(load<u16>(at, 22), TABLE + 0xb000),
  );
  const g = v128.xor(
    v128.load(load<u16>(at, 24), TABLE + 0xc000),
    v128.load(load<u16>(at, 26), TABLE + 0xd000),
  );
  const h = v128.xor(
    v128.load(load<u16>(at, 28), TABLE + 0xe000),
    v128.load(load<u16>(at, 30), TABLE + 0xf000),
  );
  return v128.xor(v128.xor(v128.xor(a, b), v128.xor(c, d)), v128.xor(v128.xor(e, f), v128.xor(g, h)));
}

function encrypt(block: v128): v128 {
  spread(SPREAD, v128.xor(block, v128.load(KEYS)));
  for (let i: usize = 16; i < 144; i += 16) spread(SPREAD, v128.xor(lookUp(SPREAD), v128.load(KEYS + i)));
  return v128.xor(lookUp(SPREAD), v128.load(KEYS, 144));
}

/** Computes the ten round keys from the key in the first 32 bytes of KEYS (R 34.12-2015, 4.3). */
export function start(): void {
  let a = v128.load(KEYS);
  let b = v128.load(KEYS, 16);
  for (let i = 1; i <= 32; i++) {
    memory.fill(SCRATCH, 0, 16);
    store<u8>(SCRATCH, i, 15);
    transform();
    spread(SPREAD, v128.xor(a, v128.load(SCRATCH)));
    const next = v128.xor(lookUp(SPREAD), b);
    b = a;
    a = next;
    if ((i & 7) == 0) {
      v128.store(KEYS + (i << 2), a);
      v128.store(KEYS + (i << 2), b, 16);
    }
  }
  forget();
}

/** R 1323565.1.017-2018, 4.1: the next key is the encrypted constant 80 81 ... 9f. */
function nextKey(): void {
  const a = encrypt(i64x2(0x8786858483828180, 0x8f8e8d8c8b8a8988));
  const b = encrypt(i64x2(0x9796959493929190, 0x9f9e9d9c9b9a9998));
  v128.store(KEYS, a);
  v128.store(KEYS, b, 16);
  start();
}

/** Returns the counter, then increments it. */
function nextCounter(): v128 {
  const counter = v128.load(CHAIN);
  const low = bswap(load<u64>(CHAIN + 8)) + 1;
  store<u64>(CHAIN + 8, bswap(low));
  if (low == 0) store<u64>(CHAIN, bswap(bswap(load<u64>(CHAIN)) + 1));
  return counter;
}

/** Encrypts or decrypts the first `length` bytes of DATA in counter mode. */
export function ctr(length: u32): void {
  let at = DATA;
  const end = DATA + length;
  let used = load<u32>(USED);
  const keyChanges = load<u32>(SECTION) > 0;
  const section = keyChanges ? load<u32>(SECTION) : 0x10000;
  while (at < end) {
    if ((used & 15) == 0) {
      if (used == section) {
        if (keyChanges) nextKey();
        used = 0;
      }
      const whole = min(u32(end - at), section - used) & ~15;
      if (whole > 0) {
        ctrBlocks(at, whole);
        at += whole;
        used += whole;
        continue;
      }
      v128.store(BLOCK, encrypt(nextCounter()));
    }
    store<u8>(at, load<u8>(at) ^ load<u8>(BLOCK + (used & 15)));
    at++;
    used++;
  }
  store<u32>(USED, used);
  forget();
}

function ctrBlocks(at: usize, length: u32): void {
  const end = at + length;
  for (; end - at >= 64; at += 64) {
    for (let i: usize = 0; i < 4; i++) spread(SPREAD + 32 * i, v128.xor(nextCounter(), v128.load(KEYS)));
    for (let i: usize = 16; i < 144; i += 16) {
      const key = v128.load(KEYS + i);
      spread(SPREAD, v128.xor(lookUp(SPREAD), key));
      spread(SPREAD + 32, v128.xor(lookUp(SPREAD + 32), key));
      spread(SPREAD + 64, v128.xor(lookUp(SPREAD + 64), key));
      spread(SPREAD + 96, v128.xor(lookUp(SPREAD + 96), key));
    }
    for (let i: usize = 0; i < 4; i++) {
      const stream = v128.xor(lookUp(SPREAD + 32 * i), v128.load(KEYS, 144));
      v128.store(at + 16 * i, v128.xor(v128.load(at + 16 * i), stream));
    }
  }
  for (; at < end; at += 16) v128.store(at, v128.xor(v128.load(at), encrypt(nextCounter())));
}

// @ts-ignore: decorator
@inline
function macBlock(at: usize): void {
  v128.store(CHAIN, encrypt(v128.xor(v128.load(CHAIN), v128.load(at))));
}

/** Adds the first `length` bytes of DATA to the MAC. The last block is held back, because `finishMac` treats it differently. */
export function mac(length: u32): void {
  let at = DATA;
  const end = DATA + length;
  const held = load<u32>(USED);
  if (held + length > 16) {
    memory.copy(BLOCK + held, at, 16 - held);
    at += 16 - held;
    macBlock(BLOCK);
    for (; end - at > 16; at += 16) macBlock(at);
    store<u32>(USED, 0);
  }
  memory.copy(BLOCK + load<u32>(USED), at, end - at);
  store<u32>(USED, load<u32>(USED) + u32(end - at));
  forget();
}

/** Leaves the MAC in CHAIN. */
export function finishMac(): void {
  const held = load<u32>(USED);
  v128.store(SCRATCH, encrypt(i64x2.splat(0)));
  double();
  if (held < 16) {
    memory.fill(BLOCK + held, 0, 16 - held);
    store<u8>(BLOCK + held, 0x80);
    double();
  }
  v128.store(CHAIN, v128.xor(v128.load(CHAIN), v128.load(SCRATCH)));
  macBlock(BLOCK);
  forget();
}

/** Clears intermediate results, which would reveal the key. */
function forget(): void {
  memory.fill(SCRATCH, 0, 16);
  memory.fill(SPREAD, 0, 4 * 32);
}

/** R 34.13-2015, 5.6: doubles the number in SCRATCH. */
function double(): void {
  const high = bswap(load<u64>(SCRATCH));
  const low = bswap(load<u64>(SCRATCH, 8));
  store<u64>(SCRATCH, bswap((high << 1) | (low >> 63)));
  store<u64>(SCRATCH, bswap((low << 1) ^ ((high >> 63) * 0x87)), 8);
}
