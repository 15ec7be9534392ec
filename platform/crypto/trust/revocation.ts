import type { CertificateData } from '../x509/certificate';
import type { RevocationListData } from '../x509/revocationList';
import { ON_HOLD, statusFromCrl, type RevocationStatus, type StatusQuestion } from './crlStatus';
import { statusFromOcsp, type OcspAnswer } from './ocsp';

/** Combines all revocation data. "revoked" outweighs "good", unless newer data shows that a suspension has ended. */
export function revocationStatus({
  revocationLists,
  ocspResponses,
  certificates,
  ...question
}: StatusQuestion & {
  readonly revocationLists: readonly RevocationListData[];
  readonly ocspResponses: readonly OcspAnswer[];
  /** Candidates for the certificates of OCSP responders. */
  readonly certificates: readonly CertificateData[];
}): RevocationStatus {
  const all = [
    ...revocationLists.map((list) => attempt(() => statusFromCrl(list, question))),
    ...ocspResponses.map((answer) =>
      attempt(() => statusFromOcsp(answer, { ...question, revocationLists, certificates })),
    ),
  ];
  const statuses = all.flatMap((status) => (status.state === 'unknown' ? [] : [status]));
  const latest = Math.max(...statuses.map(({ thisUpdate }) => thisUpdate.getTime()));
  const isInForce = (status: (typeof statuses)[number]): boolean =>
    status.state === 'revoked' && (status.reason !== ON_HOLD || status.thisUpdate.getTime() === latest);
  const [good] = statuses.filter(({ state }) => state === 'good').sort((a, b) => endOf(b) - endOf(a));
  return (
    statuses.find(isInForce) ??
    good ??
    all.find((status) => status.state === 'unknown' && status.goodFrom) ?? { state: 'unknown' }
  );
}

/** Until when a "good" status is certain, for sorting. Without `nextUpdate`, no newer data can change it. */
const endOf = (status: RevocationStatus): number =>
  (status.state === 'good' && status.nextUpdate?.getTime()) || Infinity;

/** Malformed revocation data counts as unknown. */
function attempt(read: () => RevocationStatus): RevocationStatus {
  try {
    return read();
  } catch {
    return { state: 'unknown' };
  }
}
