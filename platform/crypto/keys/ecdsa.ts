/*
 * Checks an ECDSA signature over a ready digest with the curve engine, which is given its numbers
 * in little-endian order. `node:crypto` only takes the point out of the SPKI; r and s come from
 * the DER of the signature, and the big-endian point and digest are reversed. A signature that is
 * malformed or out of range gives false, while a key on a curve outside the table throws.
 */
import { Tag, childrenOf, integerOf, readWhole } from '../asn1/ber';
import { concatBytes, toLittleEndian } from '../bytes';
import { curveEngine } from '../algorithms/curveEngine';
import type { CurveNumbers } from '../algorithms/curves';
import { nodePublicKey } from './nodeKeys';

// FIPS 186-4, D.1.2; all three have a = -3
const P256 = 2n ** 256n - 2n ** 224n + 2n ** 192n + 2n ** 96n - 1n;
const P384 = 2n ** 384n - 2n ** 128n - 2n ** 96n + 2n ** 32n - 1n;
const P521 = 2n ** 521n - 1n;
/**
 * The names are those of `crv` in a JWK, by which `verifyEcdsa` finds the curve. `a` is written as
 * p - 3 to keep it between 0 and p - 1.
 */
const CURVES: Readonly<Record<string, CurveNumbers>> = {
  'P-256': {
    p: P256,
    a: P256 - 3n,
    b: 0x5ac635d8aa3a93e7b3ebbd55769886bc651d06b0cc53b0f63bce3c3e27d2604bn,
    q: 0xffffffff00000000ffffffffffffffffbce6faada7179e84f3b9cac2fc632551n,
    x: 0x6b17d1f2e12c4247f8bce6e563a440f277037d812deb33a0f4a13945d898c296n,
    y: 0x4fe342e2fe1a7f9b8ee7eb4a7c0f9e162bce33576b315ececbb6406837bf51f5n,
    cofactor: 1,
  },
  'P-384': {
    p: P384,
    a: P384 - 3n,
    b: 0xb3312fa7e23ee7e4988e056be3f82d19181d9c6efe8141120314088f5013875ac656398d8a2ed19d2a85c8edd3ec2aefn,
    q: 0xffffffffffffffffffffffffffffffffffffffffffffffffc7634d81f4372ddf581a0db248b0a77aecec196accc52973n,
    x: 0xaa87ca22be8b05378eb1c71ef320ad746e1d3b628ba79b9859f741e082542a385502f25dbf55296c3a545e3872760ab7n,
    y: 0x3617de4a96262c6f5d9e98bf9292dc29f8f41dbd289a147ce9da3113b5f0b8c00a60b1ce1d7e819d7a431d7c90ea0e5fn,
    cofactor: 1,
  },
  'P-521': {
    p: P521,
    a: P521 - 3n,
    b: 0x51953eb9618e1c9a1f929a21a0b68540eea2da725b99b315f3b8b489918ef109e156193951ec7e937b1652c0bd3bb1bf073573df883d2c34f1ef451fd46b503f00n,
    q: 0x1fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffa51868783bf2f966b7fcc0148f709a5d03bb5c9b8899c47aebb6fb71e91386409n,
    x: 0xc6858e06b70404e9cd9e3ecb662395b4429c648139053fb521f828af606b4d3dbaa14b5e77efe75928fe1dc127a2ffa8de3348b3c1856a429bf97e7e31c2e5bd66n,
    y: 0x11839296a789a3bc0045c8a5fb42c7d1bd998f54449579b446817afbd17273e662c97ee72995ef42640c550b9013fad0761353c7086a272c24088be94769fd16650n,
    cofactor: 1,
  },
};

/** Verifies an ECDSA signature of a digest. `node:crypto` can do this only with the signed data itself. */
export function verifyEcdsa(spki: Uint8Array, digest: Uint8Array, signature: Uint8Array): boolean {
  const { crv, x, y } = nodePublicKey(spki).export({ format: 'jwk' });
  const curve = CURVES[crv ?? ''];
  // An RSA key has no `crv` and an Ed25519 key has one that is not in the table, so both end here.
  if (!curve || !x || !y) throw new Error('An EC key on a curve that is not supported');
  const coordinate = (text: string) => new Uint8Array(Buffer.from(text, 'base64url')).reverse();
  const point = concatBytes(coordinate(x), coordinate(y));
  // Bytes in one coordinate: 32, 48 or 66. The digest is cut to the same size: with P-256, a
  // SHA-512 digest keeps 32 of its 64 bytes; with P-521, all 64.
  const size = point.length / 2;
  let numbers: bigint[];
  try {
    numbers = childrenOf(readWhole(signature, Tag.sequence)).map(integerOf);
  } catch {
    return false;
  }
  const [r, s, ...rest] = numbers;
  // `!r` and `!s` catch zero as well as a missing number. Both must lie between 1 and q - 1, which
  // also lets them fit into `size` bytes below.
  if (!r || !s || rest.length > 0 || r < 0n || s < 0n || r >= curve.q || s >= curve.q) return false;
  // FIPS 186-4, 6.4: if the digest is longer than the key, only its leftmost bits count
  const e = Uint8Array.from(digest.subarray(0, size)).reverse();
  const numbersOf = { digest: e, r: toLittleEndian(r, size), s: toLittleEndian(s, size) };
  return curveEngine(curve).verify({ point, ...numbersOf, isEcdsa: true });
}
