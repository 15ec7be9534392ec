/*
 * Requests time stamps (RFC 3161), decodes them and checks them. `requestTimeStamp` runs the whole
 * path: it builds a request with a random nonce, sends it, parses the response, compares the token
 * with the request and then verifies it. Parsing and verifying are separate steps, so a token
 * taken from a signature can be parsed and shown even if it turns out to be invalid. Malformed
 * data throws while parsing, whereas a readable token that fails a check gives a verdict with a
 * reason.
 */
import { randomBytes } from 'node:crypto';
import { HASH_LENGTH, hashBytes, hashNameByOid, hashOid, type HashName } from '../algorithms/hash';
import {
  BerError,
  Tag,
  childrenOf,
  contextTag,
  constructedContextTag,
  expectTag,
  firstOf,
  integerOf,
  namedBitsOf,
  octetStringOf,
  oidOf,
  readWhole,
  timeOf,
} from '../asn1/ber';
import { derBoolean, derInteger, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { equalBytes, expectBytes } from '../bytes';
import { contentBytes } from '../cms/content';
import { readSignedData, type SignedData } from '../cms/signedData';
import { MAX_CANDIDATES, matchesCertificate } from '../cms/certificateId';
import { verifySigner } from '../cms/verifySigner';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { readExtensions } from '../x509/extensions';
import { generalNameText, readGeneralName } from '../x509/generalNames';
import { nameText } from '../x509/names';
import { readAlgorithm } from '../x509/signed';
import { readServiceAnswer, sendRequest, type SendRequest, type ServiceConnection } from './http';
import { STAMP_REFUSALS } from './refusalsInWords';
import { hasUnknownCriticalExtension, isMeantFor } from './usage';

/**
 * The fields are what the token claims. Nothing here is proven until `verifyTimeStamp` has
 * returned "valid" for it.
 */
export interface TimeStampToken {
  /** The encoded token, a ContentInfo with signed data, as signatures contain it. */
  readonly der: Uint8Array;
  readonly time: Date;
  readonly serialBytes: Uint8Array;
  readonly policy: string;
  /**
   * Kept as an identifier, not a `HashName`, so a token with an unsupported hash can still be
   * parsed and is then refused as `unknownHash`.
   */
  readonly hashOid: string;
  readonly digest: Uint8Array;
  readonly accuracy?: { readonly seconds: number; readonly millis: number; readonly micros: number };
  readonly ordering: boolean;
  readonly nonce?: bigint;
  /** The name of the service, from the token, in the text form of certificate names. */
  readonly tsaName?: string;
  readonly certificates: readonly CertificateData[];
  readonly signedData: SignedData;
}

/**
 * A valid verdict carries the certificate whose key verified the signature, which the caller needs
 * to check the chain of the service.
 */
export type TimeStampVerdict =
  | { readonly state: 'valid'; readonly service: CertificateData }
  | { readonly state: 'invalid'; readonly reason: TimeStampRefusal };

export type TimeStampRefusal =
  'otherData' | 'unknownHash' | 'serviceNotFound' | 'serviceNotEntitled' | 'serviceExpired' | 'badSignature';

const TOKEN_INFO = '1.2.840.113549.1.9.16.1.4';

export function buildTimeStampRequest({
  hash,
  digest,
  nonce,
  withCertificate = true,
}: {
  hash: HashName;
  digest: Uint8Array;
  nonce?: bigint;
  /** Whether the token must contain the service's certificate. Defaults to true. */
  withCertificate?: boolean;
}): Uint8Array {
  // The digest must be as long as the output of the named hash, for example 32 bytes for SHA-256.
  expectBytes(digest, HASH_LENGTH[hash], 'digest');
  // The order of the fields is fixed by the protocol. The wish for a certificate is false by
  // default there, so false is expressed by leaving the field out.
  return derSequence(
    derInteger(1),
    derSequence(derSequence(derOid(hashOid(hash)), derNull()), derOctets(digest)),
    ...(nonce === undefined ? [] : [derInteger(nonce)]),
    ...(withCertificate ? [derBoolean(true)] : []),
  );
}

export function parseTimeStampResponse(response: Uint8Array): {
  /** 0 and 1 mean that a token was granted. */
  readonly status: number;
  readonly statusText: string;
  readonly failInfo?: number;
  readonly token?: TimeStampToken;
} {
  // A refusal has no second element. `token` is then undefined and is left out of the result.
  const [info, token] = childrenOf(readWhole(response, Tag.sequence));
  const [status, ...rest] = childrenOf(expectTag(info, Tag.sequence));
  // The text and the failure bits are both optional, so they are told apart by tag, not by
  // position.
  const texts = rest.find(({ tag }) => tag === Tag.sequence);
  const failure = rest.find(({ tag }) => tag === Tag.bitString);
  return {
    status: Number(integerOf(expectTag(status, Tag.integer))),
    statusText: texts
      ? childrenOf(texts)
          .map(({ body }) => Buffer.from(body).toString())
          .join(' ')
      : '',
    ...(failure && { failInfo: namedBitsOf(failure)[0] }),
    ...(token && { token: parseTimeStampToken(token.raw) }),
  };
}

/** Parses the token but does not check it, see `verifyTimeStamp`. */
export function parseTimeStampToken(token: Uint8Array): TimeStampToken {
  const signedData = readSignedData(token);
  if (signedData.contentType !== TOKEN_INFO || !signedData.content) throw new BerError('Not a time stamp');
  const fields = childrenOf(readWhole(contentBytes(signedData.content), Tag.sequence));
  // The first five fields are mandatory and read by position, with the version skipped. Those
  // after them may be absent, so `optional` finds each by its tag, which is different for each of
  // them.
  const [, policy, imprint, serial, time, ...rest] = fields;
  const [algorithm, digest] = childrenOf(expectTag(imprint, Tag.sequence));
  const optional = (tag: number) => rest.find((field) => field.tag === tag);
  const accuracy = optional(Tag.sequence);
  const nonce = optional(Tag.integer);
  const service = optional(constructedContextTag(0));
  const extensions = optional(constructedContextTag(1));
  // The extensions have a context tag in place of the sequence tag that `readExtensions` expects,
  // so the tag is swapped on a copy. Without extensions, undefined is passed on.
  const demands = readExtensions(extensions && { ...extensions, tag: Tag.sequence }).values();
  // No extension of a token is interpreted here, so any critical one makes the token unacceptable.
  // Others are ignored.
  if ([...demands].some(({ critical }) => critical))
    throw new BerError('A time stamp with an unknown demand');
  return {
    der: token,
    time: timeOf(expectTag(time, Tag.generalizedTime)),
    serialBytes: expectTag(serial, Tag.integer).body,
    policy: oidOf(expectTag(policy, Tag.oid)),
    hashOid: readAlgorithm(algorithm).oid,
    digest: octetStringOf(digest),
    ...(accuracy && { accuracy: readAccuracy(childrenOf(accuracy)) }),
    ordering: (optional(Tag.boolean)?.body[0] ?? 0) !== 0,
    ...(nonce && { nonce: integerOf(nonce) }),
    ...(service && { tsaName: serviceName(firstOf(service)) }),
    certificates: signedData.certificates.map(parseCertificate),
    signedData,
  };
}

function readAccuracy(fields: ReturnType<typeof childrenOf>): NonNullable<TimeStampToken['accuracy']> {
  // A part that is missing counts as zero: an accuracy that holds only the integer 1 becomes 1
  // second, 0 millis and 0 micros.
  const part = (tag: number): number => {
    const field = fields.find((one) => one.tag === tag);
    return field ? Number(integerOf(field)) : 0;
  };
  return { seconds: part(Tag.integer), millis: part(contextTag(0)), micros: part(contextTag(1)) };
}

function serviceName(value: Parameters<typeof readGeneralName>[0]): string {
  const name = readGeneralName(value);
  // A directory name is formatted like the names in certificates, so that the two can be compared
  // as text.
  return name.kind === 'directory' ? nameText(name.name) : generalNameText(name);
}

/**
 * Checks the token's signature, its digest and the purpose of the service's certificate. To find out whether the
 * service is trusted, call `validateChain` with the purpose "timeStamping" and the token's time.
 */
export function verifyTimeStamp({
  token,
  stamped,
  certificates = [],
}: {
  token: TimeStampToken;
  /** The stamped bytes, or their digest by the hash that the token names. */
  stamped: Uint8Array | ((hash: HashName) => Uint8Array);
  /** Candidates for the service's certificate, in addition to those in the token. */
  certificates?: readonly CertificateData[];
}): TimeStampVerdict {
  const invalid = (reason: TimeStampRefusal): TimeStampVerdict => ({ state: 'invalid', reason });
  const { signedData, time } = token;

  const hash = hashNameByOid(token.hashOid);
  // MD5 is refused: another document with the same hash can be made within seconds.
  if (!hash || hash === 'md5') return invalid('unknownHash');
  // A caller that has only a digest passes a function. It receives the hash named by the token,
  // which may differ from the one the caller expects.
  const digest = stamped instanceof Uint8Array ? hashBytes(hash, stamped) : stamped(hash);
  if (!equalBytes(digest, token.digest)) return invalid('otherData');

  // A token must have exactly one signer, the service, and that signer must have signed
  // attributes.
  const [signer, second] = signedData.signers;
  if (!signer?.signedAttributes || second) return invalid('badSignature');
  // The identifier in the token may fit several certificates. The limit bounds how many signatures
  // are verified for one token, and those inside the token are tried first.
  const named = [...token.certificates, ...certificates]
    .filter((one) => matchesCertificate(signer, one))
    .slice(0, MAX_CANDIDATES);
  if (named.length === 0) return invalid('serviceNotFound');
  // The first candidate whose key verifies the signature is the service. If some matched but none
  // verifies, the signature is at fault and not a missing certificate.
  const service = named.find(
    (certificate) => verifySigner({ signedData, signer, certificate }).state === 'valid',
  );
  if (!service) return invalid('badSignature');
  if (!isMeantFor(service, 'timeStamping') || hasUnknownCriticalExtension(service))
    return invalid('serviceNotEntitled');
  // The token's own time counts, not the present, so a stamp outlives the certificate of its
  // service. Both limits are inclusive. The time is used only now because the signature over it
  // has been verified.
  if (time < service.notBefore || time > service.notAfter) return invalid('serviceExpired');
  return { state: 'valid', service };
}

/** Gets a time stamp for a digest. Rejects if the token is invalid or answers another request. */
export async function requestTimeStamp({
  service,
  hash,
  digest,
  send = sendRequest,
}: {
  service: ServiceConnection;
  hash: HashName;
  digest: Uint8Array;
  send?: SendRequest;
}): Promise<TimeStampToken> {
  // Positive and without a leading zero byte, which some services drop.
  const nonce = BigInt.asUintN(63, randomBytes(8).readBigUInt64BE()) | (1n << 62n);
  // A failure of the transport rejects here and reaches the caller unchanged.
  const response = await send({
    ...service,
    body: buildTimeStampRequest({ hash, digest, nonce }),
    contentType: 'application/timestamp-query',
    accept: 'application/timestamp-reply',
  });
  // Parsing happens inside the callback so that an unreadable answer is reported with the name of
  // the service.
  const { status, statusText, failInfo, token } = readServiceAnswer('службы штампов времени', service, () =>
    parseTimeStampResponse(response),
  );
  // A granted status without a token is treated as a refusal too.
  if (status > 1 || !token) {
    // The text "No money" without a failure number gives "No money". Number 2 without a text gives
    // "(2)", since `trim` removes the space in front. With neither, the message falls back to the
    // status.
    const reason = [statusText, failInfo === undefined ? '' : `(${failInfo})`].join(' ').trim();
    throw new Error(`Служба штампов времени отказала: ${reason || `статус ${status}`}`);
  }
  // The hash must be compared before verification, because the function passed below returns the
  // digest whatever hash the token names. A nonce is compared only if the token has one.
  if (token.hashOid !== hashOid(hash) || (token.nonce !== undefined && token.nonce !== nonce)) {
    throw new Error('Служба штампов времени ответила на другой запрос');
  }
  // No further candidates are passed, so the service's certificate must be in the token. The
  // request asks for it by default.
  const verdict = verifyTimeStamp({ token, stamped: () => digest });
  if (verdict.state !== 'valid') throw new Error(STAMP_REFUSALS[verdict.reason]);
  return token;
}
