// The hash R 34.11-94, which encrypts with 28147-89 at each step.
import { DATA } from './lib/data';
import { encrypt, KEY, select, STATE } from './lib/rounds28147';

export { DATA, DATA_LENGTH } from './lib/data';
export { STATE, STATE_LENGTH } from './lib/rounds28147';

const HASH = STATE + 32;
const SUM = STATE + 64;
/** An incomplete block, and its length in bytes. */
const REST = STATE + 96;
const REST_LENGTH = STATE + 128;
const BIT_COUNT = STATE + 136;
const NUMBER: usize = memory.data(32, 8);
/** The shift register of 16 two-byte words, and room for up to 61 words that `shift` appends. */
const REGISTER: usize = memory.data(2 * (16 + 61), 8);

/** R 34.11-94, 5.3: runs the shift register. The result starts `steps` words after REGISTER. */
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

/** Word j of the encryption key: byte j of a, b, c and d. */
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

/** The step function of R 34.11-94, 5: updates HASH with the block at address m. */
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

/** Hashes the first `length` bytes of DATA. */
export function update(length: u32, substitution: u32): void {
  select(substitution);
  let at = DATA;
  const end = DATA + length;
  const held = load<u32>(REST_LENGTH);
  store<u64>(BIT_COUNT, load<u64>(BIT_COUNT) + u64(length) * 8);
  if (held > 0) {
    const taken = min(32 - held, length);
    memory.copy(REST + held, at, taken);
    at += taken;
    store<u32>(REST_LENGTH, held + taken);
    if (held + taken < 32) return;
    hashBlock(REST);
  }
  for (; end - at >= 32; at += 32) hashBlock(at);
  memory.copy(REST, at, end - at);
  store<u32>(REST_LENGTH, u32(end - at));
  memory.fill(REGISTER, 0, 2 * (16 + 61));
}

/** Leaves the digest in HASH. */
export function finish(substitution: u32): void {
  select(substitution);
  const held = load<u32>(REST_LENGTH);
  if (held > 0) {
    memory.fill(REST + held, 0, 32 - held);
    hashBlock(REST);
  }
  store<u64>(NUMBER, load<u64>(BIT_COUNT));
  hashStep(NUMBER);
  hashStep(SUM);
  memory.fill(REGISTER, 0, 2 * (16 + 61));
}
