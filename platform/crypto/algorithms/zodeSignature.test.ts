/*
 * Checks public keys, signing and verification on the curves against published examples, an
 * independent library and input that must be refused. Numbers travel as little-endian bytes in
 * keys and digests, but a signature holds s and then r in big-endian, so the helpers convert
 * between these forms and `bigint`. A wrapper around `loadWasm` records the memory of each module
 * that is loaded, which lets the last test look for remains of private keys. One test also
 * replaces the random generator of Node and has to put it back.
 */
import crypto from 'node:crypto';
import { syncBuiltinESMExports } from 'node:module';
import { weierstrass } from '@noble/curves/abstract/weierstrass.js';
import { describe, expect, it, vi } from 'vitest';
import { concatBytes, fromHex, toHex } from '../bytes';
import { CurveEngine, curveEngine } from './curveEngine';
import { CURVES, curveByOid, type Curve } from './curves';
import { generatePrivateKey, isPublicKey, publicKeyOf, signDigest, verifyDigest } from './zodeSignature';

/** The memories of all curve modules, in the order in which they were loaded. */
const memories = vi.hoisted((): WebAssembly.Memory[] => []);
// Vitest moves this call above the imports, so `memories` must come from `vi.hoisted` to exist by
// then. The wrapper passes the real exports on, and the tests run the real module.
vi.mock(import('./loadWasm'), async (original) => {
  const { loadWasm } = await original();
  return {
    loadWasm: <T extends object>(name: string): T => {
      const exports = loadWasm<T & { memory: WebAssembly.Memory }>(name);
      memories.push(exports.memory);
      return exports;
    },
  };
});

/**
 * The copy by `slice` is needed because `reverse` would turn the caller's array round in place.
 */
const number = (bytes: Uint8Array): bigint => BigInt(`0x${toHex(bytes.slice().reverse())}`);
/**
 * The padding keeps the full width for small numbers: `bytes(1n, 32)` is a 1 followed by 31 zeros.
 * Without it, the next value in a concatenation would start at the wrong place.
 */
const bytes = (value: bigint, size: number): Uint8Array =>
  fromHex(value.toString(16).padStart(2 * size, '0')).reverse();
const point = (x: bigint, y: bigint, size: number) => concatBytes(bytes(x, size), bytes(y, size));

/** The same curve in an independent library. */
function reference({ numbers: { p, q, a, b, x, y, cofactor } }: Curve) {
  return weierstrass({ p, n: q, h: BigInt(cofactor), a, b, Gx: x, Gy: y });
}

/**
 * Curves that share one `numbers` object do the same arithmetic, so the map keeps one of them, the
 * last in the list.
 */
const distinct = [...new Map(CURVES.map((curve) => [curve.numbers, curve])).values()];

describe('signatures R 34.10-2012', () => {
  // RFC 7091, 7.1 and 7.2
  it.each([
    {
      oid: '1.2.643.2.2.35.0',
      d: 0x7a929ade789bb9be10ed359dd39a72c11b60961f49397eee1d19ce9891ec3b28n,
      x: 0x7f2b49e270db6d90d8595bec458b50c58585ba1d4e9b788f6689dbd8e56fd80bn,
      y: 0x26f1b489d6701dd185c8413a977b3cbbaf64d1c593d26627dffb101a87ff77dan,
      e: 0x2dfbc1b372d89a1188c09c52e0eec61fce52032ab1022e8e67ece6672b043ee5n,
      k: 0x77105c9b20bcd3122823c8cf6fcc7b956de33814e95b7fe64fed924594dceab3n,
      r: 0x41aa28d2f1ab148280cd9ed56feda41974053554a42767b83ad043fd39dc0493n,
      s: 0x1456c64ba4642a1653c235a98a60249bcd6d3f746b631df928014f6c5bf9c40n,
    },
    {
      oid: '1.2.643.7.1.2.1.2.0',
      d: 0xba6048aadae241ba40936d47756d7c93091a0e8514669700ee7508e508b102072e8123b2200a0563322dad2827e2714a2636b7bfd18aadfc62967821fa18dd4n,
      x: 0x115dc5bc96760c7b48598d8ab9e740d4c4a85a65be33c1815b5c320c854621dd5a515856d13314af69bc5b924c8b4ddff75c45415c1d9dd9dd33612cd530efe1n,
      y: 0x37c7c90cd40b0f5621dc3ac1b751cfa0e2634fa0503b3d52639f5d7fb72afd61ea199441d943ffe7f0c70a2759a3cdb84c114e1f9339fdf27f35eca93677beecn,
      e: 0x3754f3cfacc9e0615c4f4a7c4d8dab531b09b6f9c170c533a71d147035b0c5917184ee536593f4414339976c647c5d5a407adedb1d560c4fc6777d2972075b8cn,
      k: 0x359e7f4b1410feacc570456c6801496946312120b39d019d455986e364f365886748ed7a44b3e794434006011842286212273a6d14cf70ea3af71bb1ae679f1n,
      r: 0x2f86fa60a081091a23dd795e1e3c689ee512a3c82ee0dcc2643c78eea8fcacd35492558486b20f1c9ec197c90699850260c93bcbcd9c5c3317e19344e173ae36n,
      s: 0x1081b394696ffe8e6585e7a9362d26b6325f56778aadbc081c0bfbe933d52ff5823ce288e8c4f362526080df7f70ce406a6eeb1f56919cb92a9853bde73e5b4an,
    },
  ])('gives the published example on $oid', ({ oid, d, x, y, e, k, r, s }) => {
    const curve = curveByOid(oid)!;
    const le = (value: bigint) => bytes(value, curve.size);
    expect(publicKeyOf(curve, le(d))).toEqual(point(x, y, curve.size));
    // Calls the engine directly, because the published example prescribes the nonce k, and
    // `signDigest` takes none.
    expect(curveEngine(curve.numbers).sign(le(d), le(e), le(k))).toEqual({ r: le(r), s: le(s) });
    // The engine returns r and s in little-endian. A signature has s first, and both in
    // big-endian.
    const signature = concatBytes(le(s).reverse(), le(r).reverse());
    expect(verifyDigest(curve, point(x, y, curve.size), le(e), signature)).toBe(true);
  });

  it.each(distinct)('agrees with an independent library on $name', (curve) => {
    const Point = reference(curve);
    const { q } = curve.numbers;
    const random = () => number(generatePrivateKey(curve));
    // Covers both ends of the allowed range 1 to q - 1. For q - 1 the public key is the base point
    // with y negated, and (q + 1) / 2 doubles to the base point itself. 1n << 250n has a single
    // bit set, with a long run of zeros below.
    for (const d of [1n, 2n, 3n, q - 1n, q - 2n, (q + 1n) / 2n, 1n << 250n, random(), random()]) {
      const expected = Point.BASE.multiply(d);
      const publicKey = publicKeyOf(curve, bytes(d, curve.size));
      expect(publicKey).toEqual(point(expected.x, expected.y, curve.size));
      // With small numbers, the two points that are added to verify a signature can be equal or opposite
      for (const e of [0n, 1n, q - 1n, q, random()]) {
        const digest = bytes(e, curve.size);
        const signature = signDigest(curve, bytes(d, curve.size), digest);
        const s = number(signature.slice(0, curve.size).reverse());
        const r = number(signature.slice(curve.size).reverse());
        // Repeats the verification with the other library: v is the inverse of e, and the sum
        // s·v·P - r·v·Q must have r as its x modulo q. The factor q - r stands for -r, as factors
        // have to be positive.
        const v = Point.Fn.inv(e % q || 1n);
        const sum = Point.BASE.mulAddUnsafe((s * v) % q, expected, ((q - r) * v) % q);
        expect(sum.x % q).toBe(r);
        expect(verifyDigest(curve, publicKey, digest, signature)).toBe(true);
      }
    }
  });

  describe.each(['1.2.643.2.2.35.1', '1.2.643.7.1.2.1.1.1', '1.2.643.7.1.2.1.2.1'])('on %s', (oid) => {
    const curve = curveByOid(oid)!;
    const { size, numbers } = curve;
    const key = generatePrivateKey(curve);
    const publicKey = publicKeyOf(curve, key);
    const digest = new Uint8Array(crypto.randomBytes(size));
    const signature = signDigest(curve, key, digest);
    const verify = (change: { publicKey?: Uint8Array; digest?: Uint8Array; signature?: Uint8Array }) =>
      verifyDigest(
        curve,
        change.publicKey ?? publicKey,
        change.digest ?? digest,
        change.signature ?? signature,
      );
    // `map` returns a new array, so the shared key, digest and signature stay intact for the other
    // tests.
    const flip = (from: Uint8Array, at: number) => from.map((byte, i) => (i === at ? byte ^ 1 : byte));
    const half = (value: bigint) => bytes(value, size).reverse();
    const s = signature.subarray(0, size);
    const r = signature.subarray(size);

    it('refuses a signature when one byte of anything changes', () => {
      expect(verify({})).toBe(true);
      // These are the first and the last byte of each half, so both s and r and both coordinates
      // are touched. A digest is only half as long, hence the remainder below: 0, size - 1, 0,
      // size - 1.
      for (const at of [0, size - 1, size, 2 * size - 1]) {
        expect(verify({ signature: flip(signature, at) })).toBe(false);
        expect(verify({ publicKey: flip(publicKey, at) })).toBe(false);
        expect(verify({ digest: flip(digest, at % size) })).toBe(false);
      }
    });

    it.each([
      ['r of zero', concatBytes(s, half(0n))],
      ['s of zero', concatBytes(half(0n), r)],
      ['r of q', concatBytes(s, half(numbers.q))],
      ['s of q', concatBytes(half(numbers.q), r)],
      ['its halves exchanged', concatBytes(r, s)],
      ['a byte missing', signature.slice(1)],
      ['nothing in it', new Uint8Array(0)],
    ])('refuses a signature with %s', (_, changed) => {
      expect(verify({ signature: changed })).toBe(false);
    });

    it.each([
      ['outside the curve', point(numbers.x, numbers.y + 1n, size)],
      ['of zeros', new Uint8Array(2 * size)],
      ['with a coordinate over p', point(numbers.p, numbers.y, size)],
      ['that is too short', publicKey.slice(1)],
    ])('refuses a public key %s', (_, wrong) => {
      expect(isPublicKey(curve, wrong)).toBe(false);
      expect(verify({ publicKey: wrong })).toBe(false);
    });

    it.each([
      ['zero', 0n],
      ['q', numbers.q],
    ])('refuses %s as a private key', (_, value) => {
      expect(() => signDigest(curve, bytes(value, size), digest)).toThrow(RangeError);
      expect(() => publicKeyOf(curve, bytes(value, size))).toThrow(RangeError);
    });

    it('never uses a nonce for two digests, even when the generator always gives the same', () => {
      const randomBytes = crypto.randomBytes;
      const setRandomBytes = (value: unknown) => {
        // Changing the default export alone does not reach modules that import `randomBytes` by
        // name. `syncBuiltinESMExports` updates those bindings too.
        Object.assign(crypto, { randomBytes: value });
        syncBuiltinESMExports();
      };
      setRandomBytes((length: number) => Buffer.alloc(length, 7));
      try {
        // r depends on the nonce alone and not on the digest directly, so two different values of
        // r prove two different nonces.
        const rOf = (of: Uint8Array) => toHex(signDigest(curve, key, of).slice(size));
        expect(rOf(digest)).toBe(rOf(digest));
        expect(rOf(digest)).not.toBe(rOf(flip(digest, 0)));
      } finally {
        // Must run even after a failed expectation, or later tests would get the constant bytes.
        setRandomBytes(randomBytes);
      }
    });
  });

  it('refuses what anybody could sign for a point with few multiples', () => {
    const curve = curveByOid('1.2.643.7.1.2.1.1.1')!;
    const { q } = curve.numbers;
    // The point (x, 0) of order 2: its even multiples are zero, so it would drop out of the check
    const weak = point(0x100fe73f595ff158e974b44d478d9588744fe5c192ac47ea63075dce7a14aaan, 0n, curve.size);
    const big = (value: bigint) => bytes(value, curve.size).reverse();
    // With a digest of 1, v is 1 and the sum is k·P + (q - r)·`weak`. Whenever q - r is even, the
    // second part vanishes and x of k·P gives r, so the equation holds without any private key.
    // Several values of k are tried because this depends on r being odd.
    for (let k = 1n; k < 9n; k++) {
      const r = number(publicKeyOf(curve, bytes(k, curve.size)).subarray(0, curve.size)) % q;
      const signature = concatBytes(big(k), big(r));
      expect(verifyDigest(curve, weak, bytes(1n, curve.size), signature)).toBe(false);
    }
  });

  it('leaves nothing of a private key in the memory of the module', () => {
    const { numbers } = curveByOid('1.2.643.7.1.2.1.1.1')!;
    const engine = new CurveEngine(numbers);
    // Read right after the engine is made, before another module can add its memory to the list.
    const memory = memories.at(-1)!;
    // The highest byte is set to 1, so the number is at least 2^248 and less than 2^249. It is
    // thus never zero and stays below q, which is greater than 2^253 on this curve.
    const random = () => new Uint8Array(crypto.randomBytes(32)).fill(1, 31);
    const other = engine.publicKeyOf(random())!;
    // Both rounds work with different random numbers, so anything left of them would make the two
    // copies of the memory differ. Each round ends with the same call, `agree`, to make the copies
    // comparable.
    const [first, second] = [1, 2].map(() => {
      expect(engine.sign(random(), random(), random())).toBeDefined();
      expect(engine.agree(random(), other, random())).toBeDefined();
      // Latin-1 turns each byte into one character, so no difference gets lost.
      return Buffer.from(memory.buffer).toString('latin1');
    });
    // Compares to a boolean so that a failure does not print the whole memory.
    expect(first === second).toBe(true);
  });
});
