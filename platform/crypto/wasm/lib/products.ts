// Multiplication modulo a prime close to a power of two. The loops are unrolled, because signing spends most of its time
// here. A number has 9 or 18 signed limbs of 29 bits, so that sums and differences need no carries. The limbs of results are
// from -2^28 to 2^28. The limbs of the two operands may be k and m times as large, as long as k * m is at most 6; beyond
// that, the 64-bit sums could overflow.

const HALF: i64 = 1 << 28;
/**
 * Selects the lower 29 bits of a column sum. Each sum has HALF added before it is split, so that
 * subtracting HALF from the masked bits gives a signed limb and the shift by 29 rounds to the
 * nearest carry. For example, a sum of 2^28 + 5 becomes 2^29 + 5: the masked bits are 5, the limb
 * is 5 - 2^28 and the carry is 1, which together make 2^28 + 5 again. Without HALF, limbs would
 * run from 0 to 2^29 - 1, twice the magnitude that the bound on operands assumes.
 */
const MASK: i64 = (1 << 29) - 1;

/** 2^261 (9 limbs) or 2^522 (18 limbs) modulo the prime: a signed number of at most 21 bits. */
let FOLD: i64 = 0;

/**
 * Must be called before the first product and whenever the prime or the number of limbs changes,
 * because all four functions below share this one value. While it is 0, they drop the upper half
 * of a product without any sign of it. For the prime 2^255 - 19 and 9 limbs, the value would be
 * 2^6 * 19 = 1216, since 2^261 = 2^6 * 2^255.
 */
export function setFold(value: i64): void {
  FOLD = value;
}

/** to = a * b + c. */
export function multiply9(to: usize, a: usize, b: usize, c: usize): void {
  // Both operands are read completely before the first store, so the result may overwrite a or b.
  const a0 = load<i64>(a), a1 = load<i64>(a, 8), a2 = load<i64>(a, 16), a3 = load<i64>(a, 24),
    a4 = load<i64>(a, 32), a5 = load<i64>(a, 40), a6 = load<i64>(a, 48), a7 = load<i64>(a, 56),
    a8 = load<i64>(a, 64);
  const b0 = load<i64>(b), b1 = load<i64>(b, 8), b2 = load<i64>(b, 16), b3 = load<i64>(b, 24),
    b4 = load<i64>(b, 32), b5 = load<i64>(b, 40), b6 = load<i64>(b, 48), b7 = load<i64>(b, 56),
    b8 = load<i64>(b, 64);
  // The upper columns come first, because their digits are folded into the lower columns, which
  // can then be finished in one pass. This is column 9: the indices of each product add up to 9,
  // so its weight is 2^(9 * 29) = 2^261, which is congruent to FOLD. If only a8 and b1 are 1 and
  // all other limbs and c are 0, t is HALF + 1 here, h0 becomes FOLD, and the result is FOLD in
  // limb 0.
  let t = HALF + a1 * b8 + a2 * b7 + a3 * b6 + a4 * b5 + a5 * b4 + a6 * b3 + a7 * b2 + a8 * b1;
  // The column is cut to a signed digit of 29 bits before it is multiplied. The digit times FOLD
  // stays within about 2^49, whereas a whole column times FOLD would not fit into 64 bits.
  const h0 = ((t & MASK) - HALF) * FOLD;
  // The shift keeps the sign, so negative columns carry correctly. HALF has to be added again for
  // each column, because the split of the previous one has used it up.
  t = (t >> 29) + HALF + a2 * b8 + a3 * b7 + a4 * b6 + a5 * b5 + a6 * b4 + a7 * b3 + a8 * b2;
  const h1 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a3 * b8 + a4 * b7 + a5 * b6 + a6 * b5 + a7 * b4 + a8 * b3;
  const h2 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a4 * b8 + a5 * b7 + a6 * b6 + a7 * b5 + a8 * b4;
  const h3 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a5 * b8 + a6 * b7 + a7 * b6 + a8 * b5;
  const h4 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a6 * b8 + a7 * b7 + a8 * b6;
  const h5 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a7 * b8 + a8 * b7;
  const h6 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a8 * b8;
  const h7 = ((t & MASK) - HALF) * FOLD;
  // What remains after column 16 belongs to column 17 and needs no further split: it comes from a
  // single product and a small carry, so it is below 2^30, and multiplied by FOLD it stays below
  // 2^51.
  const h8 = (t >> 29) * FOLD;
  // The lower columns start without a carry, since the last one of the upper half is already part
  // of h8. Each column k now adds its own products, the folded digit of column k + 9 and limb k of
  // c.
  t = HALF + a0 * b0 + h0 + load<i64>(c);
  // Limbs 0 and 1 are held back in r0 and r1, because the carry out of the highest column still
  // has to be folded into them.
  const r0 = (t & MASK) - HALF;
  t = (t >> 29) + HALF + a0 * b1 + a1 * b0 + h1 + load<i64>(c, 8);
  const r1 = (t & MASK) - HALF;
  // Each limb of c is read before the limb of the result at the same offset is stored, so c may be
  // the same address as the result. A c that overlaps the result at another offset would be
  // damaged: if the result began 8 bytes after c, storing limb 2 would overwrite limb 3 of c
  // before it is read.
  t = (t >> 29) + HALF + a0 * b2 + a1 * b1 + a2 * b0 + h2 + load<i64>(c, 16);
  store<i64>(to, (t & MASK) - HALF, 16);
  t = (t >> 29) + HALF + a0 * b3 + a1 * b2 + a2 * b1 + a3 * b0 + h3 + load<i64>(c, 24);
  store<i64>(to, (t & MASK) - HALF, 24);
  t = (t >> 29) + HALF + a0 * b4 + a1 * b3 + a2 * b2 + a3 * b1 + a4 * b0 + h4 + load<i64>(c, 32);
  store<i64>(to, (t & MASK) - HALF, 32);
  t = (t >> 29) + HALF + a0 * b5 + a1 * b4 + a2 * b3 + a3 * b2 + a4 * b1 + a5 * b0 + h5 + load<i64>(c, 40);
  store<i64>(to, (t & MASK) - HALF, 40);
  t = (t >> 29) + HALF + a0 * b6 + a1 * b5 + a2 * b4 + a3 * b3 + a4 * b2 + a5 * b1 + a6 * b0 + h6 +
    load<i64>(c, 48);
  store<i64>(to, (t & MASK) - HALF, 48);
  t = (t >> 29) + HALF + a0 * b7 + a1 * b6 + a2 * b5 + a3 * b4 + a4 * b3 + a5 * b2 + a6 * b1 + a7 * b0 +
    h7 + load<i64>(c, 56);
  store<i64>(to, (t & MASK) - HALF, 56);
  t = (t >> 29) + HALF + a0 * b8 + a1 * b7 + a2 * b6 + a3 * b5 + a4 * b4 + a5 * b3 + a6 * b2 + a7 * b1 +
    a8 * b0 + h8 + load<i64>(c, 64);
  store<i64>(to, (t & MASK) - HALF, 64);
  // The carry out of column 8 has the weight 2^261 again, so it is folded a second time. Columns
  // fit into 64 bits, so the carry is at most 2^34 and its product with FOLD at most 2^55. HALF is
  // added because r0 is already a signed limb and the sum is split once more.
  t = (t >> 29) * FOLD + r0 + HALF;
  store<i64>(to, (t & MASK) - HALF);
  // The last carry, at most about 2^26, is simply added to limb 1, which ends the chain. The
  // result is congruent to a * b + c but not fully reduced: different limbs can stand for the same
  // residue, so comparing limbs does not compare numbers.
  store<i64>(to, r1 + (t >> 29), 8);
}

/** to = a² + c. */
export function square9(to: usize, a: usize, c: usize): void {
  const a0 = load<i64>(a), a1 = load<i64>(a, 8), a2 = load<i64>(a, 16), a3 = load<i64>(a, 24),
    a4 = load<i64>(a, 32), a5 = load<i64>(a, 40), a6 = load<i64>(a, 48), a7 = load<i64>(a, 56),
    a8 = load<i64>(a, 64);
  // Products of two different limbs occur twice in a square, so one factor is doubled and each
  // pair is multiplied once: 45 products instead of 81. The doubled factor is the one with the
  // lower index, hence a8 needs no doubled form. Sums are as large as in `multiply9` with equal
  // operands, so the bound applies to k * k: the sum of two results can be squared (4), the sum of
  // three cannot (9).
  const d0 = a0 << 1, d1 = a1 << 1, d2 = a2 << 1, d3 = a3 << 1, d4 = a4 << 1, d5 = a5 << 1, d6 = a6 << 1,
    d7 = a7 << 1;
  let t = HALF + d1 * a8 + d2 * a7 + d3 * a6 + d4 * a5;
  const h0 = ((t & MASK) - HALF) * FOLD;
  // Columns with an even number contain the square of one limb, here a5 in column 10, which occurs
  // once and must not be doubled. Odd columns such as the previous one consist of pairs only.
  t = (t >> 29) + HALF + d2 * a8 + d3 * a7 + d4 * a6 + a5 * a5;
  const h1 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d3 * a8 + d4 * a7 + d5 * a6;
  const h2 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d4 * a8 + d5 * a7 + a6 * a6;
  const h3 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d5 * a8 + d6 * a7;
  const h4 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d6 * a8 + a7 * a7;
  const h5 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d7 * a8;
  const h6 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a8 * a8;
  const h7 = ((t & MASK) - HALF) * FOLD;
  const h8 = (t >> 29) * FOLD;
  // As in `multiply9`, a has been read completely and each limb of c is read before its place is
  // overwritten, so the result may replace either of them.
  t = HALF + a0 * a0 + h0 + load<i64>(c);
  const r0 = (t & MASK) - HALF;
  t = (t >> 29) + HALF + d0 * a1 + h1 + load<i64>(c, 8);
  const r1 = (t & MASK) - HALF;
  t = (t >> 29) + HALF + d0 * a2 + a1 * a1 + h2 + load<i64>(c, 16);
  store<i64>(to, (t & MASK) - HALF, 16);
  t = (t >> 29) + HALF + d0 * a3 + d1 * a2 + h3 + load<i64>(c, 24);
  store<i64>(to, (t & MASK) - HALF, 24);
  t = (t >> 29) + HALF + d0 * a4 + d1 * a3 + a2 * a2 + h4 + load<i64>(c, 32);
  store<i64>(to, (t & MASK) - HALF, 32);
  t = (t >> 29) + HALF + d0 * a5 + d1 * a4 + d2 * a3 + h5 + load<i64>(c, 40);
  store<i64>(to, (t & MASK) - HALF, 40);
  t = (t >> 29) + HALF + d0 * a6 + d1 * a5 + d2 * a4 + a3 * a3 + h6 + load<i64>(c, 48);
  store<i64>(to, (t & MASK) - HALF, 48);
  t = (t >> 29) + HALF + d0 * a7 + d1 * a6 + d2 * a5 + d3 * a4 + h7 + load<i64>(c, 56);
  store<i64>(to, (t & MASK) - HALF, 56);
  t = (t >> 29) + HALF + d0 * a8 + d1 * a7 + d2 * a6 + d3 * a5 + a4 * a4 + h8 + load<i64>(c, 64);
  store<i64>(to, (t & MASK) - HALF, 64);
  // Same final fold as in `multiply9`: the carry of weight 2^261 goes to limb 0, and what exceeds
  // that limb goes to limb 1.
  t = (t >> 29) * FOLD + r0 + HALF;
  store<i64>(to, (t & MASK) - HALF);
  store<i64>(to, r1 + (t >> 29), 8);
}

/** to = a * b + c. */
export function multiply18(to: usize, a: usize, b: usize, c: usize): void {
  // The same method as in `multiply9` with twice as many limbs, so FOLD must now be the value for
  // 2^522. Nothing branches on the limbs: the sequence of instructions is the same for all
  // operands.
  const a0 = load<i64>(a), a1 = load<i64>(a, 8), a2 = load<i64>(a, 16), a3 = load<i64>(a, 24),
    a4 = load<i64>(a, 32), a5 = load<i64>(a, 40), a6 = load<i64>(a, 48), a7 = load<i64>(a, 56),
    a8 = load<i64>(a, 64), a9 = load<i64>(a, 72), a10 = load<i64>(a, 80), a11 = load<i64>(a, 88),
    a12 = load<i64>(a, 96), a13 = load<i64>(a, 104), a14 = load<i64>(a, 112), a15 = load<i64>(a, 120),
    a16 = load<i64>(a, 128), a17 = load<i64>(a, 136);
  const b0 = load<i64>(b), b1 = load<i64>(b, 8), b2 = load<i64>(b, 16), b3 = load<i64>(b, 24),
    b4 = load<i64>(b, 32), b5 = load<i64>(b, 40), b6 = load<i64>(b, 48), b7 = load<i64>(b, 56),
    b8 = load<i64>(b, 64), b9 = load<i64>(b, 72), b10 = load<i64>(b, 80), b11 = load<i64>(b, 88),
    b12 = load<i64>(b, 96), b13 = load<i64>(b, 104), b14 = load<i64>(b, 112), b15 = load<i64>(b, 120),
    b16 = load<i64>(b, 128), b17 = load<i64>(b, 136);
  // Column 18 is the first with a weight of at least 2^522, so folding starts here, and the digit
  // of column k + 18 goes to column k.
  let t = HALF + a1 * b17 + a2 * b16 + a3 * b15 + a4 * b14 + a5 * b13 + a6 * b12 + a7 * b11 + a8 * b10 +
    a9 * b9 + a10 * b8 + a11 * b7 + a12 * b6 + a13 * b5 + a14 * b4 + a15 * b3 + a16 * b2 + a17 * b1;
  const h0 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a2 * b17 + a3 * b16 + a4 * b15 + a5 * b14 + a6 * b13 + a7 * b12 + a8 * b11 +
    a9 * b10 + a10 * b9 + a11 * b8 + a12 * b7 + a13 * b6 + a14 * b5 + a15 * b4 + a16 * b3 + a17 * b2;
  const h1 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a3 * b17 + a4 * b16 + a5 * b15 + a6 * b14 + a7 * b13 + a8 * b12 + a9 * b11 +
    a10 * b10 + a11 * b9 + a12 * b8 + a13 * b7 + a14 * b6 + a15 * b5 + a16 * b4 + a17 * b3;
  const h2 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a4 * b17 + a5 * b16 + a6 * b15 + a7 * b14 + a8 * b13 + a9 * b12 + a10 * b11 +
    a11 * b10 + a12 * b9 + a13 * b8 + a14 * b7 + a15 * b6 + a16 * b5 + a17 * b4;
  const h3 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a5 * b17 + a6 * b16 + a7 * b15 + a8 * b14 + a9 * b13 + a10 * b12 + a11 * b11 +
    a12 * b10 + a13 * b9 + a14 * b8 + a15 * b7 + a16 * b6 + a17 * b5;
  const h4 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a6 * b17 + a7 * b16 + a8 * b15 + a9 * b14 + a10 * b13 + a11 * b12 + a12 * b11 +
    a13 * b10 + a14 * b9 + a15 * b8 + a16 * b7 + a17 * b6;
  const h5 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a7 * b17 + a8 * b16 + a9 * b15 + a10 * b14 + a11 * b13 + a12 * b12 + a13 * b11 +
    a14 * b10 + a15 * b9 + a16 * b8 + a17 * b7;
  const h6 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a8 * b17 + a9 * b16 + a10 * b15 + a11 * b14 + a12 * b13 + a13 * b12 + a14 * b11 +
    a15 * b10 + a16 * b9 + a17 * b8;
  const h7 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a9 * b17 + a10 * b16 + a11 * b15 + a12 * b14 + a13 * b13 + a14 * b12 + a15 * b11 +
    a16 * b10 + a17 * b9;
  // Unlike in `multiply9`, h8 is an ordinary digit here. The carry that is left without a split is
  // h17.
  const h8 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a10 * b17 + a11 * b16 + a12 * b15 + a13 * b14 + a14 * b13 + a15 * b12 + a16 * b11 +
    a17 * b10;
  const h9 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a11 * b17 + a12 * b16 + a13 * b15 + a14 * b14 + a15 * b13 + a16 * b12 + a17 * b11;
  const h10 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a12 * b17 + a13 * b16 + a14 * b15 + a15 * b14 + a16 * b13 + a17 * b12;
  const h11 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a13 * b17 + a14 * b16 + a15 * b15 + a16 * b14 + a17 * b13;
  const h12 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a14 * b17 + a15 * b16 + a16 * b15 + a17 * b14;
  const h13 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a15 * b17 + a16 * b16 + a17 * b15;
  const h14 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a16 * b17 + a17 * b16;
  const h15 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a17 * b17;
  const h16 = ((t & MASK) - HALF) * FOLD;
  const h17 = (t >> 29) * FOLD;
  t = HALF + a0 * b0 + h0 + load<i64>(c);
  const r0 = (t & MASK) - HALF;
  t = (t >> 29) + HALF + a0 * b1 + a1 * b0 + h1 + load<i64>(c, 8);
  const r1 = (t & MASK) - HALF;
  t = (t >> 29) + HALF + a0 * b2 + a1 * b1 + a2 * b0 + h2 + load<i64>(c, 16);
  store<i64>(to, (t & MASK) - HALF, 16);
  t = (t >> 29) + HALF + a0 * b3 + a1 * b2 + a2 * b1 + a3 * b0 + h3 + load<i64>(c, 24);
  store<i64>(to, (t & MASK) - HALF, 24);
  t = (t >> 29) + HALF + a0 * b4 + a1 * b3 + a2 * b2 + a3 * b1 + a4 * b0 + h4 + load<i64>(c, 32);
  store<i64>(to, (t & MASK) - HALF, 32);
  t = (t >> 29) + HALF + a0 * b5 + a1 * b4 + a2 * b3 + a3 * b2 + a4 * b1 + a5 * b0 + h5 + load<i64>(c, 40);
  store<i64>(to, (t & MASK) - HALF, 40);
  t = (t >> 29) + HALF + a0 * b6 + a1 * b5 + a2 * b4 + a3 * b3 + a4 * b2 + a5 * b1 + a6 * b0 + h6 +
    load<i64>(c, 48);
  store<i64>(to, (t & MASK) - HALF, 48);
  t = (t >> 29) + HALF + a0 * b7 + a1 * b6 + a2 * b5 + a3 * b4 + a4 * b3 + a5 * b2 + a6 * b1 + a7 * b0 +
    h7 + load<i64>(c, 56);
  store<i64>(to, (t & MASK) - HALF, 56);
  t = (t >> 29) + HALF + a0 * b8 + a1 * b7 + a2 * b6 + a3 * b5 + a4 * b4 + a5 * b3 + a6 * b2 + a7 * b1 +
    a8 * b0 + h8 + load<i64>(c, 64);
  store<i64>(to, (t & MASK) - HALF, 64);
  // Columns 9 to 17 are still below 2^522, so they are stored as limbs of the result and not
  // folded.
  t = (t >> 29) + HALF + a0 * b9 + a1 * b8 + a2 * b7 + a3 * b6 + a4 * b5 + a5 * b4 + a6 * b3 + a7 * b2 +
    a8 * b1 + a9 * b0 + h9 + load<i64>(c, 72);
  store<i64>(to, (t & MASK) - HALF, 72);
  t = (t >> 29) + HALF + a0 * b10 + a1 * b9 + a2 * b8 + a3 * b7 + a4 * b6 + a5 * b5 + a6 * b4 + a7 * b3 +
    a8 * b2 + a9 * b1 + a10 * b0 + h10 + load<i64>(c, 80);
  store<i64>(to, (t & MASK) - HALF, 80);
  t = (t >> 29) + HALF + a0 * b11 + a1 * b10 + a2 * b9 + a3 * b8 + a4 * b7 + a5 * b6 + a6 * b5 + a7 * b4 +
    a8 * b3 + a9 * b2 + a10 * b1 + a11 * b0 + h11 + load<i64>(c, 88);
  store<i64>(to, (t & MASK) - HALF, 88);
  t = (t >> 29) + HALF + a0 * b12 + a1 * b11 + a2 * b10 + a3 * b9 + a4 * b8 + a5 * b7 + a6 * b6 + a7 * b5 +
    a8 * b4 + a9 * b3 + a10 * b2 + a11 * b1 + a12 * b0 + h12 + load<i64>(c, 96);
  store<i64>(to, (t & MASK) - HALF, 96);
  t = (t >> 29) + HALF + a0 * b13 + a1 * b12 + a2 * b11 + a3 * b10 + a4 * b9 + a5 * b8 + a6 * b7 + a7 * b6 +
    a8 * b5 + a9 * b4 + a10 * b3 + a11 * b2 + a12 * b1 + a13 * b0 + h13 + load<i64>(c, 104);
  store<i64>(to, (t & MASK) - HALF, 104);
  t = (t >> 29) + HALF + a0 * b14 + a1 * b13 + a2 * b12 + a3 * b11 + a4 * b10 + a5 * b9 + a6 * b8 +
    a7 * b7 + a8 * b6 + a9 * b5 + a10 * b4 + a11 * b3 + a12 * b2 + a13 * b1 + a14 * b0 + h14 +
    load<i64>(c, 112);
  store<i64>(to, (t & MASK) - HALF, 112);
  t = (t >> 29) + HALF + a0 * b15 + a1 * b14 + a2 * b13 + a3 * b12 + a4 * b11 + a5 * b10 + a6 * b9 +
    a7 * b8 + a8 * b7 + a9 * b6 + a10 * b5 + a11 * b4 + a12 * b3 + a13 * b2 + a14 * b1 + a15 * b0 + h15 +
    load<i64>(c, 120);
  store<i64>(to, (t & MASK) - HALF, 120);
  t = (t >> 29) + HALF + a0 * b16 + a1 * b15 + a2 * b14 + a3 * b13 + a4 * b12 + a5 * b11 + a6 * b10 +
    a7 * b9 + a8 * b8 + a9 * b7 + a10 * b6 + a11 * b5 + a12 * b4 + a13 * b3 + a14 * b2 + a15 * b1 +
    a16 * b0 + h16 + load<i64>(c, 128);
  store<i64>(to, (t & MASK) - HALF, 128);
  // The fullest column, with 18 products. If k * m is 6, they add up to at most 18 * 6 * 2^56 =
  // 108 * 2^56, below the limit of 2^63 = 128 * 2^56. The rest leaves room for the carry, the
  // folded digit and c.
  t = (t >> 29) + HALF + a0 * b17 + a1 * b16 + a2 * b15 + a3 * b14 + a4 * b13 + a5 * b12 + a6 * b11 +
    a7 * b10 + a8 * b9 + a9 * b8 + a10 * b7 + a11 * b6 + a12 * b5 + a13 * b4 + a14 * b3 + a15 * b2 +
    a16 * b1 + a17 * b0 + h17 + load<i64>(c, 136);
  store<i64>(to, (t & MASK) - HALF, 136);
  // The carry out of column 17 has the weight 2^522 and is folded into limb 0, then into limb 1,
  // which is why r0 and r1 were not stored earlier.
  t = (t >> 29) * FOLD + r0 + HALF;
  store<i64>(to, (t & MASK) - HALF);
  store<i64>(to, r1 + (t >> 29), 8);
}

/** to = a² + c. */
export function square18(to: usize, a: usize, c: usize): void {
  const a0 = load<i64>(a), a1 = load<i64>(a, 8), a2 = load<i64>(a, 16), a3 = load<i64>(a, 24),
    a4 = load<i64>(a, 32), a5 = load<i64>(a, 40), a6 = load<i64>(a, 48), a7 = load<i64>(a, 56),
    a8 = load<i64>(a, 64), a9 = load<i64>(a, 72), a10 = load<i64>(a, 80), a11 = load<i64>(a, 88),
    a12 = load<i64>(a, 96), a13 = load<i64>(a, 104), a14 = load<i64>(a, 112), a15 = load<i64>(a, 120),
    a16 = load<i64>(a, 128), a17 = load<i64>(a, 136);
  // Doubling reduces 324 products to 171: 18 squares and 153 pairs. a17 is the higher index in
  // each of its pairs, so it is never doubled.
  const d0 = a0 << 1, d1 = a1 << 1, d2 = a2 << 1, d3 = a3 << 1, d4 = a4 << 1, d5 = a5 << 1, d6 = a6 << 1,
    d7 = a7 << 1, d8 = a8 << 1, d9 = a9 << 1, d10 = a10 << 1, d11 = a11 << 1, d12 = a12 << 1,
    d13 = a13 << 1, d14 = a14 << 1, d15 = a15 << 1, d16 = a16 << 1;
  // Here the first folded column is even, so it includes a square, a9 * a9, unlike the first one
  // in `square9`.
  let t = HALF + d1 * a17 + d2 * a16 + d3 * a15 + d4 * a14 + d5 * a13 + d6 * a12 + d7 * a11 + d8 * a10 +
    a9 * a9;
  const h0 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d2 * a17 + d3 * a16 + d4 * a15 + d5 * a14 + d6 * a13 + d7 * a12 + d8 * a11 +
    d9 * a10;
  const h1 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d3 * a17 + d4 * a16 + d5 * a15 + d6 * a14 + d7 * a13 + d8 * a12 + d9 * a11 +
    a10 * a10;
  const h2 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d4 * a17 + d5 * a16 + d6 * a15 + d7 * a14 + d8 * a13 + d9 * a12 + d10 * a11;
  const h3 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d5 * a17 + d6 * a16 + d7 * a15 + d8 * a14 + d9 * a13 + d10 * a12 + a11 * a11;
  const h4 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d6 * a17 + d7 * a16 + d8 * a15 + d9 * a14 + d10 * a13 + d11 * a12;
  const h5 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d7 * a17 + d8 * a16 + d9 * a15 + d10 * a14 + d11 * a13 + a12 * a12;
  const h6 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d8 * a17 + d9 * a16 + d10 * a15 + d11 * a14 + d12 * a13;
  const h7 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d9 * a17 + d10 * a16 + d11 * a15 + d12 * a14 + a13 * a13;
  const h8 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d10 * a17 + d11 * a16 + d12 * a15 + d13 * a14;
  const h9 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d11 * a17 + d12 * a16 + d13 * a15 + a14 * a14;
  const h10 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d12 * a17 + d13 * a16 + d14 * a15;
  const h11 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d13 * a17 + d14 * a16 + a15 * a15;
  const h12 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d14 * a17 + d15 * a16;
  const h13 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d15 * a17 + a16 * a16;
  const h14 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + d16 * a17;
  const h15 = ((t & MASK) - HALF) * FOLD;
  t = (t >> 29) + HALF + a17 * a17;
  const h16 = ((t & MASK) - HALF) * FOLD;
  // The rest after a17 * a17 is column 35, folded into column 17 without a split, as its size
  // allows.
  const h17 = (t >> 29) * FOLD;
  t = HALF + a0 * a0 + h0 + load<i64>(c);
  const r0 = (t & MASK) - HALF;
  t = (t >> 29) + HALF + d0 * a1 + h1 + load<i64>(c, 8);
  const r1 = (t & MASK) - HALF;
  t = (t >> 29) + HALF + d0 * a2 + a1 * a1 + h2 + load<i64>(c, 16);
  store<i64>(to, (t & MASK) - HALF, 16);
  t = (t >> 29) + HALF + d0 * a3 + d1 * a2 + h3 + load<i64>(c, 24);
  store<i64>(to, (t & MASK) - HALF, 24);
  t = (t >> 29) + HALF + d0 * a4 + d1 * a3 + a2 * a2 + h4 + load<i64>(c, 32);
  store<i64>(to, (t & MASK) - HALF, 32);
  t = (t >> 29) + HALF + d0 * a5 + d1 * a4 + d2 * a3 + h5 + load<i64>(c, 40);
  store<i64>(to, (t & MASK) - HALF, 40);
  t = (t >> 29) + HALF + d0 * a6 + d1 * a5 + d2 * a4 + a3 * a3 + h6 + load<i64>(c, 48);
  store<i64>(to, (t & MASK) - HALF, 48);
  t = (t >> 29) + HALF + d0 * a7 + d1 * a6 + d2 * a5 + d3 * a4 + h7 + load<i64>(c, 56);
  store<i64>(to, (t & MASK) - HALF, 56);
  t = (t >> 29) + HALF + d0 * a8 + d1 * a7 + d2 * a6 + d3 * a5 + a4 * a4 + h8 + load<i64>(c, 64);
  store<i64>(to, (t & MASK) - HALF, 64);
  t = (t >> 29) + HALF + d0 * a9 + d1 * a8 + d2 * a7 + d3 * a6 + d4 * a5 + h9 + load<i64>(c, 72);
  store<i64>(to, (t & MASK) - HALF, 72);
  t = (t >> 29) + HALF + d0 * a10 + d1 * a9 + d2 * a8 + d3 * a7 + d4 * a6 + a5 * a5 + h10 +
    load<i64>(c, 80);
  store<i64>(to, (t & MASK) - HALF, 80);
  t = (t >> 29) + HALF + d0 * a11 + d1 * a10 + d2 * a9 + d3 * a8 + d4 * a7 + d5 * a6 + h11 +
    load<i64>(c, 88);
  store<i64>(to, (t & MASK) - HALF, 88);
  t = (t >> 29) + HALF + d0 * a12 + d1 * a11 + d2 * a10 + d3 * a9 + d4 * a8 + d5 * a7 + a6 * a6 + h12 +
    load<i64>(c, 96);
  store<i64>(to, (t & MASK) - HALF, 96);
  t = (t >> 29) + HALF + d0 * a13 + d1 * a12 + d2 * a11 + d3 * a10 + d4 * a9 + d5 * a8 + d6 * a7 + h13 +
    load<i64>(c, 104);
  store<i64>(to, (t & MASK) - HALF, 104);
  t = (t >> 29) + HALF + d0 * a14 + d1 * a13 + d2 * a12 + d3 * a11 + d4 * a10 + d5 * a9 + d6 * a8 +
    a7 * a7 + h14 + load<i64>(c, 112);
  store<i64>(to, (t & MASK) - HALF, 112);
  t = (t >> 29) + HALF + d0 * a15 + d1 * a14 + d2 * a13 + d3 * a12 + d4 * a11 + d5 * a10 + d6 * a9 +
    d7 * a8 + h15 + load<i64>(c, 120);
  store<i64>(to, (t & MASK) - HALF, 120);
  t = (t >> 29) + HALF + d0 * a16 + d1 * a15 + d2 * a14 + d3 * a13 + d4 * a12 + d5 * a11 + d6 * a10 +
    d7 * a9 + a8 * a8 + h16 + load<i64>(c, 128);
  store<i64>(to, (t & MASK) - HALF, 128);
  // Nine doubled products weigh as much as the 18 in the same column of `multiply18`, so this
  // column sets the same limit for the limbs of a.
  t = (t >> 29) + HALF + d0 * a17 + d1 * a16 + d2 * a15 + d3 * a14 + d4 * a13 + d5 * a12 + d6 * a11 +
    d7 * a10 + d8 * a9 + h17 + load<i64>(c, 136);
  store<i64>(to, (t & MASK) - HALF, 136);
  t = (t >> 29) * FOLD + r0 + HALF;
  store<i64>(to, (t & MASK) - HALF);
  // Limb 1 can be written only now, after the carry from limb 0 is known.
  store<i64>(to, r1 + (t >> 29), 8);
}
