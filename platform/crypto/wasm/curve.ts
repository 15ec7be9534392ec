// Computes points and signatures on one elliptic curve y² = x³ + ax + b. Each curve has its own instance of this module.
// Callers pass numbers as little-endian bytes, padded with zeros to 80 bytes.
import { multiply18, multiply9, setFold, square18, square9 } from './lib/products';

/** Parameters of the curve. R_SQUARE_P and R_SQUARE_Q are R² modulo p and q, where R = 2^(29 * limbs). */
export const P: usize = memory.data(80, 16);
export const Q: usize = memory.data(80, 16);
export const A: usize = memory.data(80, 16);
export const B: usize = memory.data(80, 16);
export const BASE_X: usize = memory.data(80, 16);
export const BASE_Y: usize = memory.data(80, 16);
export const R_SQUARE_P: usize = memory.data(80, 16);
export const R_SQUARE_Q: usize = memory.data(80, 16);

/** Arguments and results. `wipe` clears the memory from here to END. */
export const KEY: usize = memory.data(80, 16);
export const NONCE: usize = memory.data(80, 16);
export const DIGEST: usize = memory.data(80, 16);
export const SIGNATURE_R: usize = memory.data(80, 16);
export const SIGNATURE_S: usize = memory.data(80, 16);
export const X: usize = memory.data(80, 16);
export const Y: usize = memory.data(80, 16);

const MASK: i64 = (1 << 29) - 1;
const HALF: i64 = 1 << 28;

/** Bytes reserved for each number: 20 limbs. The curves in use need at most 18. */
const ROOM = 160;

const T0: usize = memory.data(ROOM, 16);
const T1: usize = memory.data(ROOM, 16);
const T2: usize = memory.data(ROOM, 16);
const T3: usize = memory.data(ROOM, 16);
const T4: usize = memory.data(ROOM, 16);
const T5: usize = memory.data(ROOM, 16);
const T6: usize = memory.data(ROOM, 16);
const COLUMNS: usize = memory.data(2 * ROOM, 16);
const REDUCED: usize = memory.data(ROOM, 16);
const LESS: usize = memory.data(ROOM, 16);
const F: usize = memory.data(ROOM, 16);
const G: usize = memory.data(ROOM, 16);
const D: usize = memory.data(ROOM, 16);
const E: usize = memory.data(ROOM, 16);
const SCALAR: usize = memory.data(ROOM, 16);
const FACTOR: usize = memory.data(ROOM, 16);
/** The signed digits of a scalar, one for each bit (see `recode`). */
const DIGITS: usize = memory.data(640, 16);
/** SUM is the point that is being computed, OTHER a point from the caller, and MULTIPLES are multiples of a point. */
const SUM: usize = memory.data(3 * ROOM, 16);
const OTHER: usize = memory.data(3 * ROOM, 16);
const MULTIPLES: usize = memory.data(16 * 3 * ROOM, 16);
const PRODUCTS: usize = memory.data(16 * ROOM, 16);
const END: usize = memory.data(16, 16);

const ZERO: usize = memory.data(ROOM, 16);
const ONE: usize = memory.data(ROOM, 16);
const FIELD_A: usize = memory.data(ROOM, 16);
const FIELD_B: usize = memory.data(ROOM, 16);
const BASE: usize = memory.data(3 * ROOM, 16);

/**
 * Precomputed multiples of the base point (comb method). A scalar is read as eight rows of bits, each split into two halves.
 * The eight bits in one column of a half select one of 256 points, so that a multiplication needs only `size / 2` doublings.
 */
const TABLE: usize = memory.data(512 * 3 * ROOM, 16);
const TABLE_PRODUCTS: usize = memory.data(256 * ROOM, 16);
let hasTable: bool = false;

/**
 * The moduli p and q. Each record holds the limbs and, at the offsets below, R² modulo the modulus, the inverse of its
 * lowest limb, and its length in bits.
 */
const FIELD: usize = memory.data(ROOM * 2 + 16, 16);
const ORDER: usize = memory.data(ROOM * 2 + 16, 16);
const R_SQUARE: usize = ROOM;
const INVERSE: usize = ROOM * 2;
const BITS: usize = ROOM * 2 + 8;

/** Length of private keys, digests and coordinates in bytes. */
let size: i32 = 0;
let limbs: i32 = 0;
/** Bytes of a number in memory: 8 for each limb. An odd count is filled up with a zero limb, as `add` takes two at a time. */
let width: usize = 0;
/** Whether p is close to a power of two, which allows the faster multiplication of lib/products.ts. */
let isFolded: bool = false;
/** Whether a = -3, which saves two squarings in each doubling. */
let isMinusThree: bool = false;
/** The number of points on the curve divided by the order of the base point: 1 or 4. */
let cofactor: i32 = 1;

// ---- Numbers. `add` and `subtract` may leave limbs of more than 29 bits; `multiply` and `square` shorten them again.

function fromBytes(to: usize, from: usize): void {
  for (let i = 0; i < limbs; i++) {
    const bit = 29 * i;
    store<i64>(to + (usize(i) << 3), (load<i64>(from + (bit >> 3)) >> (bit & 7)) & MASK);
  }
}

/** `from` must be a result of `reduce`, or else its limbs would overlap. */
function toBytes(to: usize, from: usize): void {
  memory.fill(to, 0, 80);
  for (let i = 0; i < limbs; i++) {
    const bit = 29 * i;
    const place = to + (bit >> 3);
    store<i64>(place, load<i64>(place) | (load<i64>(from + (usize(i) << 3)) << (bit & 7)));
  }
}

function copy(to: usize, from: usize): void {
  memory.copy(to, from, width);
}

function add(to: usize, a: usize, b: usize): void {
  for (let i: usize = 0; i < width; i += 16) v128.store(to + i, i64x2.add(v128.load(a + i), v128.load(b + i)));
}

function subtract(to: usize, a: usize, b: usize): void {
  for (let i: usize = 0; i < width; i += 16) v128.store(to + i, i64x2.sub(v128.load(a + i), v128.load(b + i)));
}

/** Reduces `a` to a number from 0 to `modulus` - 1. */
function reduce(to: usize, a: usize, modulus: usize): void {
  const bits = load<i32>(modulus, BITS);
  const last = limbs - 1;
  const top = bits / 29;
  const shift = bits % 29;
  copy(to, a);
  for (;;) {
    let carry: i64 = 0;
    for (let i = 0; i < last; i++) {
      const place = to + (usize(i) << 3);
      carry += load<i64>(place);
      store<i64>(place, carry & MASK);
      carry >>= 29;
    }
    const lastPlace = to + (usize(last) << 3);
    store<i64>(lastPlace, load<i64>(lastPlace) + carry);
    let excess = load<i64>(to + (usize(top) << 3)) >> shift;
    if (top < last) excess += load<i64>(to + (usize(top) << 3), 8) << (29 - shift);
    if (excess == 0) break;
    for (let i: usize = 0; i < width; i += 8) {
      store<i64>(to + i, load<i64>(to + i) - excess * load<i64>(modulus + i));
    }
  }
  if (!isLess(to, modulus)) copy(to, LESS);
}

/** Whether a < b. All limbs must be from 0 to 2^29 - 1. Also writes a - b to LESS, where `reduce` reads it. */
function isLess(a: usize, b: usize): bool {
  let carry: i64 = 0;
  for (let i: usize = 0; i < width; i += 8) {
    carry += load<i64>(a + i) - load<i64>(b + i);
    store<i64>(LESS + i, carry & MASK);
    carry >>= 29;
  }
  return carry < 0;
}

function isAllZero(a: usize): bool {
  let any: i64 = 0;
  for (let i: usize = 0; i < width; i += 8) any |= load<i64>(a + i);
  return any == 0;
}

/**
 * Whether `a` is a multiple of p. The lowest limb tells which multiple it would have to be. Numbers here are at most about
 * 2^15 times p, so a larger multiple is ruled out without the slow `reduce`.
 */
function isZero(a: usize): bool {
  const multiple = (load<i64>(a) * load<i64>(FIELD, INVERSE) + (1 << 15)) & MASK;
  if (multiple > 1 << 16) return false;
  reduce(REDUCED, a, FIELD);
  return isAllZero(REDUCED);
}

/** to = a * b / R + c, for any modulus (Montgomery reduction). */
function montgomery(to: usize, a: usize, b: usize, c: usize, modulus: usize): void {
  const length = usize(limbs) << 3;
  const inverse = load<i64>(modulus, INVERSE);
  memory.fill(COLUMNS, 0, length << 1);
  for (let i: usize = 0; i < length; i += 8) {
    const digit = load<i64>(a + i);
    const row = COLUMNS + i;
    for (let j: usize = 0; j < length; j += 8) {
      store<i64>(row + j, load<i64>(row + j) + digit * load<i64>(b + j));
    }
    // Subtracting this multiple of the modulus clears the lowest limb of the row; the rest is carried on
    const multiple = ((load<i64>(row) * inverse + HALF) & MASK) - HALF;
    for (let j: usize = 0; j < length; j += 8) {
      store<i64>(row + j, load<i64>(row + j) - multiple * load<i64>(modulus + j));
    }
    store<i64>(row, load<i64>(row, 8) + (load<i64>(row) >> 29), 8);
  }
  let carry = HALF;
  const last = length - 8;
  for (let i: usize = 0; i < last; i += 8) {
    carry += load<i64>(COLUMNS + length + i) + load<i64>(c + i);
    store<i64>(to + i, (carry & MASK) - HALF);
    carry = (carry >> 29) + HALF;
  }
  store<i64>(to + last, carry - HALF + load<i64>(COLUMNS + length + last) + load<i64>(c + last));
}

/** to = a * b + c in the field. */
function multiply(to: usize, a: usize, b: usize, c: usize): void {
  if (!isFolded) montgomery(to, a, b, c, FIELD);
  else if (limbs == 9) multiply9(to, a, b, c);
  else multiply18(to, a, b, c);
}

function square(to: usize, a: usize, c: usize): void {
  if (!isFolded) montgomery(to, a, a, c, FIELD);
  else if (limbs == 9) square9(to, a, c);
  else square18(to, a, c);
}

/** to = 3a, with limbs that are short enough for `square`. */
function triple(to: usize, a: usize): void {
  let carry: i64 = 0;
  const last = usize(limbs - 1) << 3;
  for (let i: usize = 0; i < last; i += 8) {
    const limb = load<i64>(a + i) * 3 + HALF;
    store<i64>(to + i, (limb & MASK) - HALF + carry);
    carry = limb >> 29;
  }
  store<i64>(to + last, load<i64>(a + last) * 3 + carry);
}

/** Converts a number to the form that `multiply` needs: multiplied by R (Montgomery form), unless `isFolded`. */
function enterField(to: usize, a: usize): void {
  if (isFolded) copy(to, a);
  else montgomery(to, a, FIELD + R_SQUARE, ZERO, FIELD);
}

function leaveField(to: usize, a: usize): void {
  if (isFolded) {
    reduce(to, a, FIELD);
    return;
  }
  memory.fill(REDUCED, 0, ROOM);
  store<i64>(REDUCED, 1);
  montgomery(to, a, REDUCED, ZERO, FIELD);
  reduce(to, to, FIELD);
}

/** to = a * b modulo q. */
function multiplyScalars(to: usize, a: usize, b: usize): void {
  montgomery(REDUCED, a, ORDER + R_SQUARE, ZERO, ORDER);
  montgomery(to, REDUCED, b, ZERO, ORDER);
  reduce(to, to, ORDER);
}

/**
 * Inverts a reduced number other than 0. Algorithm: D. Bernstein and B. Yang, "Fast constant-time gcd computation and
 * modular inversion" (2019). 29 division steps at a time are computed on the lowest limbs, then applied to all limbs.
 */
function invert(to: usize, a: usize, modulus: usize): void {
  const length = usize(limbs) << 3;
  const inverse = load<i64>(modulus, INVERSE);
  memory.copy(F, modulus, ROOM);
  memory.fill(G, 0, ROOM);
  copy(G, a);
  memory.fill(D, 0, ROOM);
  memory.fill(E, 0, ROOM);
  store<i64>(E, 1);
  let delta = 1;
  while (!isAllZero(G)) {
    let f = load<i64>(F);
    let g = load<i64>(G);
    let ff: i64 = 1;
    let fg: i64 = 0;
    let gf: i64 = 0;
    let gg: i64 = 1;
    for (let step = 0; step < 29; step++) {
      if (g & 1) {
        if (delta > 0) {
          delta = -delta;
          let old = f;
          f = g;
          g = -old;
          old = ff;
          ff = gf;
          gf = -old;
          old = fg;
          fg = gg;
          gg = -old;
        }
        g += f;
        gf += ff;
        gg += fg;
      }
      delta++;
      g >>= 1;
      ff <<= 1;
      fg <<= 1;
    }
    let d = ff * load<i64>(D) + fg * load<i64>(E);
    let e = gf * load<i64>(D) + gg * load<i64>(E);
    const dMultiple = (d * inverse) & MASK;
    const eMultiple = (e * inverse) & MASK;
    d = (d - dMultiple * load<i64>(modulus)) >> 29;
    e = (e - eMultiple * load<i64>(modulus)) >> 29;
    f = (ff * load<i64>(F) + fg * load<i64>(G)) >> 29;
    g = (gf * load<i64>(F) + gg * load<i64>(G)) >> 29;
    for (let i: usize = 8; i < length; i += 8) {
      const oldF = load<i64>(F + i);
      const oldG = load<i64>(G + i);
      const oldD = load<i64>(D + i);
      const oldE = load<i64>(E + i);
      const limb = load<i64>(modulus + i);
      f += ff * oldF + fg * oldG;
      g += gf * oldF + gg * oldG;
      d += ff * oldD + fg * oldE - dMultiple * limb;
      e += gf * oldD + gg * oldE - eMultiple * limb;
      store<i64>(F + i - 8, f & MASK);
      store<i64>(G + i - 8, g & MASK);
      store<i64>(D + i - 8, d & MASK);
      store<i64>(E + i - 8, e & MASK);
      f >>= 29;
      g >>= 29;
      d >>= 29;
      e >>= 29;
    }
    store<i64>(F + length - 8, f);
    store<i64>(G + length - 8, g);
    store<i64>(D + length - 8, d);
    store<i64>(E + length - 8, e);
  }
  // F, the greatest common divisor, is now 1 or -1. With -1, D is the inverse with the wrong sign.
  if (load<i64>(F + length - 8) < 0) subtract(D, ZERO, D);
  reduce(to, D, modulus);
}

/** Inverts a field element. In Montgomery form, the inverse of aR must be multiplied by R twice to get R / a. */
function invertField(to: usize, a: usize): void {
  reduce(to, a, FIELD);
  invert(to, to, FIELD);
  enterField(to, to);
  enterField(to, to);
}

// ---- Points (X : Y : Z) with x = X / Z² and y = Y / Z³; Z = 0 is the point at infinity.

function double(point: usize): void {
  const y = point + width;
  const z = y + width;
  // T1 = 3X² + aZ⁴, the numerator of the slope
  square(T0, z, ZERO);
  if (isMinusThree) {
    subtract(T1, point, T0);
    add(T0, point, T0);
    multiply(T1, T1, T0, ZERO);
    triple(T1, T1);
  } else {
    square(T0, T0, ZERO);
    square(T1, point, ZERO);
    add(T2, T1, T1);
    add(T1, T2, T1);
    multiply(T1, FIELD_A, T0, T1);
  }
  square(T2, y, ZERO);
  add(T2, T2, T2);
  add(T3, point, point);
  multiply(T3, T3, T2, ZERO);
  add(T0, y, y);
  multiply(z, T0, z, ZERO);
  subtract(T4, ZERO, T3);
  subtract(T4, T4, T3);
  square(point, T1, T4);
  square(T2, T2, ZERO);
  add(T2, T2, T2);
  subtract(T2, ZERO, T2);
  subtract(T3, T3, point);
  multiply(y, T1, T3, T2);
}

/** Adds `other`, which must have Z = 1, or subtracts it if `isNegative`. */
function addAffine(point: usize, other: usize, isNegative: bool): void {
  const y = point + width;
  const z = y + width;
  const otherY = other + width;
  if (isZero(z)) {
    copy(point, other);
    if (isNegative) subtract(y, ZERO, otherY);
    else copy(y, otherY);
    copy(z, ONE);
    return;
  }
  square(T0, z, ZERO);
  subtract(T1, ZERO, point);
  multiply(T1, other, T0, T1);
  multiply(T0, T0, z, ZERO);
  // The difference of the y coordinates, with the opposite sign if `isNegative`
  if (isNegative) multiply(T0, T0, otherY, y);
  else {
    subtract(T2, ZERO, y);
    multiply(T0, T0, otherY, T2);
  }
  if (isZero(T1)) {
    if (isZero(T0)) double(point);
    else memory.fill(z, 0, width);
    return;
  }
  multiply(z, z, T1, ZERO);
  square(T2, T1, ZERO);
  multiply(T1, T1, T2, ZERO);
  multiply(T2, T2, point, ZERO);
  add(T3, T2, T2);
  add(T3, T3, T1);
  subtract(T3, ZERO, T3);
  square(point, T0, T3);
  multiply(T1, T1, y, ZERO);
  subtract(T1, ZERO, T1);
  if (isNegative) subtract(T2, point, T2);
  else subtract(T2, T2, point);
  multiply(y, T0, T2, T1);
}

/**
 * Scales `count` points to Z = 1 with a single inversion. None may be at infinity. `products` is scratch memory for `count`
 * numbers.
 */
function normalize(first: usize, count: i32, stride: usize, products: usize): void {
  const toZ = width << 1;
  copy(products, first + toZ);
  for (let i = 1; i < count; i++) {
    const product = products + usize(i) * width;
    multiply(product, product - width, first + usize(i) * stride + toZ, ZERO);
  }
  invertField(T0, products + usize(count - 1) * width);
  for (let i = count - 1; i >= 0; i--) {
    const point = first + usize(i) * stride;
    const z = point + toZ;
    if (i == 0) copy(T1, T0);
    else {
      multiply(T1, T0, products + usize(i - 1) * width, ZERO);
      multiply(T0, T0, z, ZERO);
    }
    square(T2, T1, ZERO);
    multiply(T1, T1, T2, ZERO);
    multiply(point, point, T2, ZERO);
    multiply(point + width, point + width, T1, ZERO);
    copy(z, ONE);
  }
}

function buildTable(): void {
  const stride = width * 3;
  memory.copy(SUM, BASE, stride);
  for (let i = 0; i < 16; i++) {
    memory.copy(MULTIPLES + usize(i) * stride, SUM, stride);
    for (let step = 0; step < size >> 1; step++) double(SUM);
  }
  normalize(MULTIPLES, 16, stride, PRODUCTS);
  for (let half = 0; half < 2; half++) {
    const part = TABLE + usize(half) * 256 * stride;
    for (let row = 0; row < 8; row++) {
      const top = MULTIPLES + usize(2 * row + half) * stride;
      const start = 1 << row;
      memory.copy(part + usize(start) * stride, top, stride);
      for (let i = 1; i < start; i++) {
        const point = part + usize(start + i) * stride;
        memory.copy(point, part + usize(i) * stride, stride);
        addAffine(point, top, false);
      }
    }
    normalize(part + stride, 255, stride, TABLE_PRODUCTS);
  }
  hasTable = true;
}

function bitOf(scalar: usize, i: i32): i32 {
  return (load<u8>(scalar + (i >> 3)) >> u8(i & 7)) & 1;
}

/**
 * Writes a scalar to DIGITS as signed digits, and returns the number of digits. Each is 0, or odd from -15 to 15 and
 * followed by at least four zeros.
 */
function recode(scalar: usize): i32 {
  memory.fill(DIGITS, 0, 640);
  const end = 8 * size + 1;
  let carry = 0;
  let count = 0;
  let i = 0;
  while (i < end) {
    if (bitOf(scalar, i) == carry) {
      i++;
      continue;
    }
    let digit = carry;
    for (let bit = 0; bit < 5; bit++) digit += bitOf(scalar, i + bit) << bit;
    carry = digit >> 4;
    store<i8>(DIGITS + i, i8(digit - (carry << 5)));
    count = i + 1;
    i += 5;
  }
  return count;
}

/** SUM = baseScalar * base point + otherScalar * OTHER. Pass 0 as the address of a scalar to omit its term. */
function combine(baseScalar: usize, otherScalar: usize): void {
  const stride = width * 3;
  const steps = size >> 1;
  let count = 0;
  if (baseScalar != 0) {
    if (!hasTable) buildTable();
    count = steps;
  }
  if (otherScalar != 0) {
    const point = MULTIPLES + stride;
    memory.copy(point, OTHER, stride);
    for (let i = 2; i < 16; i++) {
      const multiple = MULTIPLES + usize(i) * stride;
      if (i & 1) {
        memory.copy(multiple, multiple - stride, stride);
        addAffine(multiple, point, false);
      } else {
        memory.copy(multiple, MULTIPLES + usize(i >> 1) * stride, stride);
        double(multiple);
      }
    }
    normalize(point, 8, 2 * stride, PRODUCTS);
    count = max(count, recode(otherScalar));
  }
  memory.fill(SUM, 0, stride);
  let isStarted = false;
  for (let i = count - 1; i >= 0; i--) {
    if (isStarted) double(SUM);
    if (otherScalar != 0) {
      const digit = i32(load<i8>(DIGITS + i));
      if (digit != 0) {
        addAffine(SUM, MULTIPLES + usize(abs(digit)) * stride, digit < 0);
        isStarted = true;
      }
    }
    if (baseScalar == 0 || i >= steps) continue;
    for (let half = 0; half < 2; half++) {
      let column = 0;
      for (let row = 0; row < 8; row++) column |= bitOf(baseScalar, row * size + half * steps + i) << row;
      if (column != 0) {
        addAffine(SUM, TABLE + usize(half * 256 + column) * stride, false);
        isStarted = true;
      }
    }
  }
}

/**
 * Reads X and Y into OTHER. Returns false if the point is not on the curve, or if it has so few multiples that anyone could
 * forge signatures for it.
 */
function readPoint(): bool {
  const x = OTHER;
  const y = x + width;
  fromBytes(x, X);
  fromBytes(y, Y);
  if (!isLess(x, FIELD) || !isLess(y, FIELD)) return false;
  enterField(x, x);
  enterField(y, y);
  copy(y + width, ONE);
  // y² = (x² + a)x + b
  square(T0, x, FIELD_A);
  multiply(T0, T0, x, FIELD_B);
  subtract(T0, ZERO, T0);
  square(T0, y, T0);
  if (!isZero(T0)) return false;
  if (cofactor == 1) return true;
  memory.copy(SUM, x, 3 * width);
  for (let multiple = 1; multiple < cofactor; multiple <<= 1) double(SUM);
  return !isZero(SUM + 2 * width);
}

/** Writes SUM to X and Y. Returns false for the point at infinity. */
function writePoint(): bool {
  if (isZero(SUM + 2 * width)) return false;
  normalize(SUM, 1, 0, PRODUCTS);
  leaveField(T0, SUM);
  toBytes(X, T0);
  leaveField(T0, SUM + width);
  toBytes(Y, T0);
  return true;
}

/** Reads a scalar. Returns false unless it is from 1 to q - 1. */
function readScalar(to: usize, from: usize): bool {
  fromBytes(to, from);
  return !isAllZero(to) && isLess(to, ORDER);
}

function readDigest(to: usize): void {
  fromBytes(to, DIGEST);
  reduce(to, to, ORDER);
}

// ---- Setup, and the functions that callers use

function setModulus(modulus: usize, bytes: usize, square: usize): void {
  fromBytes(modulus, bytes);
  fromBytes(modulus + R_SQUARE, square);
  const lowest = load<i64>(modulus);
  // Newton's method: each step doubles the number of correct bits, starting with three
  let inverse = lowest;
  for (let i = 0; i < 4; i++) inverse *= 2 - lowest * inverse;
  store<i64>(modulus, inverse & MASK, INVERSE);
  let bits = 80 * 8;
  while (bitOf(bytes, bits - 1) == 0) bits--;
  store<i32>(modulus, bits, BITS);
}

/** Must be called once, after the parameters of the curve are written. `fold` is R modulo p if that is a short number, else 0. */
export function configure(sizeInBytes: i32, limbCount: i32, fold: i64, pointsPerMultiple: i32): void {
  size = sizeInBytes;
  cofactor = pointsPerMultiple;
  limbs = limbCount;
  width = usize((limbCount + 1) >> 1) << 4;
  isFolded = fold != 0;
  setFold(fold);
  setModulus(FIELD, P, R_SQUARE_P);
  setModulus(ORDER, Q, R_SQUARE_Q);
  store<i64>(ONE, 1);
  fromBytes(FIELD_A, A);
  add(T0, FIELD_A, ONE);
  add(T0, T0, ONE);
  add(T0, T0, ONE);
  isMinusThree = isZero(T0);
  enterField(ONE, ONE);
  enterField(FIELD_A, FIELD_A);
  fromBytes(FIELD_B, B);
  enterField(FIELD_B, FIELD_B);
  fromBytes(BASE, BASE_X);
  enterField(BASE, BASE);
  fromBytes(BASE + width, BASE_Y);
  enterField(BASE + width, BASE + width);
  copy(BASE + 2 * width, ONE);
}

/** Whether KEY is a number from 1 to q - 1. */
export function isPrivateKey(): bool {
  return readScalar(FACTOR, KEY);
}

/** Computes the public key X, Y from KEY. Returns false if KEY is out of range. */
export function publicKey(): bool {
  if (!readScalar(FACTOR, KEY)) return false;
  combine(KEY, 0);
  return writePoint();
}

/**
 * Computes SIGNATURE_R and SIGNATURE_S from KEY, NONCE and DIGEST. Returns false if KEY is out of range or another nonce is
 * needed.
 */
export function sign(): bool {
  if (!readScalar(FACTOR, KEY) || !readScalar(SCALAR, NONCE)) return false;
  combine(NONCE, 0);
  if (!writePoint()) return false;
  fromBytes(T0, X);
  reduce(T0, T0, ORDER);
  if (isAllZero(T0)) return false;
  toBytes(SIGNATURE_R, T0);
  // s = rd + ke
  multiplyScalars(FACTOR, T0, FACTOR);
  readDigest(T0);
  if (isAllZero(T0)) store<i64>(T0, 1);
  multiplyScalars(SCALAR, T0, SCALAR);
  add(SCALAR, SCALAR, FACTOR);
  reduce(SCALAR, SCALAR, ORDER);
  if (isAllZero(SCALAR)) return false;
  toBytes(SIGNATURE_S, SCALAR);
  return true;
}

/**
 * Verifies SIGNATURE_R and SIGNATURE_S for the public key X, Y and DIGEST: the x coordinate of the point C must be r. C is (s/e)P
 * - (r/e)Q for R 34.10, and (e/s)P + (r/s)Q for ECDSA. P is the base point, Q the public key, e the digest.
 */
export function verify(isEcdsa: bool): bool {
  if (!readPoint() || !readScalar(T4, SIGNATURE_R) || !readScalar(T5, SIGNATURE_S)) return false;
  readDigest(T6);
  if (isEcdsa) {
    invert(T3, T5, ORDER);
    multiplyScalars(T5, T3, T6);
    multiplyScalars(T4, T3, T4);
  } else {
    if (isAllZero(T6)) store<i64>(T6, 1);
    invert(T3, T6, ORDER);
    multiplyScalars(T5, T3, T5);
    subtract(T4, ORDER, T4);
    multiplyScalars(T4, T3, T4);
  }
  toBytes(KEY, T5);
  toBytes(NONCE, T4);
  combine(KEY, NONCE);
  if (!writePoint()) return false;
  fromBytes(T0, X);
  reduce(T0, T0, ORDER);
  fromBytes(T1, SIGNATURE_R);
  subtract(T0, T0, T1);
  return isAllZero(T0);
}

/** Whether X, Y is a point on the curve and a multiple of the base point. */
export function isPublicKey(): bool {
  if (!readPoint()) return false;
  if (cofactor == 1) return true;
  combine(0, Q);
  return isZero(SUM + 2 * width);
}

/** Multiplies the point X, Y by KEY, NONCE and the cofactor, all modulo q. Writes the result to X, Y. */
export function agree(): bool {
  if (!isPublicKey() || !readScalar(SCALAR, KEY)) return false;
  fromBytes(FACTOR, NONCE);
  reduce(FACTOR, FACTOR, ORDER);
  multiplyScalars(SCALAR, SCALAR, FACTOR);
  for (let factor = cofactor; factor > 1; factor >>= 1) add(SCALAR, SCALAR, SCALAR);
  reduce(SCALAR, SCALAR, ORDER);
  toBytes(KEY, SCALAR);
  combine(0, KEY);
  return writePoint();
}

/** Clears all secrets. Must be called after each use of a private key. */
export function wipe(): void {
  memory.fill(KEY, 0, END - KEY);
}
