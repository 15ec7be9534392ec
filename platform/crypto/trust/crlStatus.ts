import { childrenOf, constructedContextTag, readWhole, Tag, type BerValue } from '../asn1/ber';
import type { CertificateData } from '../x509/certificate';
import { ExtensionOid } from '../x509/extensions';
import { sameName } from '../x509/names';
import type { Revocation, RevocationListData } from '../x509/revocationList';
import { isSignedBy } from './signedBy';

/** Tolerated difference between the clocks of CAs and of this computer. */
export const CLOCK_SKEW_MS = 5 * 60_000;

/** CRLReason certificateHold: a suspension, the only revocation that can end. */
export const ON_HOLD = 6;

/** CRLReason in delta lists: the suspension from an earlier list has ended. */
const REMOVE_FROM_CRL = 8;

/** What one revocation list or OCSP response says about a certificate at the time asked for. */
export type RevocationStatus =
  | {
      readonly state: 'good';
      readonly thisUpdate: Date;
      /**
       * Undefined if the certificate was revoked only after the time asked for, because newer data cannot change that, or if a
       * delta list has ended its suspension.
       */
      readonly nextUpdate?: Date;
    }
  | (Revocation & { readonly state: 'revoked'; readonly thisUpdate: Date })
  | {
      readonly state: 'unknown';
      /**
       * The date of a list that would prove that the certificate is not revoked, if the list were not dated in the future. The
       * computer's clock may be slow.
       */
      readonly goodFrom?: Date;
    };

export interface StatusQuestion {
  readonly certificate: CertificateData;
  readonly issuer: CertificateData;
  readonly time: Date;
  readonly now: Date;
  /** Returns whether a revocation also counts for the time before it, as for a stolen key. By default none does. */
  readonly countsAlways?: (revocation: Revocation) => boolean;
}

/**
 * Whether the certificate was revoked only after `time`. Always false if `time` is now: a revocation that seems to be
 * in the future comes from a CA whose clock is ahead.
 */
export const isRevokedLater = (
  { time, now, countsAlways }: Pick<StatusQuestion, 'time' | 'now' | 'countsAlways'>,
  revocation: Revocation,
): boolean => {
  const { revokedAt, invalidSince = revokedAt } = revocation;
  return time < now && revokedAt > time && invalidSince > time && !countsAlways?.(revocation);
};

/** CRLReasons for a stolen key: of the holder, of a CA, of an attribute authority. */
const KEY_COMPROMISE: readonly (number | undefined)[] = [1, 2, 10];

/**
 * Whether the key of a revoked time-stamp or OCSP service may be stolen. A thief can date new signatures back to
 * before the revocation. RFC 3161, 4: without a reason, this has to be assumed.
 */
export const mayBeBackdated = ({ reason }: Revocation): boolean =>
  reason === undefined || KEY_COMPROMISE.includes(reason);

/**
 * Like `mayBeBackdated`, but for the CAs above a time-stamp or OCSP service. RFC 3161 assumes theft only for the service
 * itself, so the revocation of a CA must state it as the reason.
 */
export const isKeyStolen = ({ reason }: Revocation): boolean => KEY_COMPROMISE.includes(reason);

/**
 * Reads the certificate's status from a revocation list. The list must be signed with the key that signed the certificate,
 * because a CA that has changed its key keeps one list per key. To prove that the certificate is not revoked, the list must also
 * be current and have no unknown critical extensions.
 */
export function statusFromCrl(list: RevocationListData, question: StatusQuestion): RevocationStatus {
  const { certificate, issuer, now } = question;
  if (!sameName(list.issuer, certificate.issuer) || !isSignedBy(list, issuer)) return { state: 'unknown' };
  // If the issuer's certificate does not allow signing lists (`cRLSign`), the list proves no certificate good. Its revocations
  // still count, because the CA may have another certificate for the same key that allows it.
  const maySignLists = issuer.keyUsage?.includes('cRLSign') ?? true;
  const { thisUpdate, nextUpdate } = list;
  const entry = list.find(certificate);
  const isEarly = thisUpdate.getTime() > now.getTime() + CLOCK_SKEW_MS;
  const asListed: RevocationStatus = isEarly
    ? { state: 'unknown', goodFrom: thisUpdate }
    : { state: 'good', thisUpdate, nextUpdate: entry ? undefined : nextUpdate };
  const good: RevocationStatus = maySignLists && isUnderstood(list) ? asListed : { state: 'unknown' };
  const isFresh = !!nextUpdate && isConclusive(question, thisUpdate, nextUpdate);
  if (!entry) return isFresh && covers(list, certificate) ? good : { state: 'unknown' };
  if (isRevokedLater(question, entry)) return good;
  // A revocation is permanent, so even an old list proves it. A suspension may have ended since.
  if ((entry.reason === ON_HOLD || entry.reason === REMOVE_FROM_CRL) && !isFresh) return { state: 'unknown' };
  if (entry.reason === REMOVE_FROM_CRL) return good;
  return { state: 'revoked', thisUpdate, ...entry };
}

/**
 * Whether data that is valid from `thisUpdate` to `nextUpdate` can prove that the certificate was not revoked at
 * `time`. Data from after the certificate's expiry cannot, because CAs drop expired certificates.
 */
export const isConclusive = (
  { certificate, time }: StatusQuestion,
  thisUpdate: Date,
  nextUpdate: Date,
): boolean =>
  nextUpdate.getTime() >= time.getTime() - CLOCK_SKEW_MS &&
  thisUpdate.getTime() <= certificate.notAfter.getTime() + CLOCK_SKEW_MS;

const SUPPORTED_CRITICAL: readonly string[] = [
  ExtensionOid.issuingDistributionPoint,
  ExtensionOid.deltaCrlIndicator,
];

/**
 * False for indirect lists, which contain certificates of other issuers, and for lists with unknown critical
 * extensions.
 */
const isUnderstood = ({ scope, extensions }: RevocationListData): boolean =>
  !scope?.indirect &&
  [...extensions].every(([oid, { critical }]) => !critical || SUPPORTED_CRITICAL.includes(oid));

/** Whether the list would contain the certificate if it were revoked, for any reason. */
function covers({ scope, extensions, isDelta }: RevocationListData, certificate: CertificateData): boolean {
  if (isDelta) return false;
  if (!scope) return true;
  const isAuthority = certificate.basicConstraints?.ca ?? false;
  if (isAuthority ? scope.onlyUserCertificates : scope.onlyAuthorityCertificates) return false;
  if (scope.onlySomeReasons || scope.onlyAttributeCertificates) return false;
  const list = childrenOf(
    readWhole(extensions.get(ExtensionOid.issuingDistributionPoint)!.value, Tag.sequence),
  );
  if (!list.some(({ tag }) => tag === constructedContextTag(0))) return true;
  // The CA has split its list into parts, and the certificate must name the address of this part.
  const own = certificate.extensions.get(ExtensionOid.crlDistributionPoints);
  const points = own ? childrenOf(readWhole(own.value, Tag.sequence)) : [];
  const named = points.flatMap((point) => fullNames(childrenOf(point)));
  return fullNames(list).some((name) => named.includes(name));
}

/** The full names of a distribution point, each as its encoded bytes in a Latin-1 string. */
function fullNames(fields: readonly BerValue[]): string[] {
  const name = fields.find(({ tag }) => tag === constructedContextTag(0));
  const full = name && childrenOf(name).find(({ tag }) => tag === constructedContextTag(0));
  return full ? childrenOf(full).map(({ raw }) => Buffer.from(raw).toString('latin1')) : [];
}
