import { childrenOf, contextSet, readWhole, Tag, type BerValue } from '../asn1/ber';
import type { CertificateData } from '../x509/certificate';
import { ExtensionOid } from '../x509/extensions';
import { sameName } from '../x509/names';
import type { Revocation, RevocationListData } from '../x509/revocationList';
import { isSignedBy } from './signedBy';

/** Clocks of authorities and workstations differ by this much without anybody being at fault. */
export const CLOCK_SKEW_MS = 5 * 60_000;

/** The one reason that can be taken back. */
export const ON_HOLD = 6;

/** In a list of changes: the hold of an earlier list has ended. */
const TAKEN_BACK = 8;

/** What one source says about a certificate at the time asked for. */
export type RevocationStatus =
  | {
      readonly state: 'good';
      readonly thisUpdate: Date;
      /** Missing if the list or answer names the certificate all the same, as revoked after the time asked for. */
      readonly nextUpdate?: Date;
    }
  | (Revocation & { readonly state: 'revoked'; readonly thisUpdate: Date })
  | {
      readonly state: 'unknown';
      /** A list that would clear the certificate is of this later time: the computer's clock may be slow. */
      readonly clearedFrom?: Date;
    };

export interface StatusQuestion {
  readonly certificate: CertificateData;
  readonly issuer: CertificateData;
  readonly time: Date;
  readonly now: Date;
  /** Tells the revocations that count for the time before them as well; none when not given. */
  readonly countsAlways?: (revocation: Revocation) => boolean;
}

/**
 * Whether a certificate was revoked only after the time asked about. As of now whatever an authority has published
 * counts at once: its clock may be ahead of ours.
 */
export const isRevokedLater = (
  { time, now, countsAlways }: Pick<StatusQuestion, 'time' | 'now' | 'countsAlways'>,
  revocation: Revocation,
): boolean => {
  const { revokedAt, invalidSince = revokedAt } = revocation;
  return time < now && revokedAt > time && invalidSince > time && !countsAlways?.(revocation);
};

/** The reasons that report a stolen key: of the holder, of an authority, of an attribute authority. */
const STOLEN_KEY: readonly (number | undefined)[] = [1, 2, 10];

/**
 * Whoever has the key of a service that dates what it signs can date it back to before the revocation. RFC 3161, 4:
 * without a reason that has to be assumed.
 */
export const mayBeBackdated = ({ reason }: Revocation): boolean =>
  reason === undefined || STOLEN_KEY.includes(reason);

/** The same for the authorities above such a service, which have to be reported. */
export const isKeyStolen = ({ reason }: Revocation): boolean => STOLEN_KEY.includes(reason);

/**
 * What a revocation list says. Only a list signed with the very key that signed the certificate counts: authorities
 * that changed their key keep a list for each. To clear a certificate a list also has to be understood and of its time.
 */
export function statusFromCrl(list: RevocationListData, question: StatusQuestion): RevocationStatus {
  const { certificate, issuer, now } = question;
  if (!sameName(list.issuer, certificate.issuer) || !isSignedBy(list, issuer)) return { state: 'unknown' };
  // Of one key's certificates some may say that it signs lists, and others not: whom it has revoked is revoked by all.
  const mayClearAnybody = issuer.keyUsage?.includes('cRLSign') ?? true;
  const { thisUpdate, nextUpdate } = list;
  const entry = list.find(certificate);
  const isEarly = thisUpdate.getTime() > now.getTime() + CLOCK_SKEW_MS;
  const mayClear: RevocationStatus = isEarly
    ? { state: 'unknown', clearedFrom: thisUpdate }
    : { state: 'good', thisUpdate, nextUpdate: entry ? undefined : nextUpdate };
  const good: RevocationStatus = mayClearAnybody && isUnderstood(list) ? mayClear : { state: 'unknown' };
  const isFresh = !!nextUpdate && isConclusive(question, thisUpdate, nextUpdate);
  if (!entry) return isFresh && covers(list, certificate) ? good : { state: 'unknown' };
  if (isRevokedLater(question, entry)) return good;
  // Who is revoked stays so, however old the list is; a hold may have ended since.
  if ((entry.reason === ON_HOLD || entry.reason === TAKEN_BACK) && !isFresh) return { state: 'unknown' };
  if (entry.reason === TAKEN_BACK) return good;
  return { state: 'revoked', thisUpdate, ...entry };
}

/**
 * Whether data from `thisUpdate` to `nextUpdate` can show that nothing was wrong at the time. Authorities forget
 * certificates once they have expired.
 */
export const isConclusive = (
  { certificate, time }: StatusQuestion,
  thisUpdate: Date,
  nextUpdate: Date,
): boolean =>
  nextUpdate.getTime() >= time.getTime() - CLOCK_SKEW_MS &&
  thisUpdate.getTime() <= certificate.notAfter.getTime() + CLOCK_SKEW_MS;

const HEEDED: readonly string[] = [ExtensionOid.issuingDistributionPoint, ExtensionOid.deltaCrlIndicator];

/** Lists that hold other issuers' certificates too and lists with unknown demands are left aside. */
const isUnderstood = ({ scope, extensions }: RevocationListData): boolean =>
  !scope?.indirect && [...extensions].every(([oid, { critical }]) => !critical || HEEDED.includes(oid));

/** Whether the certificate would stand in the list if it were revoked, for whatever reason. */
function covers({ scope, extensions, isDelta }: RevocationListData, certificate: CertificateData): boolean {
  if (isDelta) return false;
  if (!scope) return true;
  const isAuthority = certificate.basicConstraints?.ca ?? false;
  if (isAuthority ? scope.onlyUserCertificates : scope.onlyAuthorityCertificates) return false;
  if (scope.onlySomeReasons || scope.onlyAttributeCertificates) return false;
  const list = childrenOf(
    readWhole(extensions.get(ExtensionOid.issuingDistributionPoint)!.value, Tag.sequence),
  );
  if (!list.some(({ tag }) => tag === contextSet(0))) return true;
  // The list is one of several parts: the certificate has to name it.
  const own = certificate.extensions.get(ExtensionOid.crlDistributionPoints);
  const points = own ? childrenOf(readWhole(own.value, Tag.sequence)) : [];
  const named = points.flatMap((point) => fullNames(childrenOf(point)));
  return fullNames(list).some((name) => named.includes(name));
}

/** The full names in the fields of a distribution point, each as the text of its bytes. */
function fullNames(fields: readonly BerValue[]): string[] {
  const name = fields.find(({ tag }) => tag === contextSet(0));
  const full = name && childrenOf(name).find(({ tag }) => tag === contextSet(0));
  return full ? childrenOf(full).map(({ raw }) => Buffer.from(raw).toString('latin1')) : [];
}
