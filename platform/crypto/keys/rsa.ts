import { constants, createPublicKey, publicDecrypt, type KeyObject } from 'node:crypto';
import { derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { concatBytes, equalBytes } from '../bytes';
import { HASH_LENGTH, hashBytes, hashOid, type HashName } from '../algorithms/hash';

/** RFC 8017, 9.2: the DigestInfo inside a PKCS#1 v1.5 signature. */
export const digestInfo = (name: HashName, digest: Uint8Array): Uint8Array =>
  derSequence(derSequence(derOid(hashOid(name)), derNull()), derOctets(digest));

export const rsaKey = (pkcs1: Uint8Array): KeyObject =>
  createPublicKey({ key: Buffer.from(pkcs1), format: 'der', type: 'pkcs1' });

/** Decrypts the signature with the public key. Returns undefined if its size or its padding is wrong. */
function open(key: KeyObject, signature: Uint8Array, padding: number): Uint8Array | undefined {
  try {
    return publicDecrypt({ key, padding }, signature);
  } catch {
    return undefined;
  }
}

export function verifyRsa(
  key: KeyObject,
  name: HashName,
  digest: Uint8Array,
  signature: Uint8Array,
): boolean {
  const opened = open(key, signature, constants.RSA_PKCS1_PADDING);
  return opened !== undefined && equalBytes(opened, digestInfo(name, digest));
}

/** RFC 8017, B.2.1: the mask generation function MGF1. */
function mask(name: HashName, seed: Uint8Array, length: number): Uint8Array {
  const parts: Uint8Array[] = [];
  for (let i = 0; i * HASH_LENGTH[name] < length; i++) {
    parts.push(hashBytes(name, seed, Uint8Array.of(i >>> 24, i >>> 16, i >>> 8, i)));
  }
  return concatBytes(...parts).subarray(0, length);
}

export interface PssParameters {
  readonly digest: HashName;
  readonly maskDigest: HashName;
  readonly saltLength: number;
}

/** RFC 8017, 9.1.2: unmasks the salt, hashes it with the digest, and compares the result with the hash in the signature. */
export function verifyPss(
  key: KeyObject,
  { digest: name, maskDigest, saltLength }: PssParameters,
  digest: Uint8Array,
  signature: Uint8Array,
): boolean {
  const opened = open(key, signature, constants.RSA_NO_PADDING);
  const bits = (key.asymmetricKeyDetails?.modulusLength ?? 0) - 1;
  if (!opened || bits <= 0) return false;
  // With a modulus of 8n + 1 bits, the first byte is unused
  const unused = opened.length - Math.ceil(bits / 8);
  if (unused > 0 && opened[0] !== 0) return false;
  const encoded = opened.subarray(unused);
  const dataLength = encoded.length - HASH_LENGTH[name] - 1;
  const zeros = dataLength - saltLength - 1;
  if (saltLength < 0 || zeros < 0 || encoded.at(-1) !== 0xbc) return false;
  const hash = encoded.subarray(dataLength, -1);
  const topBits = 0xff >> (encoded.length * 8 - bits);
  if ((encoded[0]! & ~topBits) !== 0) return false;
  const stretched = mask(maskDigest, hash, dataLength);
  const data = encoded.subarray(0, dataLength).map((byte, i) => byte ^ stretched[i]!);
  data[0]! &= topBits;
  if (data.subarray(0, zeros).some((byte) => byte !== 0) || data[zeros] !== 1) return false;
  return equalBytes(hash, hashBytes(name, new Uint8Array(8), digest, data.subarray(zeros + 1)));
}
