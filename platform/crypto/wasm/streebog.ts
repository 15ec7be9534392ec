// The substitution of R 34.11-2012, 5.2.
const PI: usize = memory.data<u8>([
  252, 238, 221, 17, 207, 110, 49, 22, 251, 196, 250, 218, 35, 197, 4, 77, 233, 119, 240, 219, 147, 46, 153,
  186, 23, 54, 241, 187, 20, 205, 95, 193, 249, 24, 101, 90, 226, 92, 239, 33, 129, 28, 60, 66, 139, 1, 142,
  79, 5, 132, 2, 174, 227, 106, 143, 160, 6, 11, 237, 152, 127, 212, 211, 31, 235, 52, 44, 81, 234, 200, 72,
  171, 242, 42, 104, 162, 253, 58, 206, 204, 181, 112, 14, 86, 8, 12, 118, 18, 191, 114, 19, 71, 156, 183, 93,
  135, 21, 161, 150, 41, 16, 123, 154, 199, 243, 145, 120, 111, 157, 158, 178, 177, 50, 117, 25, 61, 255, 53,
  138, 126, 109, 84, 198, 128, 195, 189, 13, 87, 223, 245, 36, 169, 62, 168, 67, 201, 215, 121, 214, 246, 124,
  34, 185, 3, 224, 15, 236, 222, 122, 148, 176, 188, 220, 232, 40, 80, 78, 51, 10, 74, 167, 151, 96, 115, 30,
  0, 98, 68, 26, 184, 56, 130, 100, 159, 38, 65, 173, 69, 70, 146, 39, 94, 85, 47, 140, 163, 165, 125, 105,
  213, 149, 59, 7, 88, 179, 64, 134, 172, 29, 247, 48, 55, 107, 228, 136, 217, 231, 137, 225, 27, 131, 73, 76,
  63, 248, 254, 141, 83, 170, 144, 202, 216, 133, 97, 32, 113, 103, 164, 45, 43, 9, 91, 203, 155, 37, 208,
  190, 229, 108, 82, 89, 166, 116, 210, 230, 244, 180, 192, 209, 102, 175, 194, 57, 75, 99, 182,
]);

// Every eighth row of the matrix of R 34.11-2012, 5.4; the seven between follow by halving each byte.
const ROWS: usize = memory.data<u64>([
  0x8e20faa72ba0b470, 0xa011d380818e8f40, 0x90dab52a387ae76f, 0x9d4df05d5f661451, 0x86275df09ce8aaa8,
  0x456c34887a3805b9, 0xe4fa2054a80b329c, 0x70a6a56e2440598e,
]);

// The iteration constants of R 34.11-2012, 5.5, highest word first.
const C: usize = memory.data<u64>([
  0xb1085bda1ecadae9, 0xebcb2f81c0657c1f, 0x2f6a76432e45d016, 0x714eb88d7585c4fc, 0x4b7ce09192676901,
  0xa2422a08a460d315, 0x05767436cc744d23, 0xdd806559f2a64507, 0x6fa3b58aa99d2f1a, 0x4fe39d460f70b5d7,
  0xf3feea720a232b98, 0x61d55e0f16b50131, 0x9ab5176b12d69958, 0x5cb561c2db0aa7ca, 0x55dda21bd7cbcd56,
  0xe679047021b19bb7, 0xf574dcac2bce2fc7, 0x0a39fc286a3d8435, 0x06f15e5f529c1f8b, 0xf2ea7514b1297b7b,
  0xd3e20fe490359eb1, 0xc1c93a376062db09, 0xc2b6f443867adb31, 0x991e96f50aba0ab2, 0xef1fdfb3e81566d2,
  0xf948e1a05d71e4dd, 0x488e857e335c3c7d, 0x9d721cad685e353f, 0xa9d72c82ed03d675, 0xd8b71333935203be,
  0x3453eaa193e837f1, 0x220cbebc84e3d12e, 0x4bea6bacad474799, 0x9a3f410c6ca92363, 0x7f151c1f1686104a,
  0x359e35d7800fffbd, 0xbfcd1747253af5a3, 0xdfff00b723271a16, 0x7a56a27ea9ea63f5, 0x601758fd7c6cfe57,
  0xae4faeae1d3ad3d9, 0x6fa4c33b7a3039c0, 0x2d66c4f95142a46c, 0x187f9ab49af08ec6, 0xcffaa6b71c9ab7b4,
  0x0af21f66c2bec6b6, 0xbf71c57236904f35, 0xfa68407a46647d6e, 0xf4c70e16eeaac5ec, 0x51ac86febf240954,
  0x399ec6c7e6bf87c9, 0xd3473e33197a93c9, 0x0992abc52d822c37, 0x06476983284a0504, 0x3517454ca23c4af3,
  0x8886564d3a14d493, 0x9b1f5b424d93c9a7, 0x03e7aa020c6e4141, 0x4eb7f8719c36de1e, 0x89b4443b4ddbc49a,
  0xf4892bcb929b0690, 0x69d18d2bd1a5c42f, 0x36acc2355951a8d9, 0xa47f0dd4bf02e71e, 0x378f5a541631229b,
  0x944c9ad8ec165fde, 0x3a7d3a1b25894224, 0x3cd955b7e00d0984, 0x800a440bdbb2ceb1, 0x7b2b8a9aa6079c54,
  0x0e38dc92cb1f2a60, 0x7261445183235adb, 0xabbedea680056f52, 0x382ae548b2e4f3f3, 0x8941e71cff8a78db,
  0x1fffe18a1b336103, 0x9fe76702af69334b, 0x7a1e6c303b7652f4, 0x3698fad1153bb6c3, 0x74b4c7fb98459ced,
  0x7bcd9ed0efc889fb, 0x3002c6cd635afe94, 0xd8fa6bbbebab0761, 0x2001802114846679, 0x8a1d71efea48b9ca,
  0xefbacd1d7d476e98, 0xdea2594ac06fd85d, 0x6bcaa4cd81f32d1b, 0x378ee767f11631ba, 0xd21380b00449b17a,
  0xcda43c32bcdf1d77, 0xf82012d430219f9b, 0x5d80ef9d1891cc86, 0xe71da4aa88e12852, 0xfaf417d5d9b21b99,
  0x48bc924af11bd720,
]);

/** What is carried from call to call; callers copy it in and out, so that many hashes can be at work. */
const STATE_BYTES = 272;
export const STATE: usize = memory.data(STATE_BYTES, 16);
export const STATE_LENGTH: u32 = STATE_BYTES;
export const DATA: usize = memory.data(65536, 16);
export const DATA_LENGTH: u32 = 65536;

const HASH = STATE;
const BIT_COUNT = STATE + 64;
const SUM = STATE + 128;
/** The start of a block that is not full yet, and its length. */
const REST = STATE + 192;
const REST_LENGTH = STATE + 256;

const ZERO: usize = memory.data(64);

/** For byte i of a word: substitution and matrix in one table of 256 words. */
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

/** Byte j of a word as an offset into a table of words. */
// @ts-ignore: decorator
@inline
function offset(word: u64, j: u64): u32 {
  return (j == 0 ? u32(word) << 3 : u32(word >> (8 * j - 3))) & 0x7f8;
}

// @ts-ignore: decorator
@inline
function row(j: u64, a: u64, b: u64, c: u64, d: u64, e: u64, f: u64, g: u64, h: u64): u64 {
  return (
    load<u64>(offset(a, j), TABLE) ^
    load<u64>(offset(b, j), TABLE + 2048) ^
    load<u64>(offset(c, j), TABLE + 4096) ^
    load<u64>(offset(d, j), TABLE + 6144) ^
    load<u64>(offset(e, j), TABLE + 8192) ^
    load<u64>(offset(f, j), TABLE + 10240) ^
    load<u64>(offset(g, j), TABLE + 12288) ^
    load<u64>(offset(h, j), TABLE + 14336)
  );
}

/** The compression function g of R 34.11-2012, 8: takes the block at m into HASH, with the number at n. */
function compress(m: usize, n: usize): void {
  const h = HASH;
  let k0 = load<u64>(h) ^ load<u64>(n);
  let k1 = load<u64>(h, 8) ^ load<u64>(n, 8);
  let k2 = load<u64>(h, 16) ^ load<u64>(n, 16);
  let k3 = load<u64>(h, 24) ^ load<u64>(n, 24);
  let k4 = load<u64>(h, 32) ^ load<u64>(n, 32);
  let k5 = load<u64>(h, 40) ^ load<u64>(n, 40);
  let k6 = load<u64>(h, 48) ^ load<u64>(n, 48);
  let k7 = load<u64>(h, 56) ^ load<u64>(n, 56);
  let s0 = load<u64>(m);
  let s1 = load<u64>(m, 8);
  let s2 = load<u64>(m, 16);
  let s3 = load<u64>(m, 24);
  let s4 = load<u64>(m, 32);
  let s5 = load<u64>(m, 40);
  let s6 = load<u64>(m, 48);
  let s7 = load<u64>(m, 56);
  let t0: u64, t1: u64, t2: u64, t3: u64, t4: u64, t5: u64, t6: u64, t7: u64;
  t0 = row(0, k0, k1, k2, k3, k4, k5, k6, k7);
  t1 = row(1, k0, k1, k2, k3, k4, k5, k6, k7);
  t2 = row(2, k0, k1, k2, k3, k4, k5, k6, k7);
  t3 = row(3, k0, k1, k2, k3, k4, k5, k6, k7);
  t4 = row(4, k0, k1, k2, k3, k4, k5, k6, k7);
  t5 = row(5, k0, k1, k2, k3, k4, k5, k6, k7);
  t6 = row(6, k0, k1, k2, k3, k4, k5, k6, k7);
  t7 = row(7, k0, k1, k2, k3, k4, k5, k6, k7);
  k0 = t0;
  k1 = t1;
  k2 = t2;
  k3 = t3;
  k4 = t4;
  k5 = t5;
  k6 = t6;
  k7 = t7;
  for (let c = C; c < C + 12 * 64; c += 64) {
    s0 ^= k0;
    s1 ^= k1;
    s2 ^= k2;
    s3 ^= k3;
    s4 ^= k4;
    s5 ^= k5;
    s6 ^= k6;
    s7 ^= k7;
    t0 = row(0, s0, s1, s2, s3, s4, s5, s6, s7);
    t1 = row(1, s0, s1, s2, s3, s4, s5, s6, s7);
    t2 = row(2, s0, s1, s2, s3, s4, s5, s6, s7);
    t3 = row(3, s0, s1, s2, s3, s4, s5, s6, s7);
    t4 = row(4, s0, s1, s2, s3, s4, s5, s6, s7);
    t5 = row(5, s0, s1, s2, s3, s4, s5, s6, s7);
    t6 = row(6, s0, s1, s2, s3, s4, s5, s6, s7);
    t7 = row(7, s0, s1, s2, s3, s4, s5, s6, s7);
    s0 = t0;
    s1 = t1;
    s2 = t2;
    s3 = t3;
    s4 = t4;
    s5 = t5;
    s6 = t6;
    s7 = t7;
    k0 ^= load<u64>(c, 56);
    k1 ^= load<u64>(c, 48);
    k2 ^= load<u64>(c, 40);
    k3 ^= load<u64>(c, 32);
    k4 ^= load<u64>(c, 24);
    k5 ^= load<u64>(c, 16);
    k6 ^= load<u64>(c, 8);
    k7 ^= load<u64>(c);
    t0 = row(0, k0, k1, k2, k3, k4, k5, k6, k7);
    t1 = row(1, k0, k1, k2, k3, k4, k5, k6, k7);
    t2 = row(2, k0, k1, k2, k3, k4, k5, k6, k7);
    t3 = row(3, k0, k1, k2, k3, k4, k5, k6, k7);
    t4 = row(4, k0, k1, k2, k3, k4, k5, k6, k7);
    t5 = row(5, k0, k1, k2, k3, k4, k5, k6, k7);
    t6 = row(6, k0, k1, k2, k3, k4, k5, k6, k7);
    t7 = row(7, k0, k1, k2, k3, k4, k5, k6, k7);
    k0 = t0;
    k1 = t1;
    k2 = t2;
    k3 = t3;
    k4 = t4;
    k5 = t5;
    k6 = t6;
    k7 = t7;
  }
  store<u64>(h, load<u64>(h) ^ load<u64>(m) ^ s0 ^ k0);
  store<u64>(h, load<u64>(h, 8) ^ load<u64>(m, 8) ^ s1 ^ k1, 8);
  store<u64>(h, load<u64>(h, 16) ^ load<u64>(m, 16) ^ s2 ^ k2, 16);
  store<u64>(h, load<u64>(h, 24) ^ load<u64>(m, 24) ^ s3 ^ k3, 24);
  store<u64>(h, load<u64>(h, 32) ^ load<u64>(m, 32) ^ s4 ^ k4, 32);
  store<u64>(h, load<u64>(h, 40) ^ load<u64>(m, 40) ^ s5 ^ k5, 40);
  store<u64>(h, load<u64>(h, 48) ^ load<u64>(m, 48) ^ s6 ^ k6, 48);
  store<u64>(h, load<u64>(h, 56) ^ load<u64>(m, 56) ^ s7 ^ k7, 56);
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

function takeBlock(block: usize, bits: u64): void {
  compress(block, BIT_COUNT);
  // 2^64 bits are never reached.
  store<u64>(BIT_COUNT, load<u64>(BIT_COUNT) + bits);
  addToSum(block);
}

export function start(digestLength: u32): void {
  memory.fill(STATE, 0, STATE_BYTES);
  if (digestLength == 32) memory.fill(HASH, 1, 64);
}

/** Takes the first bytes of DATA. */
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
    takeBlock(REST, 512);
  }
  for (; at + 64 <= end; at += 64) takeBlock(at, 512);
  memory.copy(REST, at, end - at);
  store<u32>(REST_LENGTH, u32(end - at));
}

/** Leaves the digest in HASH: all of it, or its upper half when 32 bytes are wanted. */
export function finish(): void {
  const held = load<u32>(REST_LENGTH);
  memory.fill(REST + held, 0, 64 - held);
  store<u8>(REST + held, 1);
  takeBlock(REST, held * 8);
  compress(BIT_COUNT, ZERO);
  compress(SUM, ZERO);
}

/**
 * The repeated part of PBKDF2. DATA holds, 64 bytes each: the first block, which is also the first code, and then
 * (128 bytes further) the two states of HMAC after its padded keys, STATE_LENGTH bytes each. The block is made in
 * place.
 */
export function stretch(rounds: u32, length: u32): void {
  const code = DATA + 64;
  memory.copy(code, DATA, length);
  for (; rounds > 0; rounds--) {
    for (let state = DATA + 128; state <= DATA + 128 + STATE_BYTES; state += STATE_BYTES) {
      memory.copy(STATE, state, STATE_BYTES);
      if (length == 64) {
        takeBlock(code, 512);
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
