// Digests and signatures for document formats other than CMS, such as signed XML.
import { curveByOid } from '../algorithms/curves';
import { hashBytes, hashNameByOid } from '../algorithms/hash';
import { derInteger, derSequence } from '../asn1/der';
import { toHex } from '../bytes';
import { createVerifier, encodeZodePublicKey, parsePublicKey, signatureDigest } from '../keys/publicKey';
import { Certificate } from './certificate';

const ECDSA = '1.2.840.10045.4.';

/** Undefined if the hash is unknown or too weak for signatures. */
export function digestOf(data: Uint8Array, hashOid: string): Buffer | undefined {
  const name = hashNameByOid(hashOid);
  return name && name !== 'md5' ? Buffer.from(hashBytes(name, data)) : undefined;
}

export interface SignatureValue {
  readonly data: Uint8Array;
  /** An ECDSA signature is not DER here, but its two numbers one after the other. */
  readonly signature: Uint8Array;
  /** OID of a signature algorithm that includes the hash. */
  readonly algorithm: string;
}

/**
 * Whether the signature was made with `key`, which is a certificate or DER of a SubjectPublicKeyInfo. False if the key does not
 * fit the algorithm.
 */
export function isSignedWith(
  key: Certificate | Uint8Array,
  { data, signature, algorithm }: SignatureValue,
): boolean {
  if (signatureDigest(algorithm) === 'md5') return false;
  try {
    const publicKey = key instanceof Certificate ? key.data.publicKey : parsePublicKey(key);
    const verifier = createVerifier(publicKey, { oid: algorithm });
    verifier.update(data);
    return verifier.verify(algorithm.startsWith(ECDSA) ? numberPair(signature) : signature);
  } catch {
    return false;
  }
}

/** Converts an ECDSA signature to the DER form that `verify` expects. */
function numberPair(signature: Uint8Array): Uint8Array {
  const half = signature.length / 2;
  const numbers = [signature.subarray(0, half), signature.subarray(half)];
  return derSequence(...numbers.map((bytes) => derInteger(BigInt(`0x${toHex(bytes)}`))));
}

/** Returns DER of the SubjectPublicKeyInfo for a curve and a point. Undefined if the curve is unknown or does not fit `point`. */
export function zodePublicKey(
  curveOid: string,
  point: Uint8Array,
  keyAlgorithm: string,
): Uint8Array | undefined {
  const curve = curveByOid(curveOid);
  if (!curve || point.length !== 2 * curve.size) return undefined;
  return encodeZodePublicKey(curve, point, keyAlgorithm === '1.2.643.2.2.19');
}
