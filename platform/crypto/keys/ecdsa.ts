import { p256, p384, p521 } from '@noble/curves/nist.js';
import { oidOf, type BerValue } from '../asn1/ber';

const CURVES: Readonly<Record<string, typeof p256>> = {
  '1.2.840.10045.3.1.7': p256,
  '1.3.132.0.34': p384,
  '1.3.132.0.35': p521,
};

/** Checks an ECDSA signature over a digest, which `node:crypto` cannot: it takes only the data. */
export function verifyEcdsa(
  key: { readonly parameters?: BerValue; readonly key: Uint8Array },
  digest: Uint8Array,
  signature: Uint8Array,
): boolean {
  const curve = key.parameters && CURVES[oidOf(key.parameters)];
  if (!curve) throw new Error('An EC key on a curve that is not supported');
  try {
    return curve.verify(signature, digest, key.key, { prehash: false, lowS: false, format: 'der' });
  } catch {
    return false;
  }
}
