import { randomBytes } from 'node:crypto';
import { hashBytes, hashNameByOid, hashOid, type HashName } from '../algorithms/hash';
import {
  BerError,
  Tag,
  bitStringOf,
  childrenOf,
  contextTag,
  constructedContextTag,
  expectTag,
  firstOf,
  octetStringOf,
  octetsOf,
  oidOf,
  readWhole,
  timeOf,
  type BerValue,
} from '../asn1/ber';
import { der, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { equalBytes } from '../bytes';
import { MAX_CANDIDATES } from '../cms/certificateId';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { encodeExtension, readExtensions } from '../x509/extensions';
import { sameName } from '../x509/names';
import { readInvalidityDate, type Revocation, type RevocationListData } from '../x509/revocationList';
import { readAlgorithm, type SignedPart } from '../x509/signed';
import { readServiceAnswer, sendRequest, type SendRequest, type ServiceConnection } from './http';
import {
  CLOCK_SKEW_MS,
  ON_HOLD,
  isConclusive,
  isRevokedLater,
  mayBeBackdated,
  statusFromCrl,
  type RevocationStatus,
  type StatusQuestion,
} from './crlStatus';
import { OCSP_REFUSALS } from './refusalsInWords';
import { isSignedBy } from './signedBy';
import { hasUnknownCriticalExtension, isMeantFor, skipsRevocationCheck } from './usage';

/** RFC 6960, 4.2.1: 0 when the responder answered, else why it did not. */
export type OcspResponseStatus = 0 | 1 | 2 | 3 | 5 | 6;

/** What the responder says about one certificate. */
export interface OcspEntry extends Partial<Revocation> {
  /** Undefined if the hash algorithm is unknown. The entry then matches no certificate. */
  readonly hash: HashName | undefined;
  readonly issuerNameHash: Uint8Array;
  readonly issuerKeyHash: Uint8Array;
  readonly serialBytes: Uint8Array;
  readonly status: 'good' | 'revoked' | 'unknown';
  readonly thisUpdate: Date;
  readonly nextUpdate?: Date;
}

/** A parsed BasicOCSPResponse, the signed part of an OCSP response. Signatures store it as evidence. */
export interface OcspAnswer extends SignedPart {
  /** The BasicOCSPResponse. */
  readonly der: Uint8Array;
  readonly responder: { readonly name: Uint8Array } | { readonly keyHash: Uint8Array };
  readonly producedAt: Date;
  readonly entries: readonly OcspEntry[];
  readonly nonce?: Uint8Array;
  /** The answer has an unknown critical extension, so only a revocation in it counts. */
  readonly hasUnknownDemand: boolean;
  readonly certificates: readonly CertificateData[];
}

export type OcspVerdict =
  | { readonly state: 'good'; readonly entry: OcspEntry; readonly responder: CertificateData }
  | { readonly state: 'revoked'; readonly entry: OcspEntry; readonly responder: CertificateData }
  | { readonly state: 'unknown'; readonly entry: OcspEntry; readonly responder: CertificateData }
  | { readonly state: 'refused'; readonly reason: OcspRefusal };

export type OcspRefusal =
  | 'otherCertificate'
  | 'responderNotFound'
  | 'responderNotEntitled'
  | 'responderExpired'
  | 'responderRevoked'
  | 'badSignature'
  | 'wrongNonce'
  | 'notYetValid'
  | 'stale'
  | 'unknownCriticalExtension';

export interface OcspCheck {
  readonly answer: OcspAnswer;
  readonly certificate: CertificateData;
  readonly issuer: CertificateData;
  /** The moment for which the status is asked. */
  readonly time: Date;
  /** The time of the check, if `time` is in the past. */
  readonly now?: Date;
  /** The nonce of the request. An answer with another nonce is refused; one without a nonce only has to be current. */
  readonly nonce?: Uint8Array;
  /** Candidates for the responder's certificate, in addition to those in the answer. */
  readonly certificates?: readonly CertificateData[];
  /** Used to check whether the responder's certificate is revoked. */
  readonly revocationLists?: readonly RevocationListData[];
  readonly countsAlways?: StatusQuestion['countsAlways'];
}

const BASIC_RESPONSE = '1.3.6.1.5.5.7.48.1.1';
const NONCE = '1.3.6.1.5.5.7.48.1.2';
const NONCE_BYTES = 16;

/**
 * How long an answer without `nextUpdate` counts as current. RFC 6960, 4.2.2.1: newer data is then always available.
 */
const MAX_AGE_MS = 24 * 60 * 60_000;

const keyBits = ({ spki }: CertificateData): Uint8Array =>
  bitStringOf(expectTag(childrenOf(readWhole(spki, Tag.sequence))[1], Tag.bitString));

export function buildOcspRequest({
  certificate,
  issuer,
  nonce,
}: {
  certificate: CertificateData;
  issuer: CertificateData;
  nonce?: Uint8Array;
}): Uint8Array {
  // SHA-1 is safe here, as it only identifies the issuer, and every responder supports it.
  const hash = 'sha1';
  const id = derSequence(
    derSequence(derOid(hashOid(hash)), derNull()),
    derOctets(hashBytes(hash, certificate.issuer)),
    derOctets(hashBytes(hash, keyBits(issuer))),
    der(Tag.integer, certificate.serialBytes),
  );
  const extensions = nonce
    ? [
        der(
          constructedContextTag(2),
          derSequence(encodeExtension({ oid: NONCE, critical: false, value: derOctets(nonce) })),
        ),
      ]
    : [];
  return derSequence(derSequence(derSequence(derSequence(id)), ...extensions));
}

/** Parses an OCSPResponse or a bare BasicOCSPResponse. `answer` is set if the status is 0. */
export function parseOcspResponse(response: Uint8Array): {
  readonly status: OcspResponseStatus;
  readonly answer?: OcspAnswer;
} {
  const [status, wrapped] = childrenOf(readWhole(response, Tag.sequence));
  if (status?.tag === Tag.sequence) return { status: 0, answer: readAnswer(response) };
  const code = expectTag(status, Tag.enumerated).body[0] as OcspResponseStatus;
  if (code !== 0) return { status: code };
  const [type, bytes] = childrenOf(
    expectTag(childrenOf(expectTag(wrapped, constructedContextTag(0)))[0], Tag.sequence),
  );
  if (!type || oidOf(type) !== BASIC_RESPONSE) throw new BerError('An OCSP answer of an unknown kind');
  return { status: 0, answer: readAnswer(octetStringOf(bytes)) };
}

function readAnswer(basic: Uint8Array): OcspAnswer {
  const [tbs, algorithm, signature, enclosed] = childrenOf(readWhole(basic, Tag.sequence));
  const fields = childrenOf(expectTag(tbs, Tag.sequence));
  if (fields[0]?.tag === constructedContextTag(0)) fields.shift();
  const [id, producedAt, entries, extensions] = fields;
  if (!id || !producedAt) throw new BerError('An OCSP answer without its fields');
  const asked = readExtensions(extensions && childrenOf(expectTag(extensions, constructedContextTag(1)))[0]);
  const nonce = asked.get(NONCE);
  const certificates = enclosed && childrenOf(expectTag(enclosed, constructedContextTag(0)))[0];
  const read = childrenOf(expectTag(entries, Tag.sequence)).map(readEntry);
  return {
    der: basic,
    tbs: tbs!.raw,
    signatureAlgorithm: readAlgorithm(algorithm),
    signature: bitStringOf(expectTag(signature, Tag.bitString)),
    responder: readResponder(id),
    producedAt: timeOf(producedAt),
    entries: read.map(({ entry }) => entry),
    // RFC 8954, 2.1: the extension's value contains the nonce as an OCTET STRING. Some services write only the bytes.
    nonce:
      nonce &&
      (nonce.value[0] === Tag.octetString ? octetsOf(readWhole(nonce.value, Tag.octetString)) : nonce.value),
    hasUnknownDemand:
      read.some(({ isDemanding }) => isDemanding) ||
      [...asked].some(([oid, { critical }]) => critical && oid !== NONCE),
    certificates: certificates ? childrenOf(certificates).map(({ raw }) => parseCertificate(raw)) : [],
  };
}

function readResponder(id: BerValue): OcspAnswer['responder'] {
  const value = childrenOf(id)[0];
  return id.tag === constructedContextTag(1)
    ? { name: expectTag(value, Tag.sequence).raw }
    : { keyHash: octetsOf(expectTag(expectTag(id, constructedContextTag(2)) && value, Tag.octetString)) };
}

const STATUS = new Map([
  [contextTag(0), 'good'],
  [constructedContextTag(1), 'revoked'],
  [contextTag(2), 'unknown'],
] as const);

function readEntry(value: BerValue): { entry: OcspEntry; isDemanding: boolean } {
  const [id, status, thisUpdate, ...rest] = childrenOf(expectTag(value, Tag.sequence));
  const [algorithm, name, key, serial] = childrenOf(expectTag(id, Tag.sequence));
  const state = status && STATUS.get(status.tag);
  if (!state || !thisUpdate) throw new BerError('An OCSP entry without its status');
  const [revokedAt, reason] = state === 'revoked' ? childrenOf(status) : [];
  const nextUpdate = rest.find(({ tag }) => tag === constructedContextTag(0));
  const extensions = rest.find(({ tag }) => tag === constructedContextTag(1));
  const more = readExtensions(extensions && childrenOf(extensions)[0]);
  const entry: OcspEntry = {
    hash: hashNameByOid(readAlgorithm(algorithm).oid),
    issuerNameHash: octetStringOf(name),
    issuerKeyHash: octetStringOf(key),
    serialBytes: expectTag(serial, Tag.integer).body,
    status: state,
    thisUpdate: timeOf(thisUpdate),
    ...(revokedAt && {
      revokedAt: timeOf(revokedAt),
      ...(reason && { reason: childrenOf(reason)[0]?.body[0] }),
      ...readInvalidityDate(more),
    }),
    ...(nextUpdate && { nextUpdate: timeOf(firstOf(nextUpdate)) }),
  };
  return { entry, isDemanding: [...more.values()].some(({ critical }) => critical) };
}

const isMeant = (entry: OcspEntry, certificate: CertificateData, issuer: CertificateData): boolean =>
  entry.hash !== undefined &&
  equalBytes(entry.serialBytes, certificate.serialBytes) &&
  equalBytes(entry.issuerKeyHash, hashBytes(entry.hash, keyBits(issuer))) &&
  // The issuer's name may be written differently in the two certificates, so accept the hash of either.
  [certificate.issuer, issuer.subject].some((name) =>
    equalBytes(entry.issuerNameHash, hashBytes(entry.hash!, name)),
  );

/** The certificates that match the responder's name or key hash in the answer. */
function namedResponders(answer: OcspAnswer, others: readonly CertificateData[]): CertificateData[] {
  const { responder } = answer;
  return [...answer.certificates, ...others]
    .filter((certificate) =>
      'name' in responder
        ? sameName(responder.name, certificate.subject)
        : equalBytes(responder.keyHash, hashBytes('sha1', keyBits(certificate))),
    )
    .slice(0, MAX_CANDIDATES);
}

/** Finds the responder's certificate in the answer or in `certificates`. */
export function findResponder(
  answer: OcspAnswer,
  certificates: readonly CertificateData[] = [],
): CertificateData | undefined {
  const named = namedResponders(answer, certificates);
  return named.find((certificate) => verifyOcspSignature(answer, certificate)) ?? named[0];
}

/** Checks only the signature, not whether the responder is authorized to answer. */
export const verifyOcspSignature = (answer: OcspAnswer, responder: CertificateData): boolean =>
  isSignedBy(answer, responder);

/**
 * RFC 6960, 4.2.2.2: an answer must come from the issuer itself, or from a responder whose certificate the issuer has
 * signed for this purpose.
 */
function responderRefusal(responder: CertificateData, check: OcspCheck): OcspRefusal | undefined {
  const { answer, issuer, time, now = time, revocationLists = [] } = check;
  if (!isSignedBy(answer, responder)) return 'badSignature';
  if (equalBytes(responder.spki, issuer.spki) && sameName(responder.subject, issuer.subject))
    return undefined;
  const isEntitled =
    isMeantFor(responder, 'ocspSigning') &&
    !hasUnknownCriticalExtension(responder) &&
    sameName(responder.issuer, issuer.subject) &&
    isSignedBy(responder, issuer);
  if (!isEntitled) return 'responderNotEntitled';
  const { producedAt } = answer;
  if (producedAt < responder.notBefore || producedAt > responder.notAfter) return 'responderExpired';
  const question = { certificate: responder, issuer, time: producedAt, now, countsAlways: mayBeBackdated };
  const isRevoked =
    !skipsRevocationCheck(responder, 'ocspSigning') &&
    revocationLists.some((list) => statusFromCrl(list, question).state === 'revoked');
  return isRevoked ? 'responderRevoked' : undefined;
}

const endOf = ({ thisUpdate, nextUpdate }: OcspEntry): Date =>
  nextUpdate ?? new Date(thisUpdate.getTime() + MAX_AGE_MS);

/**
 * Checks the signature, the responder's authorization, the entry about the certificate, its validity period and the
 * nonce.
 */
export function checkOcspAnswer(check: OcspCheck): OcspVerdict {
  const { answer, certificate, issuer, time, now = time, nonce, certificates = [], countsAlways } = check;
  const refused = (reason: OcspRefusal): OcspVerdict => ({ state: 'refused', reason });

  const entries = answer.entries.filter((one) => isMeant(one, certificate, issuer));
  const entry = entries.find(({ status }) => status === 'revoked') ?? entries[0];
  if (!entry) return refused('otherCertificate');

  const named = namedResponders(answer, [issuer, ...certificates]);
  if (named.length === 0) return refused('responderNotFound');
  const refusals = named.map((responder) => responderRefusal(responder, check));
  const responder = named[refusals.indexOf(undefined)];
  if (!responder) return refused(refusals.find((reason) => reason !== 'badSignature') ?? 'badSignature');

  const { revokedAt } = entry;
  const isLater =
    revokedAt !== undefined && isRevokedLater({ time, now, countsAlways }, { ...entry, revokedAt });
  const state = isLater ? 'good' : entry.status;
  if (nonce && answer.nonce && !equalBytes(nonce, answer.nonce)) return refused('wrongNonce');
  if (state !== 'revoked') {
    if (answer.hasUnknownDemand) return refused('unknownCriticalExtension');
    if (entry.thisUpdate.getTime() > now.getTime() + CLOCK_SKEW_MS) return refused('notYetValid');
  }

  const isFresh = isConclusive({ certificate, issuer, time, now }, entry.thisUpdate, endOf(entry));
  // A revocation is permanent, so even an old answer proves it.
  const isFinal = entry.status === 'revoked' && entry.reason !== ON_HOLD;
  if (!isFresh && !isFinal) return refused('stale');
  return { state, entry, responder };
}

/** Returns the result of `checkOcspAnswer` as a `RevocationStatus`, for chain checks. */
export function statusFromOcsp(
  answer: OcspAnswer,
  question: StatusQuestion & Pick<OcspCheck, 'certificates' | 'revocationLists'>,
): RevocationStatus {
  const verdict = checkOcspAnswer({ ...question, answer });
  if (verdict.state === 'refused' || verdict.state === 'unknown') return { state: 'unknown' };
  const { thisUpdate, revokedAt, reason, invalidSince } = verdict.entry;
  const nextUpdate = revokedAt ? undefined : endOf(verdict.entry);
  return verdict.state === 'good'
    ? { state: 'good', thisUpdate, nextUpdate }
    : { state: 'revoked', thisUpdate, revokedAt: revokedAt!, reason, invalidSince };
}

const REFUSALS: Readonly<Record<number, string>> = {
  1: 'не понимает запрос',
  2: 'неисправна',
  3: 'просит повторить запрос позже',
  5: 'принимает только подписанные запросы',
  6: 'не отвечает за этот сертификат',
};

/**
 * Asks `service`, or else the OCSP addresses in the certificate, one after the other. Rejects if there is no valid
 * answer; "revoked" and "unknown" are valid ones.
 */
export async function requestOcsp({
  certificate,
  issuer,
  service,
  now,
  send = sendRequest,
  revocationLists,
}: {
  certificate: CertificateData;
  issuer: CertificateData;
  service?: ServiceConnection;
  now: Date;
  send?: SendRequest;
} & Pick<OcspCheck, 'revocationLists'>): Promise<{
  readonly answer: OcspAnswer;
  readonly verdict: Exclude<OcspVerdict, { state: 'refused' }>;
}> {
  const services = service?.url ? [service] : certificate.ocspUrls.map((url) => ({ ...service, url }));
  let failure: unknown = new Error('В сертификате не указана служба OCSP');
  for (const place of services) {
    const nonce = new Uint8Array(randomBytes(NONCE_BYTES));
    try {
      const response = await send({
        ...place,
        body: buildOcspRequest({ certificate, issuer, nonce }),
        contentType: 'application/ocsp-request',
        accept: 'application/ocsp-response',
      });
      const { status, answer } = readServiceAnswer('службы OCSP', place, () => parseOcspResponse(response));
      if (!answer) throw new Error(`Служба OCSP ${REFUSALS[status] ?? `отвечает: ${status}`}`);
      const verdict = checkOcspAnswer({ revocationLists, answer, certificate, issuer, nonce, time: now });
      if (verdict.state === 'refused') throw new Error(OCSP_REFUSALS[verdict.reason]);
      return { answer, verdict };
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}
