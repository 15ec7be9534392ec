import { constants, createPublicKey, privateEncrypt, sign } from 'node:crypto';
import {
  BerError,
  Tag,
  childrenOf,
  expectTag,
  integerOf,
  octetStringOf,
  oidOf,
  readWhole,
} from '../asn1/ber';
import { derInteger, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { expectBytes, toLittleEndian } from '../bytes';
import type { Curve } from '../algorithms/curves';
import { HASH_LENGTH, hashBytes, type HashName } from '../algorithms/hash';
import { publicKeyOf, signDigest } from '../algorithms/zodeSignature';
import { NodeKeyOid, nodePrivateKey } from './nodeKeys';
import {
  ZODE_KEYS,
  curveOf,
  encodeZodePublicKey,
  parsePublicKey,
  zodeKeyAlgorithm,
  type PublicKey,
} from './publicKey';
import { digestInfo } from './rsa';

export type PrivateKey =
  | {
      readonly kind: 'zode';
      readonly curve: Curve;
      /** Little-endian number. */
      readonly value: Uint8Array;
      /** A key of R 34.10-2001, which still decrypts old letters but makes no new signatures. */
      readonly is2001?: boolean;
    }
  | { readonly kind: 'node'; readonly pkcs8: Uint8Array };

const fromLittleEndian = (bytes: Uint8Array): bigint =>
  BigInt(`0x${Buffer.from(bytes).reverse().toString('hex')}`);

/**
 * Reads all encodings in use: the bytes themselves, a nested octet string, an INTEGER, or a masked key followed by its
 * masks, where the product of all these numbers modulo q is the key.
 */
function readZodeValue(bytes: Uint8Array, curve: Curve): Uint8Array {
  const { q } = curve.numbers;
  if (bytes.length > 0 && bytes.length % curve.size === 0) {
    if (bytes.length === curve.size) return Uint8Array.from(bytes);
    let product = 1n;
    for (let at = 0; at < bytes.length; at += curve.size) {
      product = (product * fromLittleEndian(bytes.subarray(at, at + curve.size))) % q;
    }
    return toLittleEndian(product, curve.size);
  }
  if (bytes[0] === Tag.octetString) return readZodeValue(readWhole(bytes, Tag.octetString).body, curve);
  const value = integerOf(readWhole(bytes, Tag.integer));
  if (value <= 0n || value >= q) throw new BerError('The private key is out of range');
  return toLittleEndian(value, curve.size);
}

/** Reads a PrivateKeyInfo that is not encrypted. */
export function parsePkcs8(der: Uint8Array): PrivateKey {
  const [version, algorithm, octets] = childrenOf(readWhole(der, Tag.sequence));
  expectTag(version, Tag.integer);
  const [oid, parameters] = childrenOf(expectTag(algorithm, Tag.sequence));
  const kind = ZODE_KEYS[oidOf(expectTag(oid, Tag.oid))];
  if (!kind) {
    const key: PrivateKey = { kind: 'node', pkcs8: Uint8Array.from(der) };
    nodeKind(key);
    return key;
  }
  const curve = curveOf(expectTag(parameters, Tag.sequence));
  if (curve?.size !== kind.size) throw new BerError('A private key with unknown parameters');
  const value = readZodeValue(octetStringOf(octets), curve);
  const number = fromLittleEndian(value);
  if (number === 0n || number >= curve.numbers.q) throw new BerError('The private key is out of range');
  return { kind: 'zode', curve, value, ...(kind.digest === 'zode94' ? { is2001: true } : {}) };
}

export function encodePkcs8(key: PrivateKey): Uint8Array {
  if (key.kind === 'node') return key.pkcs8;
  return derSequence(derInteger(0), zodeKeyAlgorithm(key.curve, key.is2001), derOctets(key.value));
}

type NodeKey = Extract<PrivateKey, { kind: 'node' }>;

interface Signing {
  readonly digest: HashName;
  readonly oid: string;
  readonly parameters?: Uint8Array;
}

const EC_SIGNING: Readonly<Record<string, Signing>> = {
  secp384r1: { digest: 'sha384', oid: '1.2.840.10045.4.3.3' },
  secp521r1: { digest: 'sha512', oid: '1.2.840.10045.4.3.4' },
};

function nodeKind(key: NodeKey): Signing {
  const { asymmetricKeyType, asymmetricKeyDetails } = nodePrivateKey(key.pkcs8);
  switch (asymmetricKeyType) {
    case 'rsa':
      return { digest: 'sha256', oid: '1.2.840.113549.1.1.11', parameters: derNull() };
    case 'ec':
      return (
        EC_SIGNING[asymmetricKeyDetails?.namedCurve ?? ''] ?? { digest: 'sha256', oid: '1.2.840.10045.4.3.2' }
      );
    case 'ed25519':
      // RFC 8419, 3.1: with Ed25519, the digest of the content is made with SHA-512
      return { digest: 'sha512', oid: NodeKeyOid.ed25519 };
    default:
      throw new Error(`Закрытые ключи вида ${asymmetricKeyType} не поддерживаются`);
  }
}

function signingOf(key: PrivateKey): Signing {
  if (key.kind === 'node') return nodeKind(key);
  if (key.is2001) throw new Error('Keys of R 34.10-2001 make no signatures any more');
  return key.curve.size === 32
    ? { digest: 'zode256', oid: '1.2.643.7.1.1.3.2' }
    : { digest: 'zode512', oid: '1.2.643.7.1.1.3.3' };
}

/** The hash algorithm for signatures with this key. */
export const digestNameOf = (key: PrivateKey): HashName => signingOf(key).digest;

/** The key's signature algorithm: its OID, and the encoded AlgorithmIdentifier. */
export function signatureAlgorithmOf(key: PrivateKey): { oid: string; der: Uint8Array } {
  const { oid, parameters } = signingOf(key);
  return { oid, der: derSequence(derOid(oid), ...(parameters ? [parameters] : [])) };
}

/** Signs data. It is hashed with `digestNameOf(key)` first, except for Ed25519, which signs the data itself. */
export function signWith(key: PrivateKey, data: Uint8Array): Uint8Array {
  const { digest, oid } = signingOf(key);
  if (key.kind === 'zode') return signDigest(key.curve, key.value, hashBytes(digest, data));
  return new Uint8Array(sign(oid === NodeKeyOid.ed25519 ? null : digest, data, nodePrivateKey(key.pkcs8)));
}

/** Signs a digest made with `digestNameOf(key)`. Throws if `key` is not ZODE or RSA: others sign only the data itself. */
export function signDigestWith(key: PrivateKey, digest: Uint8Array): Uint8Array {
  const name = digestNameOf(key);
  expectBytes(digest, HASH_LENGTH[name], 'digest');
  if (key.kind === 'zode') return signDigest(key.curve, key.value, digest);
  const secret = nodePrivateKey(key.pkcs8);
  if (secret.asymmetricKeyType !== 'rsa') throw new Error('This key signs only data, not a digest');
  const padding = constants.RSA_PKCS1_PADDING;
  return new Uint8Array(privateEncrypt({ key: secret, padding }, digestInfo(name, digest)));
}

export function publicKeyOfPrivate(key: PrivateKey): PublicKey {
  const spki =
    key.kind === 'zode'
      ? encodeZodePublicKey(key.curve, publicKeyOf(key.curve, key.value), key.is2001)
      : createPublicKey(nodePrivateKey(key.pkcs8)).export({ format: 'der', type: 'spki' });
  return parsePublicKey(new Uint8Array(spki));
}
