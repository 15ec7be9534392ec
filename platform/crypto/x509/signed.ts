import {
  BerError,
  Tag,
  bitStringOf,
  childrenOf,
  expectTag,
  oidOf,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { derBits, derSequence } from '../asn1/der';
import { equalBytes } from '../bytes';
import { signWith, signatureAlgorithmOf, type PrivateKey } from '../keys/privateKey';
import { createVerifier, type PublicKey } from '../keys/publicKey';

export interface AlgorithmIdentifier {
  readonly oid: string;
  /** DER of the parameters. Undefined if there are none or if they are NULL, which means the same. */
  readonly parameters?: Uint8Array;
}

/** The common part of certificates, CRLs and requests: the signed bytes (`tbs`) and the signature over them. */
export interface SignedPart {
  readonly tbs: Uint8Array;
  readonly signatureAlgorithm: AlgorithmIdentifier;
  readonly signature: Uint8Array;
}

export function readAlgorithm(value: BerValue | undefined): AlgorithmIdentifier {
  const [oid, parameters] = childrenOf(expectTag(value, Tag.sequence));
  const name = oidOf(expectTag(oid, Tag.oid));
  return parameters && parameters.tag !== Tag.null
    ? { oid: name, parameters: parameters.raw }
    : { oid: name };
}

const sameAlgorithm = (a: AlgorithmIdentifier, b: AlgorithmIdentifier): boolean =>
  a.oid === b.oid && (!a.parameters || !b.parameters || equalBytes(a.parameters, b.parameters));

export interface SignedStructure extends SignedPart {
  /** The fields inside `tbs`. */
  readonly fields: readonly BerValue[];
}

export function readSigned(der: Uint8Array): SignedStructure {
  const [tbs, algorithm, signature, ...rest] = childrenOf(readWhole(der, Tag.sequence));
  if (!tbs || rest.length > 0) throw new BerError('Not a signed structure');
  return {
    tbs: tbs.raw,
    fields: childrenOf(expectTag(tbs, Tag.sequence)),
    signatureAlgorithm: readAlgorithm(algorithm),
    signature: bitStringOf(expectTag(signature, Tag.bitString)),
  };
}

/** RFC 5280, 4.1.1.2: the algorithm is stored twice. Both must be the same, because the signature covers only the inner one. */
export function expectSameAlgorithm(signed: SignedPart, inner: BerValue | undefined): void {
  if (!sameAlgorithm(readAlgorithm(inner), signed.signatureAlgorithm)) {
    throw new BerError('The signature algorithms inside and outside differ');
  }
}

/** Whether the signature was made with `key`. Also false if the algorithm is not supported or does not fit the key. */
export function verifySigned(part: SignedPart, key: PublicKey): boolean {
  try {
    const verifier = createVerifier(key, part.signatureAlgorithm);
    verifier.update(part.tbs);
    return verifier.verify(part.signature);
  } catch {
    return false;
  }
}

/** Signs `tbs` and returns DER of the whole structure. */
export function signStructure(tbs: Uint8Array, key: PrivateKey): Uint8Array {
  return derSequence(tbs, signatureAlgorithmOf(key).der, derBits(signWith(key, tbs)));
}
