import type { Curve } from '../algorithms/curves';
import type { HashName } from '../algorithms/hash';

export interface PublicKey {
  /** The SubjectPublicKeyInfo as it stands in the certificate. */
  readonly spki: Uint8Array;
  /** OID of the key's kind. */
  readonly algorithm: string;
  readonly zode?: { readonly curve: Curve; readonly point: Uint8Array };
}

/** How a signature was made, as certificates and signers name it. */
export interface SignatureAlgorithm {
  readonly oid: string;
  /** The parameters' whole encoding, when there are any. */
  readonly parameters?: Uint8Array;
  /** Tells the hash where the identifier leaves it open (a signer that names the key's algorithm alone). */
  readonly digest?: HashName;
}

export interface Verifier {
  update(data: Uint8Array): void;
  verify(signature: Uint8Array): boolean;
}

export function parsePublicKey(_spkiDer: Uint8Array): PublicKey {
  throw new Error('not written yet');
}

export function encodeZodePublicKey(_curve: Curve, _point: Uint8Array): Uint8Array {
  throw new Error('not written yet');
}

/** Takes the signed data piece by piece. Throws when key and algorithm do not belong together. */
export function createVerifier(_key: PublicKey, _algorithm: SignatureAlgorithm): Verifier {
  throw new Error('not written yet');
}

/** Checks a signature when the digest is known already; Ed25519 signs the data itself and cannot be checked so. */
export function verifyDigestWith(
  _key: PublicKey,
  _algorithm: SignatureAlgorithm,
  _digest: Uint8Array,
  _signature: Uint8Array,
): boolean {
  throw new Error('not written yet');
}

/** The hash that a signature algorithm implies, if its identifier alone tells. */
export function signatureDigest(_algorithmOid: string): HashName | undefined {
  throw new Error('not written yet');
}
