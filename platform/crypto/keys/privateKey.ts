import type { Curve } from '../algorithms/curves';
import type { HashName } from '../algorithms/hash';
import type { PublicKey } from './publicKey';

export type PrivateKey =
  | {
      readonly kind: 'zode';
      readonly curve: Curve;
      /** Little-endian number. */
      readonly value: Uint8Array;
      readonly publicPoint?: Uint8Array;
    }
  | { readonly kind: 'node'; readonly pkcs8: Uint8Array };

export function parsePkcs8(_der: Uint8Array): PrivateKey {
  throw new Error('not written yet');
}

export function encodePkcs8(_key: PrivateKey): Uint8Array {
  throw new Error('not written yet');
}

/** Signs a digest, or data that is hashed first. Ed25519 takes data only. */
export function signWith(
  _key: PrivateKey,
  _digestName: HashName,
  _input: { digest: Uint8Array } | { data: Uint8Array },
): Uint8Array {
  throw new Error('not written yet');
}

export function publicKeyOfPrivate(_key: PrivateKey): PublicKey {
  throw new Error('not written yet');
}

/** The algorithm that `signWith` signs by: its identifier, and the whole AlgorithmIdentifier for certificates. */
export function signatureAlgorithmOf(_key: PrivateKey): { oid: string; der: Uint8Array } {
  throw new Error('not written yet');
}
