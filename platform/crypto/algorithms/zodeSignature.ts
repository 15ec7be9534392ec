import { createHash, randomBytes } from 'node:crypto';
import { concatBytes, expectBytes } from '../bytes';
import { curveEngine } from './curveEngine';
import type { Curve } from './curves';

/** Private keys are little-endian numbers, as in key files. */
function expectPrivateKey(curve: Curve, privateKey: Uint8Array): void {
  expectBytes(privateKey, curve.size, 'private key');
  if (!curveEngine(curve.numbers).isPrivateKey(privateKey)) {
    throw new RangeError('The private key is out of range');
  }
}

export function generatePrivateKey(curve: Curve): Uint8Array {
  for (;;) {
    const key = new Uint8Array(randomBytes(curve.size));
    if (curveEngine(curve.numbers).isPrivateKey(key)) return key;
  }
}

/** Returns the public key in the form used in certificates: x and y, both little-endian. */
export function publicKeyOf(curve: Curve, privateKey: Uint8Array): Uint8Array {
  expectPrivateKey(curve, privateKey);
  return curveEngine(curve.numbers).publicKeyOf(privateKey)!;
}

/** False for points that are not on the curve or not in the subgroup of the base point. */
export const isPublicKey = (curve: Curve, point: Uint8Array): boolean =>
  point.length === 2 * curve.size && curveEngine(curve.numbers).isPublicKey(point);

/**
 * Hashes random bytes together with key and digest, so that the nonce is secret even if the random generator is weak. Two
 * digests signed with the same nonce would reveal the private key.
 */
function newNonce(curve: Curve, privateKey: Uint8Array, digest: Uint8Array, attempt: number): Uint8Array {
  const hash = createHash('sha512')
    .update(randomBytes(64))
    .update(Uint8Array.of(attempt))
    .update(privateKey)
    .update(digest)
    .digest();
  const nonce = new Uint8Array(hash.subarray(0, curve.size));
  hash.fill(0);
  return nonce;
}

/** The signature is s followed by r, both big-endian. */
export function signDigest(curve: Curve, privateKey: Uint8Array, digest: Uint8Array): Uint8Array {
  expectPrivateKey(curve, privateKey);
  expectBytes(digest, curve.size, 'digest');
  for (let attempt = 0; ; attempt++) {
    const nonce = newNonce(curve, privateKey, digest, attempt);
    const signature = curveEngine(curve.numbers).sign(privateKey, digest, nonce);
    nonce.fill(0);
    if (signature) return concatBytes(signature.s.reverse(), signature.r.reverse());
  }
}

/** Also returns false if the public key is not on the curve. */
export function verifyDigest(
  curve: Curve,
  publicKey: Uint8Array,
  digest: Uint8Array,
  signature: Uint8Array,
): boolean {
  expectBytes(digest, curve.size, 'digest');
  if (publicKey.length !== 2 * curve.size || signature.length !== 2 * curve.size) return false;
  // Copies, because `slice` of a Buffer is a view and `reverse` would change the caller's bytes.
  const s = Uint8Array.from(signature.subarray(0, curve.size)).reverse();
  const r = Uint8Array.from(signature.subarray(curve.size)).reverse();
  return curveEngine(curve.numbers).verify({ point: publicKey, digest, r, s });
}
