import type { CertificateData } from '../x509/certificate';
import type { RevocationListData } from '../x509/revocationList';
import { ON_HOLD, statusFromCrl, type RevocationStatus, type StatusQuestion } from './crlStatus';
import { statusFromOcsp, type OcspAnswer } from './ocsp';

/** What all revocation data together say: "revoked" outweighs "good", unless a hold was lifted later. */
export function revocationStatus({
  revocationLists,
  ocspResponses,
  certificates,
  ...question
}: StatusQuestion & {
  readonly revocationLists: readonly RevocationListData[];
  readonly ocspResponses: readonly OcspAnswer[];
  /** Among them may be those of the OCSP responders. */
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
    all.find((status) => status.state === 'unknown' && status.clearedFrom) ?? { state: 'unknown' }
  );
}

/** A source that names the certificate as revoked later comes before those that do not know it yet. */
const endOf = (status: RevocationStatus): number =>
  (status.state === 'good' && status.nextUpdate?.getTime()) || Infinity;

/** Data that turn out to be malformed when they are looked into say nothing. */
function attempt(read: () => RevocationStatus): RevocationStatus {
  try {
    return read();
  } catch {
    return { state: 'unknown' };
  }
}
