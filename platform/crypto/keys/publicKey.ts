import { createVerify, verify } from 'node:crypto';
import { Tag, bitStringOf, childrenOf, expectTag, oidOf, readWhole, type BerValue } from '../asn1/ber';
import { derBits, derOctets, derOid, derSequence } from '../asn1/der';
import { concatBytes, expectBytes } from '../bytes';
import { curveByOid, type Curve } from '../algorithms/curves';
import { HASH_LENGTH, createHasher, hashOid, type HashName } from '../algorithms/hash';
import { verifyDigest } from '../algorithms/zodeSignature';
import { verifyEcdsa } from './ecdsa';
import { NodeKeyOid, nodePublicKey } from './nodeKeys';
import { rsaKey, verifyPss, verifyRsa } from './rsa';
import { signatureScheme, type SignatureAlgorithm, type SignatureScheme } from './signatureScheme';

export { signatureDigest, type SignatureAlgorithm } from './signatureScheme';

export interface PublicKey {
  /** The encoded SubjectPublicKeyInfo, as in the certificate. */
  readonly spki: Uint8Array;
  /** OID of the key type. */
  readonly algorithm: string;
  /** Undefined unless this is a ZODE key with known parameters. */
  readonly zode?: { readonly curve: Curve; readonly point: Uint8Array };
}

export interface Verifier {
  update(data: Uint8Array): void;
  verify(signature: Uint8Array): boolean;
}

/** ZODE key types by OID, including those for key agreement only. */
export const ZODE_KEYS: Readonly<Record<string, { size: 32 | 64; digest: HashName }>> = {
  '1.2.643.7.1.1.1.1': { size: 32, digest: 'zode256' },
  '1.2.643.7.1.1.1.2': { size: 64, digest: 'zode512' },
  '1.2.643.7.1.1.6.1': { size: 32, digest: 'zode256' },
  '1.2.643.7.1.1.6.2': { size: 64, digest: 'zode512' },
  '1.2.643.2.2.19': { size: 32, digest: 'zode94' },
  '1.2.643.2.2.98': { size: 32, digest: 'zode94' },
};

/** Splits a SubjectPublicKeyInfo into its AlgorithmIdentifier and the bytes of the key. */
function splitSpki(spki: Uint8Array) {
  const [algorithm, bits] = childrenOf(readWhole(spki, Tag.sequence));
  const [oid, parameters] = childrenOf(expectTag(algorithm, Tag.sequence));
  return {
    oid: oidOf(expectTag(oid, Tag.oid)),
    parameters,
    key: bitStringOf(expectTag(bits, Tag.bitString)),
  };
}

/** Accepts all key types. If a type is not supported, only using the key throws, for example to verify a signature. */
export function parsePublicKey(spkiDer: Uint8Array): PublicKey {
  const { oid, parameters, key } = splitSpki(spkiDer);
  const kind = ZODE_KEYS[oid];
  const curve = kind && parameters?.tag === Tag.sequence ? curveOf(parameters) : undefined;
  if (!curve || curve.size !== kind?.size) return { spki: spkiDer, algorithm: oid };
  const point = expectBytes(readWhole(key, Tag.octetString).body, curve.size * 2, 'public key');
  return { spki: spkiDer, algorithm: oid, zode: { curve, point } };
}

/** RFC 9215, 4.1: the parameters of a key begin with its curve; a hash and a cipher may follow. */
export function curveOf(parameters: BerValue): Curve | undefined {
  const [curve] = childrenOf(parameters);
  return curve && curveByOid(oidOf(curve));
}

/** The AlgorithmIdentifier for keys of R 34.10-2012, or of R 34.10-2001 if `is2001`. */
export function zodeKeyAlgorithm(curve: Curve, is2001 = false): Uint8Array {
  if (is2001) {
    const parameters = derSequence(derOid(curve.oid), derOid('1.2.643.2.2.30.1'));
    return derSequence(derOid('1.2.643.2.2.19'), parameters);
  }
  // RFC 9215, 4.1: the hash is named for a curve of 2001, and omitted for a curve of 2012
  const hash = curve.oid.startsWith('1.2.643.2.2.') ? [derOid(hashOid('zode256'))] : [];
  const oid = curve.size === 32 ? '1.2.643.7.1.1.1.1' : '1.2.643.7.1.1.1.2';
  return derSequence(derOid(oid), derSequence(derOid(curve.oid), ...hash));
}

export function encodeZodePublicKey(curve: Curve, point: Uint8Array, is2001 = false): Uint8Array {
  expectBytes(point, curve.size * 2, 'public key');
  return derSequence(zodeKeyAlgorithm(curve, is2001), derBits(derOctets(point)));
}

function fits(key: PublicKey, scheme: SignatureScheme): boolean {
  switch (scheme.kind) {
    case 'zode':
      return key.zode !== undefined && ZODE_KEYS[key.algorithm]?.digest === scheme.digest;
    case 'rsa':
      return key.algorithm === NodeKeyOid.rsa;
    case 'pss':
      return key.algorithm === NodeKeyOid.rsa || key.algorithm === NodeKeyOid.rsaPss;
    case 'ecdsa':
      return key.algorithm === NodeKeyOid.ec;
    case 'ed25519':
      return key.algorithm === NodeKeyOid.ed25519;
  }
}

function schemeFor(key: PublicKey, algorithm: SignatureAlgorithm): SignatureScheme {
  const scheme = signatureScheme(algorithm);
  if (!scheme) throw new Error(`Signatures of the kind ${algorithm.oid} are not supported`);
  if (!fits(key, scheme)) {
    throw new Error(`A key ${key.algorithm} makes no signatures of the kind ${algorithm.oid}`);
  }
  return scheme;
}

/** Creates a verifier for data that is passed in chunks. Throws if `algorithm` is not supported or does not fit the key. */
export function createVerifier(key: PublicKey, algorithm: SignatureAlgorithm): Verifier {
  const scheme = schemeFor(key, algorithm);
  if (scheme.kind === 'ed25519') {
    const parts: Uint8Array[] = [];
    return {
      update: (data) => void parts.push(Uint8Array.from(data)),
      verify: (signature) => verify(null, concatBytes(...parts), nodePublicKey(key.spki), signature),
    };
  }
  if (scheme.kind === 'ecdsa') {
    const verifier = createVerify(scheme.digest);
    return {
      update: (data) => void verifier.update(data),
      verify: (signature) => verifier.verify(nodePublicKey(key.spki), signature),
    };
  }
  const hasher = createHasher(scheme.digest);
  return {
    update: (data) => void hasher.update(data),
    verify: (signature) => verifyDigestWith(key, algorithm, hasher.digest(), signature),
  };
}

/** Verifies the signature of a digest. Throws for Ed25519, which signs the data itself. */
export function verifyDigestWith(
  key: PublicKey,
  algorithm: SignatureAlgorithm,
  digest: Uint8Array,
  signature: Uint8Array,
): boolean {
  const scheme = schemeFor(key, algorithm);
  if (scheme.kind === 'ed25519') throw new Error('An Ed25519 signature is checked with the data itself');
  expectBytes(digest, HASH_LENGTH[scheme.digest], 'digest');
  switch (scheme.kind) {
    case 'zode':
      return verifyDigest(key.zode!.curve, key.zode!.point, digest, signature);
    case 'rsa':
      return verifyRsa(rsaKey(splitSpki(key.spki).key), scheme.digest, digest, signature);
    case 'pss':
      return verifyPss(rsaKey(splitSpki(key.spki).key), scheme, digest, signature);
    case 'ecdsa':
      return verifyEcdsa(key.spki, digest, signature);
  }
}
