/*
 * Decrypts and encrypts data under a password. Decryption picks an old PKCS#12 scheme or PBES2 by
 * OID, derives the key, decrypts as far as the data allows, and then judges the password by the
 * start of the result: it must look like one DER structure of a fitting length. Nothing is
 * authenticated here, so that check is what separates a wrong password (undefined) from damage
 * (`BerError`). Encryption writes PBES2 only, in a layout that the decryption path reads back.
 */
import { createDecipheriv, randomBytes, scryptSync } from 'node:crypto';
import { hmacHashByOid, pbkdf2 } from '../algorithms/derive';
import type { HashName } from '../algorithms/hash';
import {
  BerError,
  Tag,
  childrenOf,
  expectTag,
  integerOf,
  octetStringOf,
  readBer,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { derInteger, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { concatBytes } from '../bytes';
import {
  contentKeyLength,
  newContentCipher,
  startDecryption,
  type ContentCipher,
} from '../cms/contentCiphers';
import { readAlgorithm, type AlgorithmIdentifier } from '../x509/signed';
import { KeyUse, pkcs12Key, type Password, type WorkLimit } from './password';
import { decryptRc2 } from './rc2';

const PBES2 = '1.2.840.113549.1.5.13';
const PBKDF2 = '1.2.840.113549.1.5.12';
const SCRYPT = '1.3.6.1.4.1.11591.4.11';
const HMAC_SHA1 = '1.2.840.113549.2.7';

/** RFC 7292, C: SHA-1 with triple DES or RC2, keys of two lengths each. */
const OLD_SCHEMES: Readonly<Record<string, { cipher: '3des' | 'rc2'; keyLength: number }>> = {
  '1.2.840.113549.1.12.1.3': { cipher: '3des', keyLength: 24 },
  '1.2.840.113549.1.12.1.4': { cipher: '3des', keyLength: 16 },
  '1.2.840.113549.1.12.1.5': { cipher: 'rc2', keyLength: 16 },
  '1.2.840.113549.1.12.1.6': { cipher: 'rc2', keyLength: 5 },
};

/**
 * `whole` is false if the length is wrong or, except for RC2, the padding. Then the password is wrong, or the end of the data is
 * damaged.
 */
interface Decrypted {
  readonly plain: Uint8Array;
  readonly whole: boolean;
}

interface Decryptor {
  update(data: Uint8Array): Uint8Array;
  final(): Uint8Array;
}

/**
 * Keeps what was decrypted when `final` fails. A cipher with padding holds back its last block
 * until then, so `plain` may lack it, but `contentsOf` can still judge the start.
 */
function runToEnd(cipher: Decryptor, data: Uint8Array): Decrypted {
  const start = cipher.update(data);
  try {
    return { plain: concatBytes(start, cipher.final()), whole: true };
  } catch {
    return { plain: start, whole: false };
  }
}

function decryptOld(
  scheme: { cipher: '3des' | 'rc2'; keyLength: number },
  parameters: Uint8Array,
  data: Uint8Array,
  password: Password,
  limit: WorkLimit,
): Decrypted {
  const [salt, iterations] = childrenOf(readWhole(parameters, Tag.sequence));
  const common = {
    hash: 'sha1' as const,
    password,
    salt: octetStringOf(salt),
    iterations: limit.spend(integerOf(expectTag(iterations, Tag.integer)), 'sha1', 'repeatedHash'),
  };
  const key = pkcs12Key({ ...common, use: KeyUse.key, length: scheme.keyLength });
  const iv = pkcs12Key({ ...common, use: KeyUse.iv, length: 8 });
  if (scheme.cipher === 'rc2') {
    return {
      plain: decryptRc2({ key, effectiveBits: key.length * 8, iv, data }),
      whole: data.length % 8 === 0,
    };
  }
  // Node wants 24 bytes here. A 16-byte key is extended with its own first 8 bytes, which is
  // two-key triple DES; a 24-byte key comes out unchanged.
  return runToEnd(createDecipheriv('des-ede3-cbc', concatBytes(key, key).subarray(0, 24), iv), data);
}

/** RFC 8018, A.2 (PBKDF2) and RFC 7914, 7 (scrypt). */
function deriveKey(
  algorithm: AlgorithmIdentifier,
  length: number,
  password: Password,
  limit: WorkLimit,
): Uint8Array {
  const fields = childrenOf(readWhole(algorithm.parameters ?? new Uint8Array(), Tag.sequence));
  const salt = octetStringOf(fields[0]);
  // The work factors come first among the integers. A key length that may follow them is ignored,
  // because `length` comes from the cipher.
  const numbers = fields.filter(({ tag }) => tag === Tag.integer).map(integerOf);
  if (algorithm.oid === SCRYPT) {
    const [N = 0, r = 0, p = 0] = numbers.map(Number);
    // scrypt is not charged to `limit`, so this product bounds it: 16384 · 8 · 1 = 131072 passes.
    // The negated comparison also refuses NaN. At the bound, scrypt needs about 128 MiB, more than
    // Node's default `maxmem` of 32 MiB.
    if (!(N * r * p <= 1 << 20)) throw new BerError('The file asks for too much work on its password');
    return new Uint8Array(scryptSync(password.utf8, salt, length, { N, r, p, maxmem: 1 << 28 }));
  }
  if (algorithm.oid !== PBKDF2) throw new BerError(`The key derivation ${algorithm.oid} is not supported`);
  const prf = fields.find(({ tag }) => tag === Tag.sequence);
  const oid = prf ? readAlgorithm(prf).oid : HMAC_SHA1;
  const hash = hmacHashByOid(oid);
  if (!hash) throw new BerError(`The key derivation with ${oid} is not supported`);
  return pbkdf2(hash, password.utf8, salt, limit.spend(numbers[0] ?? 0n, hash, 'pbkdf2'), length);
}

function decryptPbes2(
  parameters: Uint8Array,
  data: Uint8Array,
  password: Password,
  limit: WorkLimit,
): Decrypted {
  const [derivation, encryption] = childrenOf(readWhole(parameters, Tag.sequence)).map(readAlgorithm);
  if (!derivation || !encryption) throw new BerError('An encryption without its algorithms');
  const key = deriveKey(derivation, contentKeyLength(encryption.oid), password, limit);
  const stream = startDecryption(encryption, key);
  // The adapter lets `runToEnd` keep the start of the text if the stream fails at its end.
  const plain = runToEnd({ update: (part) => stream.update(part), final: () => stream.end(undefined) }, data);
  key.fill(0);
  return plain;
}

const LONGEST_PADDING = 16;

/**
 * Removes the padding. Returns undefined if `plain` is not a single DER structure of the expected length, which means that
 * the password is wrong.
 */
function contentsOf(plain: Uint8Array, encryptedLength: number): Uint8Array | undefined {
  if (plain[0] !== Tag.sequence) return undefined;
  if (plain[1] === 0x80) return readBer(plain).raw;
  // Bytes 30 82 04 D2 give 2 digits, length 4 · 256 + 210 = 1234 and `end` 1238. That fits 1248
  // encrypted bytes, as 1232 ≤ 1238 ≤ 1248. Multiplying, unlike shifting, cannot wrap round to a
  // negative number.
  const digits = plain[1]! < 0x80 ? 0 : plain[1]! & 0x7f;
  const length = digits
    ? plain.subarray(2, 2 + digits).reduce((sum, byte) => sum * 256 + byte, 0)
    : (plain[1] ?? 0);
  const end = 2 + digits + length;
  if (end > encryptedLength || end < encryptedLength - LONGEST_PADDING) return undefined;
  // Must follow the range check: only after a plausible length does a short `plain` mean damage.
  // In the example, bad padding leaves 1232 bytes of the 1238.
  if (end > plain.length) throw new BerError('The end of the encrypted data is damaged');
  return plain.subarray(0, end);
}

/**
 * Decrypts a password-protected structure. Returns undefined if the password is wrong. Throws `BerError` if the data is
 * damaged or the scheme is not supported.
 */
export function decryptWithPassword(
  algorithm: BerValue | undefined,
  data: Uint8Array,
  password: Password,
  limit: WorkLimit,
): Uint8Array | undefined {
  const { oid, parameters = new Uint8Array() } = readAlgorithm(algorithm);
  const old = OLD_SCHEMES[oid];
  if (!old && oid !== PBES2) throw new BerError(`The encryption ${oid} is not supported`);
  const { plain, whole } = old
    ? decryptOld(old, parameters, data, password, limit)
    : decryptPbes2(parameters, data, password, limit);
  const contents = contentsOf(plain, data.length);
  // Here the structure is complete, but what follows it is bad. An implausible start counts as a
  // wrong password instead, whatever `whole` says.
  if (contents && !whole) throw new BerError('The end of the encrypted data is damaged');
  return contents;
}

/** `zode` stands for the national algorithms, used for ZODE keys; `common` for AES and SHA-256, used for all others. */
export type Family = 'zode' | 'common';

/**
 * `prf` must be the HMAC of `hash`: the key is derived with one, and the file records the other.
 * The MAC of PKCS#12 files uses the same hash and count. Opening a ZODE file built here with the
 * right password costs 3 · 10 000 · 10 = 300 000 of the 3 000 000 in `WorkLimit`, for MAC,
 * certificates and key.
 */
export const FAMILIES = {
  zode: { hash: 'zode512', cipher: 'zode28147', prf: '1.2.643.7.1.1.4.2', iterations: 10_000 },
  common: { hash: 'sha256', cipher: 'aes256', prf: '1.2.840.113549.2.9', iterations: 50_000 },
} as const satisfies Record<
  Family,
  { hash: HashName; cipher: ContentCipher; prf: string; iterations: number }
>;

export const SALT_LENGTH = 32;

/** Encrypts with PBES2. Returns the AlgorithmIdentifier and the encrypted data. */
export function encryptWithPassword(
  plain: Uint8Array,
  password: string,
  family: Family,
): { algorithm: Uint8Array; data: Uint8Array } {
  const { hash, cipher, prf, iterations } = FAMILIES[family];
  const salt = randomBytes(SALT_LENGTH);
  // The file does not record the key length, so 32 must equal what `contentKeyLength` gives the
  // reader for this cipher.
  const key = pbkdf2(hash, new TextEncoder().encode(password), salt, iterations, 32);
  const { algorithm, stream } = newContentCipher(cipher, key);
  const data = concatBytes(stream.update(plain), stream.final());
  key.fill(0);
  const derivation = derSequence(
    derOid(PBKDF2),
    derSequence(derOctets(salt), derInteger(iterations), derSequence(derOid(prf), derNull())),
  );
  return { algorithm: derSequence(derOid(PBES2), derSequence(derivation, algorithm)), data };
}
