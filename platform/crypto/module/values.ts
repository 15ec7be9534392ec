// Digests and signatures that stand alone, in documents with a format of their own.
import { curveByOid } from '../algorithms/curves';
import { hashBytes, hashNameByOid } from '../algorithms/hash';
import { derInteger, derSequence } from '../asn1/der';
import { toHex } from '../bytes';
import { createVerifier, encodeZodePublicKey, parsePublicKey, signatureDigest } from '../keys/publicKey';
import { Certificate } from './certificate';

const ECDSA = '1.2.840.10045.4.';

/** Undefined for a hash that is not known or too weak for signatures. */
export function digestOf(data: Uint8Array, hashOid: string): Buffer | undefined {
  const name = hashNameByOid(hashOid);
  return name && name !== 'md5' ? Buffer.from(hashBytes(name, data)) : undefined;
}

export interface SignatureValue {
  readonly data: Uint8Array;
  /** The two numbers of an ECDSA signature stand one behind the other. */
  readonly signature: Uint8Array;
  /** Identifier of an algorithm that names its hash as well. */
  readonly algorithm: string;
}

/** Whether the key (a certificate's, or a SubjectPublicKeyInfo) made the signature; false for a key of another kind. */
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

/** The form in which ECDSA signatures are checked. */
function numberPair(signature: Uint8Array): Uint8Array {
  const half = signature.length / 2;
  const numbers = [signature.subarray(0, half), signature.subarray(half)];
  return derSequence(...numbers.map((bytes) => derInteger(BigInt(`0x${toHex(bytes)}`))));
}

/** The SubjectPublicKeyInfo of a ZODE key given by its curve and point; undefined for an unknown curve. */
export function zodePublicKey(
  curveOid: string,
  point: Uint8Array,
  keyAlgorithm: string,
): Uint8Array | undefined {
  const curve = curveByOid(curveOid);
  if (!curve || point.length !== 2 * curve.size) return undefined;
  return encodeZodePublicKey(curve, point, keyAlgorithm === '1.2.643.2.2.19');
}
