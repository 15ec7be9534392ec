/*
 * Parses X.509 certificates into objects with typed properties, and builds and signs new ones. The
 * constructor splits the encoding with `readSigned`, walks the signed fields in their fixed order
 * and fills the extension map, which the later extension lookups depend on. Extensions that decide
 * what a certificate may be used for are decoded at once, so an error in them makes parsing fail.
 * Names as text, the key, key identifiers, URLs and the hash wait for getters, which `cacheGetter`
 * replaces with their values. `buildCertificate` goes the other way, from fields to signed DER.
 */
import { createHash } from 'node:crypto';
import {
  BerError,
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  firstOf,
  integerOf,
  octetsOf,
  readWhole,
  timeOf,
} from '../asn1/ber';
import { der, derInteger, derSequence, derTime } from '../asn1/der';
import { equalBytes, toHex } from '../bytes';
import { signatureAlgorithmOf, type PrivateKey } from '../keys/privateKey';
import { parsePublicKey, type PublicKey } from '../keys/publicKey';
import {
  ExtensionOid,
  encodeExtension,
  readAuthorityKeyId,
  readBasicConstraints,
  readExtendedKeyUsage,
  readExtensions,
  readInformationAccess,
  readKeyUsage,
  readNameConstraints,
  readPointUrls,
  type BasicConstraints,
  type Extension,
  type KeyUsage,
  type NameConstraints,
  type TypedExtension,
} from './extensions';
import { readGeneralNames, type GeneralName } from './generalNames';
import { cacheGetter, readOr } from './lazy';
import { attributeOf, friendlyName, nameText, validatedName, sameName } from './names';
import {
  expectSameAlgorithm,
  readAlgorithm,
  readSigned,
  signStructure,
  verifySigned,
  type AlgorithmIdentifier,
  type SignedPart,
} from './signed';

/**
 * A parsed certificate. Byte arrays are views of `der`, and expensive properties are computed on first use. A malformed extension
 * makes parsing fail if it affects validity, or else counts as absent.
 */
export interface CertificateData extends SignedPart {
  readonly der: Uint8Array;
  /** 1 to 3. */
  readonly version: number;
  /** Hexadecimal, see `serialText`. */
  readonly serial: string;
  /** The contents of the INTEGER, sign byte included. */
  readonly serialBytes: Uint8Array;
  /** DER of the Name. */
  readonly issuer: Uint8Array;
  readonly subject: Uint8Array;
  /** One line per attribute, joined by CR LF. */
  readonly issuerName: string;
  readonly subjectName: string;
  readonly issuerFriendlyName: string;
  readonly subjectFriendlyName: string;
  /** Organisation of the subject, or an empty string. */
  readonly organizationName: string;
  readonly notBefore: Date;
  readonly notAfter: Date;
  /** DER of SubjectPublicKeyInfo. */
  readonly spki: Uint8Array;
  /**
   * OID from the algorithm field of `spki`. It is read without parsing the key, so it is there
   * even if `publicKey` throws.
   */
  readonly publicKeyAlgorithm: string;
  /** Throws if the key is malformed. A key of an unsupported type throws only when it is used, see `parsePublicKey`. */
  readonly publicKey: PublicKey;
  /**
   * By OID in dotted form, not by the names in `ExtensionOid`.
   */
  readonly extensions: ReadonlyMap<string, Extension>;
  /** Undefined without the extension: every use is allowed then. */
  readonly keyUsage: readonly KeyUsage[] | undefined;
  readonly extendedKeyUsage: readonly string[] | undefined;
  readonly basicConstraints: BasicConstraints | undefined;
  readonly nameConstraints: NameConstraints | undefined;
  readonly subjectAltNames: readonly GeneralName[];
  /**
   * Undefined if the extension is absent or malformed; the same holds for `authorityKeyId`.
   */
  readonly subjectKeyId: Uint8Array | undefined;
  readonly authorityKeyId: Uint8Array | undefined;
  /**
   * Empty if the extension is absent or malformed; the same holds for the other two lists of URLs.
   */
  readonly ocspUrls: readonly string[];
  readonly caIssuerUrls: readonly string[];
  readonly crlUrls: readonly string[];
  /** SHA-1 of the whole certificate, 40 lower-case hexadecimal digits. */
  readonly thumbprint: string;
  /** Whether the certificate is signed with its own key. The signature is checked, as equal names alone prove nothing. */
  readonly isSelfSigned: boolean;
}

const ACCESS_OCSP = '1.3.6.1.5.5.7.48.1';
const ACCESS_CA_ISSUERS = '1.3.6.1.5.5.7.48.2';

/**
 * Returns the serial number in hexadecimal: capital letters, two digits for each byte, without the sign byte. Same as the output
 * of `openssl x509 -serial`.
 */
export function serialText(serialBytes: Uint8Array): string {
  // DER puts a zero byte before a positive number whose top bit is set: 00 C8 gives "C8". A lone
  // 00 is the number zero itself and stays "00".
  const start = serialBytes.length > 1 && serialBytes[0] === 0 ? 1 : 0;
  return toHex(serialBytes.subarray(start)).toUpperCase();
}

class Certificate implements CertificateData {
  readonly tbs: Uint8Array;
  readonly signatureAlgorithm: AlgorithmIdentifier;
  readonly signature: Uint8Array;
  readonly version: number;
  readonly serialBytes: Uint8Array;
  readonly issuer: Uint8Array;
  readonly subject: Uint8Array;
  readonly notBefore: Date;
  readonly notAfter: Date;
  readonly spki: Uint8Array;
  readonly publicKeyAlgorithm: string;
  readonly extensions: ReadonlyMap<string, Extension>;
  readonly keyUsage: readonly KeyUsage[] | undefined;
  readonly extendedKeyUsage: readonly string[] | undefined;
  readonly basicConstraints: BasicConstraints | undefined;
  readonly nameConstraints: NameConstraints | undefined;
  readonly subjectAltNames: readonly GeneralName[];

  /**
   * The order matters: the version is taken off first so that the other fields have fixed
   * positions, and the extension map is filled before anything is looked up in it.
   */
  constructor(readonly der: Uint8Array) {
    const signed = readSigned(der);
    this.tbs = signed.tbs;
    this.signatureAlgorithm = signed.signatureAlgorithm;
    this.signature = signed.signature;
    // A copy, because `shift` below removes an element, while `signed` is still passed on to
    // `expectSameAlgorithm`.
    const fields = [...signed.fields];
    // The version is optional and stands in an explicit [0] tag. Without it the first field is
    // already the serial number, and the certificate has version 1.
    const version = fields[0]?.tag === constructedContextTag(0) ? fields.shift() : undefined;
    // The encoded number is one less than the version: 2 means version 3.
    this.version = version ? Number(integerOf(firstOf(version))) + 1 : 1;
    const [serial, algorithm, issuer, validity, subject, spki, ...rest] = fields;
    this.serialBytes = expectTag(serial, Tag.integer).body;
    // The outer algorithm identifier is not covered by the signature, so it is held against the
    // one inside the signed part.
    expectSameAlgorithm(signed, algorithm);
    this.issuer = validatedName(issuer);
    this.subject = validatedName(subject);
    const [notBefore, notAfter] = childrenOf(expectTag(validity, Tag.sequence));
    if (!notBefore || !notAfter) throw new BerError('A certificate without validity');
    this.notBefore = timeOf(notBefore);
    this.notAfter = timeOf(notAfter);
    this.spki = expectTag(spki, Tag.sequence).raw;
    this.publicKeyAlgorithm = readAlgorithm(childrenOf(spki!)[0]).oid;
    // Found by tag, not by position, since optional unique identifiers may stand between the key
    // and the extensions.
    const extensions = rest.find(({ tag }) => tag === constructedContextTag(3));
    this.extensions = readExtensions(extensions && childrenOf(extensions)[0]);
    // This extension and the next four are read without `readOr`: an error in one of them must
    // reach the caller, not look like a missing restriction.
    this.keyUsage = this.#extension('keyUsage', readKeyUsage);
    this.extendedKeyUsage = this.#extension('extendedKeyUsage', readExtendedKeyUsage);
    this.basicConstraints = this.#extension('basicConstraints', readBasicConstraints);
    this.nameConstraints = this.#extension('nameConstraints', readNameConstraints);
    this.subjectAltNames =
      this.#extension('subjectAltName', (value) => readGeneralNames(readWhole(value, Tag.sequence))) ?? [];
  }

  /**
   * Undefined means that the extension is absent. Errors from `read` pass through, so the caller
   * decides whether they are fatal (constructor) or ignored (`readOr`).
   */
  #extension<T>(name: keyof typeof ExtensionOid, read: (value: Uint8Array) => T): T | undefined {
    const extension = this.extensions.get(ExtensionOid[name]);
    return extension && read(extension.value);
  }

  /**
   * Treats a malformed extension like an absent one, as the URLs only help to find further data.
   */
  #urls(name: keyof typeof ExtensionOid, read: (value: Uint8Array) => string[]): readonly string[] {
    return readOr(() => this.#extension(name, read), undefined) ?? [];
  }

  /**
   * Like the getters below, this runs until it succeeds once. `cacheGetter` then defines an own
   * property on the instance that hides the getter of the prototype, so an instance must not be
   * frozen before that.
   */
  get serial(): string {
    return cacheGetter(this, 'serial', serialText(this.serialBytes));
  }
  get issuerName(): string {
    return cacheGetter(this, 'issuerName', nameText(this.issuer));
  }
  get subjectName(): string {
    return cacheGetter(this, 'subjectName', nameText(this.subject));
  }
  get issuerFriendlyName(): string {
    return cacheGetter(this, 'issuerFriendlyName', friendlyName(this.issuer));
  }
  /**
   * A subject without a usable name falls back to the first alternative name that has text, that
   * is an e-mail address, host name or URL. Directory names and IP addresses are passed over; with
   * nothing left the result is an empty string.
   */
  get subjectFriendlyName(): string {
    const alternative = this.subjectAltNames.find((name) => 'text' in name);
    return cacheGetter(
      this,
      'subjectFriendlyName',
      friendlyName(this.subject) || (alternative && 'text' in alternative ? alternative.text : ''),
    );
  }
  get organizationName(): string {
    return cacheGetter(this, 'organizationName', attributeOf(this.subject, '2.5.4.10') ?? '');
  }
  /**
   * If parsing throws, nothing is cached, and the next access tries again and throws again.
   */
  get publicKey(): PublicKey {
    return cacheGetter(this, 'publicKey', parsePublicKey(this.spki));
  }
  get subjectKeyId(): Uint8Array | undefined {
    // The value is itself an OCTET STRING inside the extension's own one, so a second layer is
    // taken off here.
    const read = (): Uint8Array | undefined =>
      this.#extension('subjectKeyIdentifier', (value) => octetsOf(readWhole(value, Tag.octetString)));
    return cacheGetter(this, 'subjectKeyId', readOr(read, undefined));
  }
  get authorityKeyId(): Uint8Array | undefined {
    const read = (): Uint8Array | undefined => this.#extension('authorityKeyIdentifier', readAuthorityKeyId);
    return cacheGetter(this, 'authorityKeyId', readOr(read, undefined));
  }
  get ocspUrls(): readonly string[] {
    const urls = this.#urls('authorityInfoAccess', (value) => readInformationAccess(value, ACCESS_OCSP));
    return cacheGetter(this, 'ocspUrls', urls);
  }
  get caIssuerUrls(): readonly string[] {
    const urls = this.#urls('authorityInfoAccess', (value) =>
      readInformationAccess(value, ACCESS_CA_ISSUERS),
    );
    return cacheGetter(this, 'caIssuerUrls', urls);
  }
  get crlUrls(): readonly string[] {
    return cacheGetter(this, 'crlUrls', this.#urls('crlDistributionPoints', readPointUrls));
  }
  get thumbprint(): string {
    // Hashes the bytes exactly as they were passed in, so the same certificate in another BER
    // encoding has another thumbprint.
    return cacheGetter(this, 'thumbprint', createHash('sha1').update(this.der).digest('hex'));
  }
  get isSelfSigned(): boolean {
    return cacheGetter(this, 'isSelfSigned', this.#verifiesItself());
  }

  /**
   * Goes from cheap to costly checks: names, key identifiers, then the signature. The identifiers
   * can only rule a certificate out, and only if both are present.
   */
  #verifiesItself(): boolean {
    if (!sameName(this.issuer, this.subject)) return false;
    const { authorityKeyId, subjectKeyId } = this;
    if (authorityKeyId && subjectKeyId && !equalBytes(authorityKeyId, subjectKeyId)) return false;
    // A malformed key makes the answer false, so `isSelfSigned` does not throw for it although
    // `publicKey` does.
    const key = readOr(() => this.publicKey, undefined);
    return key !== undefined && verifySigned(this, key);
  }
}

/** Reads one certificate from its DER or BER encoding; throws for anything else. */
export const parseCertificate = (der: Uint8Array): CertificateData => new Certificate(der);

export interface CertificateFields {
  readonly serial: bigint;
  /** DER of the Names. */
  readonly issuer: Uint8Array;
  readonly subject: Uint8Array;
  readonly notBefore: Date;
  readonly notAfter: Date;
  readonly publicKey: PublicKey;
  /**
   * Encoded in the given order. `readExtensions` refuses a repeated OID, so each may occur only
   * once.
   */
  readonly extensions?: readonly TypedExtension[];
  /** The issuer's private key. */
  readonly signer: PrivateKey;
}

/** Makes and signs a certificate of version 3. Returns its DER. */
export function buildCertificate(fields: CertificateFields): Uint8Array {
  // `issuer`, `subject` and the key's `spki` go in as ready DER. Without extensions the whole [3]
  // element is left out, because the standard allows no empty list there.
  const { extensions = [] } = fields;
  const tbs = derSequence(
    der(constructedContextTag(0), derInteger(2)),
    derInteger(fields.serial),
    signatureAlgorithmOf(fields.signer).der,
    fields.issuer,
    derSequence(derTime(fields.notBefore), derTime(fields.notAfter)),
    fields.subject,
    fields.publicKey.spki,
    ...(extensions.length > 0
      ? [der(constructedContextTag(3), derSequence(...extensions.map(encodeExtension)))]
      : []),
  );
  // Must be the same signer whose algorithm stands in `tbs`; otherwise the inner and outer
  // algorithms could differ, which the parser does not accept.
  return signStructure(tbs, fields.signer);
}
