// The block cipher 28147-89 (ECB, CFB, MAC), and Magma (counter mode, MAC), which has the same rounds with a fixed substitution.
import { DATA } from './lib/data';
import { decrypt, encrypt, KEY, select, sixteenRounds, STATE } from './lib/rounds28147';
import { BLOCKS, encryptSixteen, forgetSixteen, readySixteen } from './lib/sixteenBlocks';

export { DATA, DATA_LENGTH } from './lib/data';
export { STATE, STATE_LENGTH } from './lib/rounds28147';

/** The last encrypted block (`cfb`), the counter (`ctr`), or the MAC so far (`imit`, `mac`). */
const CHAIN = STATE + 32;
/** The current block of key stream (`cfb`, `ctr`), or an incomplete block of data (`mac`). */
const BLOCK = STATE + 40;
/** Bytes encrypted with the current key (`cfb`, `ctr`), or bytes in BLOCK (`mac`). */
const USED = STATE + 48;
/** Bytes after which `ctr` changes the key; 0 for never. */
const SECTION = STATE + 52;

/** The number of the substitution that Magma uses. */
const MAGMA = 0;

/** Encrypts or decrypts the first `length` bytes of DATA in ECB mode. `length` must be a multiple of 8. */
export function ecb(length: u32, substitution: u32, decrypting: bool): void {
  select(substitution);
  for (let at = DATA; at < DATA + length; at += 8) {
    store<u64>(at, decrypting ? decrypt(load<u64>(at)) : encrypt(load<u64>(at)));
  }
}

// RFC 4357, 2.3.2: the next key is this constant, decrypted. The key changes every 1024 bytes.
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

/** Encrypts or decrypts the first `length` bytes of DATA in CFB mode. With `meshing`, the key changes every 1024 bytes. */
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
        if (decrypting) decryptFeedback(at, whole, substitution);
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
  forgetSixteen();
}

function encryptFeedback(at: usize, length: u32): void {
  let chain = load<u64>(CHAIN);
  for (const end = at + length; at < end; at += 8) {
    chain = encrypt(chain) ^ load<u64>(at);
    store<u64>(at, chain);
  }
  store<u64>(CHAIN, chain);
}

function decryptFeedback(at: usize, length: u32, substitution: u32): void {
  let chain = load<u64>(CHAIN);
  const end = at + length;
  if (length >= 128) {
    readySixteen(substitution);
    for (; end - at >= 128; at += 128) {
      store<u64>(BLOCKS, chain);
      for (let i: usize = 0; i < 120; i += 8) store<u64>(BLOCKS + i, load<u64>(at + i), 8);
      chain = load<u64>(at, 120);
      encryptSixteen();
      for (let i: usize = 0; i < 128; i += 16) {
        v128.store(at + i, v128.xor(v128.load(at + i), v128.load(BLOCKS + i)));
      }
    }
  }
  for (; at < end; at += 8) {
    const given = load<u64>(at);
    store<u64>(at, encrypt(chain) ^ given);
    chain = given;
  }
  store<u64>(CHAIN, chain);
}

/** Adds whole blocks in DATA to the MAC, which is the lower half of CHAIN. */
export function imit(length: u32, substitution: u32): void {
  select(substitution);
  let chain = load<u64>(CHAIN);
  for (let at = DATA; at < DATA + length; at += 8) chain = sixteenRounds(chain ^ load<u64>(at));
  store<u64>(CHAIN, chain);
}

/** Converts the key and the IV of Magma, which callers store as big-endian bytes, to numbers. */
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

/** Encrypts or decrypts the first `length` bytes of DATA with Magma in counter mode. */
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
        ctrMagmaBlocks(at, whole);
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
  forgetSixteen();
}

function ctrMagmaBlocks(at: usize, length: u32): void {
  let counter = load<u64>(CHAIN);
  const end = at + length;
  if (length >= 128) {
    readySixteen(MAGMA);
    for (; end - at >= 128; at += 128) {
      for (let i: usize = 0; i < 128; i += 8) store<u64>(BLOCKS + i, counter++);
      encryptSixteen();
      for (let i: usize = 0; i < 128; i += 8) {
        store<u64>(at + i, load<u64>(at + i) ^ bswap(load<u64>(BLOCKS + i)));
      }
    }
  }
  for (; at < end; at += 8) store<u64>(at, load<u64>(at) ^ bswap(encrypt(counter++)));
  store<u64>(CHAIN, counter);
}

// @ts-ignore: decorator
@inline
function macBlock(at: usize): void {
  store<u64>(CHAIN, encrypt(load<u64>(CHAIN) ^ bswap(load<u64>(at))));
}

/** Adds the first `length` bytes of DATA to the MAC. The last block is held back, because `finishMac` treats it differently. */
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

/** Leaves the MAC in CHAIN. */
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
