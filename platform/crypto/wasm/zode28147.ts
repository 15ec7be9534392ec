// 28147-89 and its near relative Magma: the same rounds, but Magma reads keys and blocks as big-endian numbers.
// Blocks are handed about as numbers of 64 bits whose lower half enters the first round.

/** What is carried from call to call; callers copy it in and out, so that many ciphers can be at work. */
const STATE_BYTES = 160;
export const STATE: usize = memory.data(STATE_BYTES, 16);
export const STATE_LENGTH: u32 = STATE_BYTES;
export const DATA: usize = memory.data(65536, 16);
export const DATA_LENGTH: u32 = 65536;

/** Eight words in the order of the first rounds. */
const KEY = STATE;
/** The last encrypted block, the counter or the authentication code so far. */
const CHAIN = STATE + 32;
/** The key stream in use, or the start of a block that is not full yet. */
const BLOCK = STATE + 40;
/** Bytes taken under the present key, or bytes in BLOCK. */
const USED = STATE + 48;
/** Bytes after which the key changes; 0 for never. */
const SECTION = STATE + 52;

/** Substitutions: each row serves four bits, the lowest first, and its digits stand for 0 to 15. */
const SUBSTITUTIONS: usize = memory.data<u64>([
  // 0: Z, RFC 7836, appendix C
  0xc462a5b9e8d703f1, 0x68239a5c1e47bd0f, 0xb3582fade174c960, 0xc821d4f670a53e9b, 0x7f5a816d093eb42c,
  0x5df692cab78143e0, 0x8e25691cf4b0da37, 0x17ed05834fa69cb2,
  // 1 to 4: A to D, RFC 4357, 11.1
  0x96328b17a4efc0d5, 0x37e98af0526cb4d1, 0xe462b3d8cf5a0719, 0xe7acd13902b4f856, 0xb5198df0e423c7a6,
  0x3adc120b75948fe6, 0x1d297a608c45f3be, 0xbaf50ce8623917d4, 0x84b135092eacd67f, 0x012a4d5c973fb86e,
  0xec0a92db758f3614, 0x750db6123acf4e98, 0x27cf95ab140d68e3, 0x83264debc17fa095, 0x52ab91c374d06f8e,
  0x04be8371a296fd5c, 0x1bc29d0f458ea763, 0x017db4528efc9a63, 0x825049fa37cd6e1b, 0x36015da8b297efc4,
  0x8db0451293ce6fa7, 0xc9b18e247365a0fd, 0xa968de20f35b41c7, 0x7405a2fec61bd938, 0xfc2a645079ed1b83,
  0xb634cfe27d805a91, 0x1cb0fe65ad489372, 0x15eca70d62b493f8, 0x0c89d2ab73654ef1, 0x80f325eb1a47c9d6,
  0x306f1e92d8c4ba57, 0x1a68fb04c3597d2e,
  // 5: the test set of the same place
  0x42f59108e3bcd7a6, 0xc9fe813a274d60b5, 0xd8ec739a15246f0b, 0xe9b25f710dc6a438, 0x3e59680dab7c21f4,
  0x8f6b19c5d37a0e24, 0x9bc0367548ef1a2d, 0xc652b09d3e7af418,
  // 6 and 7: for the hash R 34.11-94, RFC 4357, 11.2
  0xa4568137dce092bf, 0x5f402db91763cea8, 0x7fce94103b526a8d, 0x4a7c0f28e165db93, 0x764b9c2a180efd35,
  0x7624d9f0a15b8ec3, 0xde41705a3c8f629b, 0x13a95b4f867ed02c, 0x4a92d80e6b1c7f53, 0xeb4c6dfa23810759,
  0x581da342efc7609b, 0x7da1089fe46cb253, 0x6c715fd84a9e03b2, 0x4ba0721d36859cfe, 0xdb413f590ae7682c,
  0x1fd057a4923e6b8c,
]);

/** Magma is defined with one substitution. */
const MAGMA = 0;

/** For each byte of a word: its two substitutions and the turn by 11 bits in one table of 256 words. */
const TABLE: usize = memory.data(4 * 256 * 4, 64);
let selected: u32 = u32.MAX_VALUE;

// @ts-ignore: decorator
@inline
function substitute(set: u32, row: u32, value: u32): u32 {
  return u32(load<u64>(SUBSTITUTIONS + ((set * 8 + row) << 3)) >> (60 - 4 * value)) & 15;
}

function select(set: u32): void {
  if (set == selected) return;
  selected = set;
  for (let byte = 0; byte < 4; byte++) {
    for (let value = 0; value < 256; value++) {
      const both = substitute(set, 2 * byte, value & 15) | (substitute(set, 2 * byte + 1, value >> 4) << 4);
      store<u32>(TABLE + ((byte * 256 + value) << 2), rotl<u32>(both << (8 * byte), 11));
    }
  }
}

// @ts-ignore: decorator
@inline
function round(half: u32, key: u32): u32 {
  const sum = half + key;
  return (
    load<u32>((sum << 2) & 0x3fc, TABLE) ^
    load<u32>((sum >> 6) & 0x3fc, TABLE + 1024) ^
    load<u32>((sum >> 14) & 0x3fc, TABLE + 2048) ^
    load<u32>((sum >> 22) & 0x3fc, TABLE + 3072)
  );
}

function encrypt(block: u64): u64 {
  let a = u32(block);
  let b = u32(block >> 32);
  const k0 = load<u32>(KEY);
  const k1 = load<u32>(KEY + 4);
  const k2 = load<u32>(KEY + 8);
  const k3 = load<u32>(KEY + 12);
  const k4 = load<u32>(KEY + 16);
  const k5 = load<u32>(KEY + 20);
  const k6 = load<u32>(KEY + 24);
  const k7 = load<u32>(KEY + 28);
  for (let i = 0; i < 3; i++) {
    b ^= round(a, k0);
    a ^= round(b, k1);
    b ^= round(a, k2);
    a ^= round(b, k3);
    b ^= round(a, k4);
    a ^= round(b, k5);
    b ^= round(a, k6);
    a ^= round(b, k7);
  }
  b ^= round(a, k7);
  a ^= round(b, k6);
  b ^= round(a, k5);
  a ^= round(b, k4);
  b ^= round(a, k3);
  a ^= round(b, k2);
  b ^= round(a, k1);
  a ^= round(b, k0);
  return u64(b) | (u64(a) << 32);
}

function decrypt(block: u64): u64 {
  let a = u32(block);
  let b = u32(block >> 32);
  for (let i = 0; i < 8; i += 2) {
    b ^= round(a, load<u32>(KEY + (i << 2)));
    a ^= round(b, load<u32>(KEY + (i << 2), 4));
  }
  for (let i = 22; i >= 0; i -= 2) {
    b ^= round(a, load<u32>(KEY + ((i & 7) << 2), 4));
    a ^= round(b, load<u32>(KEY + ((i & 7) << 2)));
  }
  return u64(b) | (u64(a) << 32);
}

/** Whole blocks in DATA, each for itself. */
export function ecb(length: u32, substitution: u32, decrypting: bool): void {
  select(substitution);
  for (let at = DATA; at < DATA + length; at += 8) {
    store<u64>(at, decrypting ? decrypt(load<u64>(at)) : encrypt(load<u64>(at)));
  }
}

// RFC 4357, 2.3.2: the constant that gives the next key, and the length of a section.
const MESH: usize = memory.data<u64>([
  0x2304c96422720069, 0xc42ae94696db3a8d, 0x1207ed0094acfe18, 0x2ba94cefc2dc86c0,
]);
const MESH_SECTION = 1024;

function meshKey(): void {
  const k0 = decrypt(load<u64>(MESH));
  const k1 = decrypt(load<u64>(MESH, 8));
  const k2 = decrypt(load<u64>(MESH, 16));
  const k3 = decrypt(load<u64>(MESH, 24));
  store<u64>(KEY, k0);
  store<u64>(KEY, k1, 8);
  store<u64>(KEY, k2, 16);
  store<u64>(KEY, k3, 24);
  store<u64>(CHAIN, encrypt(load<u64>(CHAIN)));
}

/** Feedback mode over the first bytes of DATA; `meshing` changes the key after each section. */
export function cfb(length: u32, substitution: u32, decrypting: bool, meshing: bool): void {
  select(substitution);
  let at = DATA;
  const end = DATA + length;
  let used = load<u32>(USED);
  while (at < end) {
    if ((used & 7) == 0) {
      if (used == MESH_SECTION) {
        if (meshing) meshKey();
        used = 0;
      }
      const whole = min(u32(end - at), MESH_SECTION - used) & ~7;
      if (whole > 0) {
        if (decrypting) decryptFeedback(at, whole);
        else encryptFeedback(at, whole);
        at += whole;
        used += whole;
        continue;
      }
      store<u64>(BLOCK, encrypt(load<u64>(CHAIN)));
    }
    const given = load<u8>(at);
    const made = given ^ load<u8>(BLOCK + (used & 7));
    store<u8>(CHAIN + (used & 7), decrypting ? given : made);
    store<u8>(at++, made);
    used++;
  }
  store<u32>(USED, used);
}

function encryptFeedback(at: usize, length: u32): void {
  let chain = load<u64>(CHAIN);
  for (const end = at + length; at < end; at += 8) {
    chain = encrypt(chain) ^ load<u64>(at);
    store<u64>(at, chain);
  }
  store<u64>(CHAIN, chain);
}

function decryptFeedback(at: usize, length: u32): void {
  let chain = load<u64>(CHAIN);
  for (const end = at + length; at < end; at += 8) {
    const given = load<u64>(at);
    store<u64>(at, encrypt(chain) ^ given);
    chain = given;
  }
  store<u64>(CHAIN, chain);
}

/** Authentication code of 16 rounds over whole blocks in DATA; the code is the lower half of CHAIN. */
export function imit(length: u32, substitution: u32): void {
  select(substitution);
  let chain = load<u64>(CHAIN);
  for (let at = DATA; at < DATA + length; at += 8) {
    chain ^= load<u64>(at);
    let a = u32(chain);
    let b = u32(chain >> 32);
    for (let i = 0; i < 16; i += 2) {
      b ^= round(a, load<u32>(KEY + ((i & 7) << 2)));
      a ^= round(b, load<u32>(KEY + ((i & 7) << 2), 4));
    }
    chain = u64(a) | (u64(b) << 32);
  }
  store<u64>(CHAIN, chain);
}

/** Turns the key and the IV of Magma, laid into the state as they are written, into numbers. */
export function start(): void {
  for (let i: usize = 0; i < 32; i += 4) store<u32>(KEY + i, bswap(load<u32>(KEY + i)));
  store<u64>(CHAIN, bswap(load<u64>(CHAIN)));
}

/** R 1323565.1.017-2018, 4.1: the next key is the encrypted constant 80 81 ... 9f. */
function nextMagmaKey(): void {
  const k0 = encrypt(0x8081828384858687);
  const k1 = encrypt(0x88898a8b8c8d8e8f);
  const k2 = encrypt(0x9091929394959697);
  const k3 = encrypt(0x98999a9b9c9d9e9f);
  store<u64>(KEY, rotl(k0, 32));
  store<u64>(KEY, rotl(k1, 32), 8);
  store<u64>(KEY, rotl(k2, 32), 16);
  store<u64>(KEY, rotl(k3, 32), 24);
}

/** Counter mode over the first bytes of DATA. */
export function ctr(length: u32): void {
  select(MAGMA);
  let at = DATA;
  const end = DATA + length;
  let used = load<u32>(USED);
  const keyChanges = load<u32>(SECTION) > 0;
  const section = keyChanges ? load<u32>(SECTION) : 0x10000;
  while (at < end) {
    if ((used & 7) == 0) {
      if (used == section) {
        if (keyChanges) nextMagmaKey();
        used = 0;
      }
      const whole = min(u32(end - at), section - used) & ~7;
      if (whole > 0) {
        countMagma(at, whole);
        at += whole;
        used += whole;
        continue;
      }
      const counter = load<u64>(CHAIN);
      store<u64>(BLOCK, bswap(encrypt(counter)));
      store<u64>(CHAIN, counter + 1);
    }
    store<u8>(at, load<u8>(at) ^ load<u8>(BLOCK + (used & 7)));
    at++;
    used++;
  }
  store<u32>(USED, used);
}

function countMagma(at: usize, length: u32): void {
  let counter = load<u64>(CHAIN);
  for (const end = at + length; at < end; at += 8) {
    store<u64>(at, load<u64>(at) ^ bswap(encrypt(counter)));
    counter++;
  }
  store<u64>(CHAIN, counter);
}

// @ts-ignore: decorator
@inline
function macBlock(at: usize): void {
  store<u64>(CHAIN, encrypt(load<u64>(CHAIN) ^ bswap(load<u64>(at))));
}

/** Takes the first bytes of DATA into the code; the last block waits, since it is treated apart. */
export function mac(length: u32): void {
  select(MAGMA);
  let at = DATA;
  const end = DATA + length;
  const held = load<u32>(USED);
  if (held + length > 8) {
    memory.copy(BLOCK + held, at, 8 - held);
    at += 8 - held;
    macBlock(BLOCK);
    for (; end - at > 8; at += 8) macBlock(at);
    store<u32>(USED, 0);
  }
  memory.copy(BLOCK + load<u32>(USED), at, end - at);
  store<u32>(USED, load<u32>(USED) + u32(end - at));
}

/** Leaves the code in CHAIN. */
export function finishMac(): void {
  select(MAGMA);
  const held = load<u32>(USED);
  let mask = double(encrypt(0));
  if (held < 8) {
    store<u64>(BLOCK, (load<u64>(BLOCK) & ((1 << (u64(held) * 8)) - 1)) | (0x80 << (u64(held) * 8)));
    mask = double(mask);
  }
  store<u64>(CHAIN, load<u64>(CHAIN) ^ mask);
  macBlock(BLOCK);
  store<u64>(CHAIN, bswap(load<u64>(CHAIN)));
}

function double(value: u64): u64 {
  return (value << 1) ^ ((value >> 63) * 0x1b);
}

// The hash R 34.11-94; it uses KEY for the keys of its steps and USED for the length of REST.
const HASH = STATE + 56;
const SUM = STATE + 88;
const REST = STATE + 120;
const BIT_COUNT = STATE + 152;
const NUMBER: usize = memory.data(32, 8);
/** Room for the shift register of 16 words and the 61 that follow them. */
const REGISTER: usize = memory.data(2 * (16 + 61), 8);

/** R 34.11-94, 5.3: shifts the words in REGISTER; the result stands `steps` words further. */
function shift(steps: usize): void {
  for (let at = REGISTER; at < REGISTER + 2 * steps; at += 2) {
    const next =
      load<u16>(at) ^
      load<u16>(at, 2) ^
      load<u16>(at, 4) ^
      load<u16>(at, 6) ^
      load<u16>(at, 24) ^
      load<u16>(at, 30);
    store<u16>(at, next, 32);
  }
}

/** Word j of the step's key: byte j of each of the four words. */
// @ts-ignore: decorator
@inline
function keyWord(a: u64, b: u64, c: u64, d: u64, j: u64): u32 {
  const s = 8 * j;
  return (
    (u32(a >> s) & 255) |
    ((u32(b >> s) & 255) << 8) |
    ((u32(c >> s) & 255) << 16) |
    ((u32(d >> s) & 255) << 24)
  );
}

/** The step function of R 34.11-94, 5: takes the block at m into HASH. */
function hashStep(m: usize): void {
  let u0 = load<u64>(HASH);
  let u1 = load<u64>(HASH + 8);
  let u2 = load<u64>(HASH + 16);
  let u3 = load<u64>(HASH + 24);
  let v0 = load<u64>(m);
  let v1 = load<u64>(m, 8);
  let v2 = load<u64>(m, 16);
  let v3 = load<u64>(m, 24);
  for (let i = 0; i < 4; i++) {
    for (let j = 0; j < 8; j++) {
      store<u32>(KEY + (j << 2), keyWord(u0 ^ v0, u1 ^ v1, u2 ^ v2, u3 ^ v3, j));
    }
    store<u64>(REGISTER + (i << 3), encrypt(load<u64>(HASH + (i << 3))));
    let first = u0;
    u0 = u1;
    u1 = u2;
    u2 = u3;
    u3 = first ^ u0;
    if (i == 1) {
      u0 ^= 0xff00ff00ff00ff00;
      u1 ^= 0x00ff00ff00ff00ff;
      u2 ^= 0xff0000ff00ffff00;
      u3 ^= 0xff00ffff000000ff;
    }
    first = v0;
    const second = v1;
    v0 = v2;
    v1 = v3;
    v2 = first ^ second;
    v3 = second ^ v0;
  }
  shift(12);
  for (let i: usize = 0; i < 32; i += 8) {
    store<u64>(REGISTER + i, load<u64>(REGISTER + i, 24) ^ load<u64>(m + i));
  }
  shift(1);
  for (let i: usize = 0; i < 32; i += 8) {
    store<u64>(REGISTER + i, load<u64>(REGISTER + i, 2) ^ load<u64>(HASH + i));
  }
  shift(61);
  memory.copy(HASH, REGISTER + 122, 32);
}

function hashBlock(m: usize): void {
  hashStep(m);
  let carry: u64 = 0;
  for (let i: usize = 0; i < 32; i += 8) {
    const a = load<u64>(SUM + i);
    const sum = a + load<u64>(m + i);
    const all = sum + carry;
    carry = u64(sum < a) | u64(all < sum);
    store<u64>(SUM + i, all);
  }
}

/** Takes the first bytes of DATA. */
export function hash(length: u32, substitution: u32): void {
  select(substitution);
  let at = DATA;
  const end = DATA + length;
  const held = load<u32>(USED);
  store<u64>(BIT_COUNT, load<u64>(BIT_COUNT) + u64(length) * 8);
  if (held > 0) {
    const taken = min(32 - held, length);
    memory.copy(REST + held, at, taken);
    at += taken;
    store<u32>(USED, held + taken);
    if (held + taken < 32) return;
    hashBlock(REST);
  }
  for (; end - at >= 32; at += 32) hashBlock(at);
  memory.copy(REST, at, end - at);
  store<u32>(USED, u32(end - at));
  memory.fill(REGISTER, 0, 2 * (16 + 61));
}

/** Leaves the digest in HASH. */
export function finishHash(substitution: u32): void {
  select(substitution);
  const held = load<u32>(USED);
  if (held > 0) {
    memory.fill(REST + held, 0, 32 - held);
    hashBlock(REST);
  }
  store<u64>(NUMBER, load<u64>(BIT_COUNT));
  hashStep(NUMBER);
  hashStep(SUM);
  memory.fill(REGISTER, 0, 2 * (16 + 61));
}
