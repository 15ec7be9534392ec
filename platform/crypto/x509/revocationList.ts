import { createHash } from 'node:crypto';
import {
  BerError,
  Tag,
  childrenOf,
  contextTag,
  constructedContextTag,
  expectTag,
  integerOf,
  readBer,
  readWhole,
  timeOf,
  type BerValue,
} from '../asn1/ber';
import { equalBytes } from '../bytes';
import type { CertificateData } from './certificate';
import { ExtensionOid, readAuthorityKeyId, readExtensions, type Extension } from './extensions';
import { readGeneralNames } from './generalNames';
import { cacheGetter, readOr } from './lazy';
import { friendlyName, nameText, validatedName, sameName } from './names';
import { expectSameAlgorithm, readSigned, type AlgorithmIdentifier, type SignedPart } from './signed';

/** When and why a certificate was revoked, according to a CRL or an OCSP response. */
export interface Revocation {
  readonly revokedAt: Date;
  /** Number of the CRLReason, if given. 8 (only in delta CRLs) cancels an earlier revocation. */
  readonly reason?: number;
  /** RFC 5280, 5.3.2: when the key may have been stolen, often earlier than the revocation. */
  readonly invalidSince?: Date;
}

/** Reads `invalidSince`. CRL entries and OCSP responses store it in the same extension (RFC 6960, 4.4.5). */
export function readInvalidityDate(
  extensions: ReadonlyMap<string, Extension>,
): Pick<Revocation, 'invalidSince'> {
  const date = extensions.get(ExtensionOid.invalidityDate);
  return date ? { invalidSince: timeOf(readWhole(date.value, Tag.generalizedTime)) } : {};
}

export interface CrlScope {
  readonly onlyUserCertificates: boolean;
  readonly onlyAuthorityCertificates: boolean;
  readonly onlyAttributeCertificates: boolean;
  /** The CRL covers only some revocation reasons, so a certificate missing from it may be revoked for another one. */
  readonly onlySomeReasons: boolean;
  /** The CRL may contain certificates of other issuers too. */
  readonly indirect: boolean;
}

export interface RevocationListData extends SignedPart {
  readonly der: Uint8Array;
  readonly version: number;
  /** DER of the Name. */
  readonly issuer: Uint8Array;
  readonly issuerName: string;
  readonly issuerFriendlyName: string;
  readonly thisUpdate: Date;
  readonly nextUpdate: Date | undefined;
  readonly extensions: ReadonlyMap<string, Extension>;
  readonly authorityKeyId: Uint8Array | undefined;
  /** Decimal. Empty if the CRL has no number. */
  readonly crlNumber: string;
  /** Whether the CRL contains only the changes since an earlier one. It then cannot prove that a certificate is not revoked. */
  readonly isDelta: boolean;
  /** Undefined if the CRL covers all certificates of its issuer. */
  readonly scope: CrlScope | undefined;
  /** SHA-1 of the whole CRL, 40 lower-case hexadecimal digits. */
  readonly thumbprint: string;
  /** Returns the entry of a certificate, or undefined. Entries with its serial number but another issuer do not count. */
  find(certificate: Pick<CertificateData, 'serialBytes' | 'issuer'>): Revocation | undefined;
  /** Serial numbers of all entries, in the form of `serialKey`. */
  serials(): Iterable<string>;
}

/**
 * Returns where the contents of the value at `at` start and end. Does not create a `BerValue` for short values, because CRLs of
 * large CAs have a million entries to skip.
 */
function headerAt(bytes: Uint8Array, at: number): { readonly start: number; readonly end: number } {
  const first = bytes[at + 1];
  if (first !== undefined && first < 0x80) return { start: at + 2, end: at + 2 + first };
  const { raw, body } = readBer(bytes, at);
  return { start: body.byteOffset - bytes.byteOffset, end: at + raw.length };
}

const withoutZeros = (number: Uint8Array): Uint8Array => {
  const start = number.findIndex((byte) => byte !== 0);
  return start < 0 ? number.subarray(0, 0) : number.subarray(start);
};

/**
 * Returns a serial number in hexadecimal, for comparison. Leading zeros are removed, because some CAs write them in the
 * certificate but not in the CRL, or the other way round.
 */
export function serialKey(serialBytes: Uint8Array): string {
  const { buffer, byteOffset, length } = withoutZeros(serialBytes);
  return Buffer.from(buffer, byteOffset, length).toString('hex');
}

function readEntry(bytes: Uint8Array, at: number): { time: Date; extensions: Map<string, Extension> } {
  const [, time, extensions] = childrenOf(expectTag(readBer(bytes, at), Tag.sequence));
  if (!time) throw new BerError('A revoked certificate without a time');
  return { time: timeOf(time), extensions: readExtensions(extensions) };
}

function readScope(value: Uint8Array): CrlScope {
  const fields = childrenOf(readWhole(value, Tag.sequence));
  const flag = (n: number): boolean => (fields.find(({ tag }) => tag === contextTag(n))?.body[0] ?? 0) !== 0;
  return {
    onlyUserCertificates: flag(1),
    onlyAuthorityCertificates: flag(2),
    onlySomeReasons: fields.some(({ tag }) => tag === contextTag(3)),
    indirect: flag(4),
    onlyAttributeCertificates: flag(5),
  };
}

class RevocationList implements RevocationListData {
  readonly tbs: Uint8Array;
  readonly signatureAlgorithm: AlgorithmIdentifier;
  readonly signature: Uint8Array;
  readonly version: number;
  readonly issuer: Uint8Array;
  readonly thisUpdate: Date;
  readonly nextUpdate: Date | undefined;
  readonly extensions: ReadonlyMap<string, Extension>;
  readonly scope: CrlScope | undefined;
  readonly #entries: Uint8Array;
  /** Cache of `find`: a run with hundreds of files looks for the same signer each time. */
  readonly #found = new WeakMap<object, { readonly entry: Revocation | undefined }>();

  constructor(readonly der: Uint8Array) {
    const signed = readSigned(der);
    this.tbs = signed.tbs;
    this.signatureAlgorithm = signed.signatureAlgorithm;
    this.signature = signed.signature;
    const fields = [...signed.fields];
    const take = (...tags: readonly number[]): BerValue | undefined =>
      fields[0] && tags.includes(fields[0].tag) ? fields.shift() : undefined;
    const version = take(Tag.integer);
    this.version = version ? Number(integerOf(version)) + 1 : 1;
    expectSameAlgorithm(signed, take(Tag.sequence));
    this.issuer = validatedName(take(Tag.sequence));
    const thisUpdate = take(Tag.utcTime, Tag.generalizedTime);
    if (!thisUpdate) throw new BerError('A revocation list without its time');
    this.thisUpdate = timeOf(thisUpdate);
    const nextUpdate = take(Tag.utcTime, Tag.generalizedTime);
    this.nextUpdate = nextUpdate && timeOf(nextUpdate);
    this.#entries = take(Tag.sequence)?.body ?? new Uint8Array();
    const extensions = take(constructedContextTag(0));
    this.extensions = readExtensions(extensions && childrenOf(extensions)[0]);
    const scope = this.extensions.get(ExtensionOid.issuingDistributionPoint);
    this.scope = scope && readScope(scope.value);
  }

  get issuerName(): string {
    return cacheGetter(this, 'issuerName', nameText(this.issuer));
  }
  get issuerFriendlyName(): string {
    return cacheGetter(this, 'issuerFriendlyName', friendlyName(this.issuer));
  }
  get authorityKeyId(): Uint8Array | undefined {
    const extension = this.extensions.get(ExtensionOid.authorityKeyIdentifier);
    const read = (): Uint8Array | undefined => extension && readAuthorityKeyId(extension.value);
    return cacheGetter(this, 'authorityKeyId', readOr(read, undefined));
  }
  get crlNumber(): string {
    const number = this.extensions.get(ExtensionOid.crlNumber);
    const read = (): string => (number ? String(integerOf(readWhole(number.value, Tag.integer))) : '');
    return cacheGetter(this, 'crlNumber', readOr(read, ''));
  }
  get isDelta(): boolean {
    return this.extensions.has(ExtensionOid.deltaCrlIndicator);
  }
  get thumbprint(): string {
    return cacheGetter(this, 'thumbprint', createHash('sha1').update(this.der).digest('hex'));
  }

  find(certificate: Pick<CertificateData, 'serialBytes' | 'issuer'>): Revocation | undefined {
    const found = this.#found.get(certificate) ?? { entry: this.#look(certificate) };
    this.#found.set(certificate, found);
    return found.entry;
  }

  *serials(): Generator<string> {
    const bytes = this.#entries;
    for (let at = 0; at < bytes.length;) {
      const entry = headerAt(bytes, at);
      const number = headerAt(bytes, entry.start);
      yield serialKey(bytes.subarray(number.start, number.end));
      at = entry.end;
    }
  }

  #look({ serialBytes, issuer }: Pick<CertificateData, 'serialBytes' | 'issuer'>): Revocation | undefined {
    const serial = withoutZeros(serialBytes);
    const indirect = this.scope?.indirect ?? false;
    let fromIssuer = sameName(this.issuer, issuer);
    if (!fromIssuer && !indirect) return undefined;
    const bytes = this.#entries;
    // Fast check for the usual case that the CRL does not contain the serial number. If its bytes occur, they may be part of
    // other data, so the entries are searched then.
    if (!Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes(Buffer.from(serial)))
      return undefined;
    for (let at = 0; at < bytes.length;) {
      const entry = headerAt(bytes, at);
      if (entry.end > bytes.length) throw new BerError('The revocation list ends inside an entry');
      if (indirect) {
        // RFC 5280, 5.3.3: an entry without an issuer has the same issuer as the entry before it.
        const named = readEntry(bytes, at).extensions.get(ExtensionOid.certificateIssuer);
        if (named) {
          fromIssuer = readGeneralNames(readWhole(named.value, Tag.sequence)).some(
            (name) => name.kind === 'directory' && sameName(name.name, issuer),
          );
        }
      }
      const number = headerAt(bytes, entry.start);
      if (fromIssuer && equalBytes(withoutZeros(bytes.subarray(number.start, number.end)), serial)) {
        const { time, extensions } = readEntry(bytes, at);
        const reason = extensions.get(ExtensionOid.crlReason);
        return {
          revokedAt: time,
          ...(reason && { reason: readWhole(reason.value, Tag.enumerated).body[0] }),
          ...readInvalidityDate(extensions),
        };
      }
      at = entry.end;
    }
    return undefined;
  }
}

/** Reads one CRL from its DER or BER encoding; throws for anything else. */
export const parseRevocationList = (der: Uint8Array): RevocationListData => new RevocationList(der);
