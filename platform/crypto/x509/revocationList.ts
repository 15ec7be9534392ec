import { createHash } from 'node:crypto';
import {
  BerError,
  Tag,
  childrenOf,
  context,
  contextSet,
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
import { friendlyName, nameText, readableName, sameName } from './names';
import { expectSameAlgorithm, readSigned, type AlgorithmIdentifier, type SignedPart } from './signed';

/** When and why a certificate was revoked, as a list or an OCSP service tells it. */
export interface Revocation {
  readonly revokedAt: Date;
  /** CRLReason by its number, where one is told. 8 takes an entry back (only in delta lists). */
  readonly reason?: number;
  /** RFC 5280, 5.3.2: since when the key may have been in strange hands, often earlier than the revocation. */
  readonly invalidSince?: Date;
}

/** RFC 6960, 4.4.5: OCSP services tell this date in the same way. */
export function readInvalidityDate(
  extensions: ReadonlyMap<string, Extension>,
): Pick<Revocation, 'invalidSince'> {
  const date = extensions.get(ExtensionOid.invalidityDate);
  return date ? { invalidSince: timeOf(readWhole(date.value, Tag.generalizedTime)) } : {};
}

/** Which certificates a list speaks of. */
export interface ListScope {
  readonly onlyUserCertificates: boolean;
  readonly onlyAuthorityCertificates: boolean;
  readonly onlyAttributeCertificates: boolean;
  /** Covers some reasons only: a certificate that it does not hold may be revoked for another one. */
  readonly onlySomeReasons: boolean;
  /** Holds certificates of other issuers too. */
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
  /** Decimal text; an empty one without a number. */
  readonly crlNumber: string;
  /** Tells only what changed since an earlier list: it proves nothing on its own. */
  readonly isDelta: boolean;
  /** Undefined for a list of all certificates of its issuer. */
  readonly scope: ListScope | undefined;
  /** SHA-1 of the whole list, 40 lower-case hexadecimal digits. */
  readonly thumbprint: string;
  /** The entry of a certificate; undefined when the list does not hold it or is another issuer's. */
  find(certificate: Pick<CertificateData, 'serialBytes' | 'issuer'>): Revocation | undefined;
  /** Of all entries, as `serialKey` writes them. */
  serials(): Iterable<string>;
}

/** Lists of large authorities have a million entries: no object is made for those that are only stepped over. */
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

/** A serial number as a key: some authorities write it with leading zeros in one place and without them in another. */
export function serialKey(serialBytes: Uint8Array): string {
  const { buffer, byteOffset, length } = withoutZeros(serialBytes);
  return Buffer.from(buffer, byteOffset, length).toString('hex');
}

function readEntry(bytes: Uint8Array, at: number): { time: Date; extensions: Map<string, Extension> } {
  const [, time, extensions] = childrenOf(expectTag(readBer(bytes, at), Tag.sequence));
  if (!time) throw new BerError('A revoked certificate without a time');
  return { time: timeOf(time), extensions: readExtensions(extensions) };
}

function readScope(value: Uint8Array): ListScope {
  const fields = childrenOf(readWhole(value, Tag.sequence));
  const flag = (n: number): boolean => (fields.find(({ tag }) => tag === context(n))?.body[0] ?? 0) !== 0;
  return {
    onlyUserCertificates: flag(1),
    onlyAuthorityCertificates: flag(2),
    onlySomeReasons: fields.some(({ tag }) => tag === context(3)),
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
  readonly scope: ListScope | undefined;
  readonly #entries: Uint8Array;
  /** Whoever signs or has signed hundreds of files is looked for each time. */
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
    this.issuer = readableName(take(Tag.sequence));
    const thisUpdate = take(Tag.utcTime, Tag.generalizedTime);
    if (!thisUpdate) throw new BerError('A revocation list without its time');
    this.thisUpdate = timeOf(thisUpdate);
    const nextUpdate = take(Tag.utcTime, Tag.generalizedTime);
    this.nextUpdate = nextUpdate && timeOf(nextUpdate);
    this.#entries = take(Tag.sequence)?.body ?? new Uint8Array();
    const extensions = take(contextSet(0));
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
    // Finds out at native speed that a list does not hold the number; what it does find may be part of something else.
    if (!Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes(Buffer.from(serial)))
      return undefined;
    for (let at = 0; at < bytes.length;) {
      const entry = headerAt(bytes, at);
      if (entry.end > bytes.length) throw new BerError('The revocation list ends inside an entry');
      if (indirect) {
        // RFC 5280, 5.3.3: an entry without an issuer of its own has that of the entry before it.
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

/** Reads one revocation list from its DER or BER encoding; throws `BerError` for anything else. */
export const parseRevocationList = (der: Uint8Array): RevocationListData => new RevocationList(der);
