import { randomBytes } from 'node:crypto';
import { hmac, pbkdf2 } from '../algorithms/derive';
import { HASH_LENGTH, hashBytes, hashNameByOid, hashOid, type HashName } from '../algorithms/hash';
import {
  BerError,
  Tag,
  childrenOf,
  contextTag,
  constructedContextTag,
  expectTag,
  integerOf,
  octetStringOf,
  octetsOf,
  oidOf,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { der, derInteger, derNull, derOctets, derOid, derSequence, derSetOf } from '../asn1/der';
import { equalBytes } from '../bytes';
import { encodePkcs8, parsePkcs8, type PrivateKey } from '../keys/privateKey';
import { parseCertificate } from '../x509/certificate';
import { readAlgorithm } from '../x509/signed';
import { DamagedFileError, WrongPasswordError } from './errors';
import { KeyUse, WorkLimit, passwordForms, pkcs12Key, type Password } from './password';
import {
  FAMILIES,
  SALT_LENGTH,
  decryptWithPassword,
  encryptWithPassword,
  type Family,
} from './passwordCipher';

/** Attributes of an entry: a display name, and an id that a key shares with its certificate. */
export interface Pkcs12Labels {
  readonly friendlyName?: string;
  readonly localKeyId?: Uint8Array;
}

export interface Pkcs12Contents {
  readonly keys: readonly (Pkcs12Labels & { readonly key: PrivateKey })[];
  readonly certificates: readonly (Pkcs12Labels & { readonly der: Uint8Array })[];
  /** DER of each revocation list. */
  readonly revocationLists: readonly Uint8Array[];
}

const CONTENT = { data: '1.2.840.113549.1.7.1', encrypted: '1.2.840.113549.1.7.6' } as const;

const BAGS = '1.2.840.113549.1.12.10.1.';
const BAG = { key: 1, encryptedKey: 2, certificate: 3, revocationList: 4, nested: 6 } as const;
const X509_CERTIFICATE = '1.2.840.113549.1.9.22.1';
const X509_CRL = '1.2.840.113549.1.9.23.1';
const FRIENDLY_NAME = '1.2.840.113549.1.9.20';
const LOCAL_KEY_ID = '1.2.840.113549.1.9.21';

/** The authentication code (MAC) of the contents. It shows whether a password is right. */
interface MacData {
  readonly hash: HashName;
  readonly digest: Uint8Array;
  readonly salt: Uint8Array;
  readonly iterations: bigint;
}

interface Encrypted {
  readonly algorithm: BerValue | undefined;
  readonly data: Uint8Array;
}

interface Pfx {
  /** The bytes that `mac` covers. */
  readonly authenticated: Uint8Array;
  /** Each SafeContents: its bytes, or `Encrypted` if it needs the password. */
  readonly safes: readonly (Uint8Array | Encrypted)[];
  readonly mac: MacData | undefined;
}

const fieldsOf = (value: BerValue | undefined): BerValue[] => childrenOf(expectTag(value, Tag.sequence));

/** Returns the value inside the tag [0] of a ContentInfo or a bag. */
const explicit = (value: BerValue | undefined): BerValue | undefined =>
  childrenOf(expectTag(value, constructedContextTag(0)))[0];

function readMac(value: BerValue): MacData {
  const [info, salt, iterations] = fieldsOf(value);
  const [algorithm, digest] = fieldsOf(info);
  const { oid } = readAlgorithm(algorithm);
  const hash = hashNameByOid(oid);
  if (!hash) throw new BerError(`The authentication code ${oid} is not supported`);
  return {
    hash,
    digest: octetStringOf(digest),
    salt: octetStringOf(salt),
    iterations: iterations ? integerOf(iterations) : 1n,
  };
}

function readSafe(contentInfo: BerValue): Uint8Array | Encrypted {
  const [type, content] = fieldsOf(contentInfo);
  const oid = oidOf(expectTag(type, Tag.oid));
  if (oid === CONTENT.data) return octetStringOf(explicit(content));
  if (oid !== CONTENT.encrypted) throw new BerError(`Contents of the kind ${oid} are not supported`);
  const [, encryptedInfo] = fieldsOf(explicit(content));
  const [, algorithm, data] = fieldsOf(encryptedInfo);
  if (!data) throw new BerError('Encrypted contents without data');
  return { algorithm, data: octetsOf(data) };
}

function readPfx(file: Uint8Array): Pfx {
  const [version, authSafe, mac] = childrenOf(readWhole(file, Tag.sequence));
  if (integerOf(expectTag(version, Tag.integer)) !== 3n) throw new BerError('Not a PKCS#12 file');
  const [type, content] = fieldsOf(authSafe);
  if (oidOf(expectTag(type, Tag.oid)) !== CONTENT.data) {
    throw new BerError('PKCS#12 files that are protected by a signature are not supported');
  }
  const authenticated = octetStringOf(explicit(content));
  return {
    authenticated,
    safes: childrenOf(readWhole(authenticated, Tag.sequence)).map(readSafe),
    mac: mac && readMac(mac),
  };
}

/** Throws `BerError` unless the bytes are a PKCS#12 file. Needs no password. */
export function expectPkcs12(file: Uint8Array): void {
  readPfx(file);
}

/** RFC 9548, 3: the MAC key is the last third of 96 bytes from PBKDF2. */
const zodeMacKey = (hash: HashName, utf8: Uint8Array, salt: Uint8Array, iterations: number): Uint8Array =>
  pbkdf2(hash, utf8, salt, iterations, 96).subarray(64);

/**
 * Above this number, the faulty encodings in `passwordForms` are not tried: the programs that use them have a few thousand
 * iterations at most.
 */
const FEW_ITERATIONS = 10_000n;

/** Yields the possible MAC keys, the most likely first, each with the encoding of the password that it is derived from. */
function* macKeys(mac: MacData, password: string, limit: WorkLimit): Generator<[Password, Uint8Array]> {
  const { hash, salt, iterations } = mac;
  const isZode = hash.startsWith('zode');
  const [first, ...others] = passwordForms(password);
  if (isZode) yield [first, zodeMacKey(hash, first.utf8, salt, limit.spend(iterations, hash, 'pbkdf2'))];
  // The encodings of the password to try with `pkcs12Key`. Programs with a faulty encoding (`others`) use few iterations, and so
  // do the older programs that use `pkcs12Key` for the national hashes (`isZode`).
  const forms = iterations <= FEW_ITERATIONS ? [first, ...others] : isZode ? [] : [first];
  for (const form of forms) {
    const count = limit.spend(iterations, hash, 'repeatedHash');
    const options = { hash, salt, iterations: count, use: KeyUse.mac, length: HASH_LENGTH[hash] };
    yield [form, pkcs12Key({ ...options, password: form })];
  }
}

/** Returns the encoding of the password with which the MAC matches. Undefined if there is none, or no MAC. */
function fittingPassword(
  { mac, authenticated }: Pfx,
  password: string,
  limit: WorkLimit,
): Password | undefined {
  if (!mac) return undefined;
  for (const [form, key] of macKeys(mac, password, limit)) {
    if (equalBytes(hmac(mac.hash, key, authenticated), mac.digest)) return form;
  }
  return undefined;
}

/** Limits recursion, so that a hostile file cannot overflow the stack. Real files are nested less deeply. */
const MAX_NESTING = 8;

interface Bag {
  readonly kind: number;
  readonly value: BerValue;
  readonly labels: Pkcs12Labels;
}

function readLabels(attributes: BerValue | undefined): Pkcs12Labels {
  const labels: { friendlyName?: string; localKeyId?: Uint8Array } = {};
  for (const attribute of attributes ? childrenOf(attributes) : []) {
    const [type, values] = fieldsOf(attribute);
    const value = values && childrenOf(values)[0];
    if (!type || !value) continue;
    const oid = oidOf(type);
    if (oid === LOCAL_KEY_ID) labels.localKeyId = octetsOf(value);
    if (oid === FRIENDLY_NAME) {
      labels.friendlyName = Buffer.from(value.body.subarray(0, value.body.length & ~1))
        .swap16()
        .toString('utf16le');
    }
  }
  return labels;
}

function readBags(safeContents: Uint8Array, depth = 0): Bag[] {
  if (depth > MAX_NESTING) throw new BerError('The contents are nested too deeply');
  return childrenOf(readWhole(safeContents, Tag.sequence)).flatMap((bag) => {
    const [type, content, attributes] = fieldsOf(bag);
    const oid = oidOf(expectTag(type, Tag.oid));
    const kind = oid.startsWith(BAGS) ? Number(oid.slice(BAGS.length)) : 0;
    const value = explicit(content);
    if (!value) throw new BerError('An entry without contents');
    return kind === BAG.nested
      ? readBags(value.raw, depth + 1)
      : [{ kind, value, labels: readLabels(attributes) }];
  });
}

function encryptedKeyOf(value: BerValue): Encrypted {
  const [algorithm, data] = fieldsOf(value);
  return { algorithm, data: octetStringOf(data) };
}

/** Returns the parts on which a password can be tried: encrypted SafeContents, and encrypted keys in unencrypted ones. */
const lockedParts = ({ safes }: Pfx): Encrypted[] =>
  safes.flatMap((safe) =>
    safe instanceof Uint8Array
      ? readBags(safe)
          .filter(({ kind }) => kind === BAG.encryptedKey)
          .map(({ value }) => encryptedKeyOf(value))
      : [safe],
  );

function unlock({ algorithm, data }: Encrypted, password: Password, limit: WorkLimit): Uint8Array {
  const plain = decryptWithPassword(algorithm, data, password, limit);
  if (!plain) throw new WrongPasswordError();
  return plain;
}

/** Returns the certificate or CRL in a bag. Undefined if it is not of the `expected` type. */
function typedValue({ value }: Bag, expected: string): Uint8Array | undefined {
  const [type, content] = fieldsOf(value);
  if (oidOf(expectTag(type, Tag.oid)) !== expected) return undefined;
  return octetStringOf(explicit(content));
}

function readContents({ safes }: Pfx, password: Password, limit: WorkLimit): Pkcs12Contents {
  const bags = safes.flatMap((safe) =>
    readBags(safe instanceof Uint8Array ? safe : unlock(safe, password, limit)),
  );
  const of = (...kinds: readonly number[]): Bag[] => bags.filter(({ kind }) => kinds.includes(kind));
  return {
    keys: of(BAG.key, BAG.encryptedKey).map(({ kind, value, labels }) => ({
      ...labels,
      key: parsePkcs8(kind === BAG.key ? value.raw : unlock(encryptedKeyOf(value), password, limit)),
    })),
    certificates: of(BAG.certificate).flatMap((bag) => {
      const certificate = typedValue(bag, X509_CERTIFICATE);
      return certificate ? [{ ...bag.labels, der: certificate }] : [];
    }),
    revocationLists: of(BAG.revocationList).flatMap((bag) => typedValue(bag, X509_CRL) ?? []),
  };
}

function open(pfx: Pfx, password: string): Pkcs12Contents {
  const limit = new WorkLimit();
  const fitting = fittingPassword(pfx, password, limit);
  if (fitting) return readContents(pfx, fitting, limit);
  // The MAC is missing or does not match. If the password decrypts an encrypted part, it is right, so a MAC that does not
  // match means damage.
  const locked = lockedParts(pfx);
  const [form] = passwordForms(password);
  const opens = locked.some(({ algorithm, data }) => decryptWithPassword(algorithm, data, form, limit));
  if (!opens && (pfx.mac || locked.length > 0)) throw new WrongPasswordError(password);
  if (pfx.mac) throw new DamagedFileError();
  return readContents(pfx, form, limit);
}

/**
 * Throws `WrongPasswordError`, or `DamagedFileError` if the file is damaged or not supported. For unsupported types of keys,
 * throws a plain `Error`.
 */
export function openPkcs12(file: Uint8Array, password: string): Pkcs12Contents {
  try {
    return open(readPfx(file), password);
  } catch (error) {
    throw error instanceof BerError ? new DamagedFileError(error) : error;
  }
}

export interface Pkcs12Fields {
  readonly key?: PrivateKey;
  /** DER. The first certificate belongs to `key`. */
  readonly certificates: readonly Uint8Array[];
  readonly password: string;
  readonly friendlyName?: string;
}

function encodeBag(kind: number, value: Uint8Array, labels: Pkcs12Labels = {}): Uint8Array {
  const attribute = (oid: string, content: Uint8Array): Uint8Array =>
    derSequence(derOid(oid), derSetOf([content]));
  const attributes: Uint8Array[] = [];
  if (labels.friendlyName) {
    const text = Buffer.from(labels.friendlyName, 'utf16le').swap16();
    attributes.push(attribute(FRIENDLY_NAME, der(Tag.bmpString, text)));
  }
  if (labels.localKeyId) attributes.push(attribute(LOCAL_KEY_ID, derOctets(labels.localKeyId)));
  return derSequence(
    derOid(`${BAGS}${kind}`),
    der(constructedContextTag(0), value),
    ...(attributes.length > 0 ? [derSetOf(attributes)] : []),
  );
}

const contentInfo = (oid: string, content: Uint8Array): Uint8Array =>
  derSequence(derOid(oid), der(constructedContextTag(0), content));

function encodeMac(authenticated: Uint8Array, password: string, family: Family): Uint8Array {
  const { hash, iterations } = FAMILIES[family];
  const salt = new Uint8Array(randomBytes(SALT_LENGTH));
  const [form] = passwordForms(password);
  const key =
    family === 'zode'
      ? zodeMacKey(hash, form.utf8, salt, iterations)
      : pkcs12Key({ hash, password: form, salt, iterations, use: KeyUse.mac, length: HASH_LENGTH[hash] });
  const digest = hmac(hash, key, authenticated);
  return derSequence(
    derSequence(derSequence(derOid(hashOid(hash)), derNull()), derOctets(digest)),
    derOctets(salt),
    derInteger(iterations),
  );
}

const ZODE_ALGORITHMS = '1.2.643.';

/** Uses the national algorithms for a ZODE key, and AES and SHA-256 for any other. */
export function buildPkcs12({ key, certificates, password, friendlyName }: Pkcs12Fields): Uint8Array {
  const owner = certificates[0] && parseCertificate(certificates[0]).publicKeyAlgorithm;
  const family = (key ? key.kind === 'zode' : owner?.startsWith(ZODE_ALGORITHMS)) ? 'zode' : 'common';
  const localKeyId = key && certificates[0] ? hashBytes('sha1', certificates[0]) : undefined;
  const certificateBags = certificates.map((certificate, i) =>
    encodeBag(
      BAG.certificate,
      derSequence(derOid(X509_CERTIFICATE), der(constructedContextTag(0), derOctets(certificate))),
      i === 0 ? { friendlyName, localKeyId } : {},
    ),
  );
  const safes: Uint8Array[] = [];
  if (certificateBags.length > 0) {
    const { algorithm, data } = encryptWithPassword(derSequence(...certificateBags), password, family);
    const encrypted = derSequence(derOid(CONTENT.data), algorithm, der(contextTag(0), data));
    safes.push(contentInfo(CONTENT.encrypted, derSequence(derInteger(0), encrypted)));
  }
  if (key) {
    const plain = encodePkcs8(key);
    const { algorithm, data } = encryptWithPassword(plain, password, family);
    plain.fill(0);
    const bag = encodeBag(BAG.encryptedKey, derSequence(algorithm, derOctets(data)), {
      friendlyName,
      localKeyId,
    });
    safes.push(contentInfo(CONTENT.data, derOctets(derSequence(bag))));
  }
  const authenticated = derSequence(...safes);
  return derSequence(
    derInteger(3),
    contentInfo(CONTENT.data, derOctets(authenticated)),
    encodeMac(authenticated, password, family),
  );
}
