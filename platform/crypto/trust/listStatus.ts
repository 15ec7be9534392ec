import { childrenOf, contextSet, readWhole, Tag, type BerValue } from '../asn1/ber';
import type { CertificateData } from '../x509/certificate';
import { ExtensionOid } from '../x509/extensions';
import type { RevocationListData } from '../x509/revocationList';
import { isSameName } from './nameKeys';
import { isSignedBy } from './signedBy';

/** Clocks of authorities and workstations differ by this much without anybody being at fault. */
export const CLOCK_SKEW_MS = 5 * 60_000;

/** The one reason that can be taken back. */
export const ON_HOLD = 6;

/** What one source says about a certificate at the time asked for. */
export type RevocationStatus =
  | { readonly state: 'good'; readonly thisUpdate: Date }
  | {
      readonly state: 'revoked';
      readonly thisUpdate: Date;
      readonly revokedAt: Date;
      readonly reason: number;
    }
  | { readonly state: 'unknown' };

export interface StatusQuestion {
  readonly certificate: CertificateData;
  readonly issuer: CertificateData;
  readonly time: Date;
  readonly now: Date;
}

/**
 * What a revocation list says. Only a list signed with the very key that signed the certificate counts: authorities
 * that changed their key keep a list for each.
 */
export function statusByList(list: RevocationListData, question: StatusQuestion): RevocationStatus {
  const { certificate, issuer, time, now } = question;
  const mayJudge =
    isSameName(list.issuer, certificate.issuer) &&
    isUnderstood(list) &&
    covers(list, certificate) &&
    list.thisUpdate.getTime() <= now.getTime() + CLOCK_SKEW_MS &&
    (!issuer.keyUsage || issuer.keyUsage.includes('cRLSign')) &&
    isSignedBy(list, issuer);
  if (!mayJudge) return { state: 'unknown' };
  const { thisUpdate } = list;
  const isFresh = !!list.nextUpdate && isConclusive(question, thisUpdate, list.nextUpdate);
  const entry = list.find(certificate);
  if (!entry) return isFresh ? { state: 'good', thisUpdate } : { state: 'unknown' };
  // An old list proves nothing about those that it does not hold, but who is revoked stays so.
  if (entry.reason === ON_HOLD && !isFresh) return { state: 'unknown' };
  if (entry.time > time) return { state: 'good', thisUpdate };
  return { state: 'revoked', thisUpdate, revokedAt: entry.time, reason: entry.reason };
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

/** Lists of changes, lists for other issuers and lists with unknown demands are left aside. */
const isUnderstood = (list: RevocationListData): boolean =>
  !list.isDelta &&
  !list.scope?.indirect &&
  !list.scope?.onlySomeReasons &&
  !list.scope?.onlyAttributeCertificates &&
  [...list.extensions].every(
    ([oid, { critical }]) => !critical || oid === ExtensionOid.issuingDistributionPoint,
  );

function covers({ scope, extensions }: RevocationListData, certificate: CertificateData): boolean {
  if (!scope) return true;
  const isAuthority = certificate.basicConstraints?.ca ?? false;
  if (isAuthority ? scope.onlyUserCertificates : scope.onlyAuthorityCertificates) return false;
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
