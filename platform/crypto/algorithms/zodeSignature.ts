import { randomBytes } from 'node:crypto';
import { weierstrass, type WeierstrassPoint } from '@noble/curves/abstract/weierstrass.js';
import { concatBytes, expectBytes } from '../bytes';
import type { Curve, CurveNumbers } from './curves';

const pointsOf = new Map<CurveNumbers, ReturnType<typeof weierstrass<bigint>>>();

function points(curve: Curve) {
  let found = pointsOf.get(curve.numbers);
  if (!found) {
    const { p, a, b, q, x, y, cofactor } = curve.numbers;
    found = weierstrass({ p, n: q, h: BigInt(cofactor), a, b, Gx: x, Gy: y });
    pointsOf.set(curve.numbers, found);
  }
  return found;
}

const bigEndian = (bytes: Uint8Array): bigint => BigInt(`0x${Buffer.from(bytes).toString('hex') || '0'}`);
const littleEndian = (bytes: Uint8Array): bigint => bigEndian(Uint8Array.from(bytes).reverse());
const toBigEndian = (value: bigint, size: number): Uint8Array =>
  new Uint8Array(Buffer.from(value.toString(16).padStart(size * 2, '0'), 'hex'));

const encodePoint = (curve: Curve, point: WeierstrassPoint<bigint>): Uint8Array =>
  concatBytes(toBigEndian(point.x, curve.size).reverse(), toBigEndian(point.y, curve.size).reverse());

function decodePoint(curve: Curve, bytes: Uint8Array): WeierstrassPoint<bigint> {
  expectBytes(bytes, curve.size * 2, 'public key');
  const x = littleEndian(bytes.subarray(0, curve.size));
  const y = littleEndian(bytes.subarray(curve.size));
  const point = points(curve).fromAffine({ x, y });
  point.assertValidity();
  return point;
}

function privateNumber(curve: Curve, privateKey: Uint8Array): bigint {
  const value = littleEndian(expectBytes(privateKey, curve.size, 'private key'));
  if (value === 0n || value >= curve.numbers.q) throw new RangeError('The private key is out of range');
  return value;
}

/** A new private key: a little-endian number, as it stands in key files. */
export function generatePrivateKey(curve: Curve): Uint8Array {
  for (;;) {
    const bytes = new Uint8Array(randomBytes(curve.size));
    const value = littleEndian(bytes);
    if (value > 0n && value < curve.numbers.q) return bytes;
  }
}

/** The public key as it stands in certificates: both coordinates, little-endian. */
export const publicKeyOf = (curve: Curve, privateKey: Uint8Array): Uint8Array =>
  encodePoint(curve, points(curve).BASE.multiply(privateNumber(curve, privateKey)));

/** Throws for a public key of another length, outside the curve, or outside the group of its base point. */
export function checkPublicKey(curve: Curve, publicKey: Uint8Array): void {
  decodePoint(curve, publicKey);
}

/** The scalar multiple of a public key, in the form of public keys. */
export function multiplyPoint(curve: Curve, publicKey: Uint8Array, scalar: bigint): Uint8Array {
  return encodePoint(curve, decodePoint(curve, publicKey).multiply(scalar));
}

function digestNumber(curve: Curve, digest: Uint8Array): bigint {
  return littleEndian(expectBytes(digest, curve.size, 'digest')) % curve.numbers.q || 1n;
}

/** The signature is s and r, both big-endian. */
export function signDigest(curve: Curve, privateKey: Uint8Array, digest: Uint8Array): Uint8Array {
  const { q } = curve.numbers;
  const d = privateNumber(curve, privateKey);
  const e = digestNumber(curve, digest);
  for (;;) {
    const k = littleEndian(generatePrivateKey(curve));
    const r = points(curve).BASE.multiply(k).x % q;
    const s = (r * d + k * e) % q;
    if (r !== 0n && s !== 0n) return concatBytes(toBigEndian(s, curve.size), toBigEndian(r, curve.size));
  }
}

export function verifyDigest(
  curve: Curve,
  publicKey: Uint8Array,
  digest: Uint8Array,
  signature: Uint8Array,
): boolean {
  const { q } = curve.numbers;
  const key = decodePoint(curve, publicKey);
  const e = digestNumber(curve, digest);
  if (signature.length !== curve.size * 2) return false;
  const s = bigEndian(signature.subarray(0, curve.size));
  const r = bigEndian(signature.subarray(curve.size));
  if (s === 0n || r === 0n || s >= q || r >= q) return false;
  const v = points(curve).Fn.inv(e);
  const point = points(curve).BASE.mulAddUnsafe((s * v) % q, key, ((q - r) * v) % q);
  return !point.is0() && point.x % q === r;
}
