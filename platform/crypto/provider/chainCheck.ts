import { AsyncLocalStorage } from 'node:async_hooks';
import {
  buildChain,
  validateChain,
  type ChainLink,
  type ChainPurpose,
  type ChainQuestion,
  type ChainResult,
} from '../trust/chain';
import { equalBytes } from '../bytes';
import { CLOCK_SKEW_MS } from '../trust/crlStatus';
import type { OcspAnswer } from '../trust/ocsp';
import { skipsRevocationCheck } from '../trust/usage';
import type { CertificateData } from '../x509/certificate';
import type { RevocationListData } from '../x509/revocationList';
import { sameName } from '../x509/names';
import { verifySigned } from '../x509/signed';
import { isProviderReady, provider } from './provider';

const DAY_MS = 24 * 60 * 60_000;

export interface ChainCheck {
  readonly certificate: CertificateData;
  /** Certificates from the same signature or file. They may serve as intermediates, but never as trusted roots. */
  readonly companions?: readonly CertificateData[];
  /** Defaults to now. */
  readonly time?: Date;
  readonly purpose?: ChainPurpose;
  /** Revocation data from the signature, used in addition to the provider's. */
  readonly revocationLists?: readonly RevocationListData[];
  readonly ocspResponses?: readonly OcspAnswer[];
  /** CA certificates that the chain must not contain, because another chain without them may be valid. */
  readonly avoided?: readonly CertificateData[];
}

export type OnlineChainResult = ChainResult & {
  /** A request for revocation data is still pending, so the result may change. See `trackPendingRevocation`. */
  readonly isPreliminary?: boolean;
};

/** The certificates to build chains from. Only self-signed ones in ROOT are trust anchors. */
function material({ companions = [], avoided = [] }: Pick<ChainCheck, 'companions' | 'avoided'> = {}) {
  const { stores } = provider();
  const isAvoided = (one: CertificateData): boolean => avoided.some(({ der }) => equalBytes(der, one.der));
  const allowed = (all: readonly CertificateData[]) =>
    avoided.length > 0 ? all.filter((one) => !isAvoided(one)) : all;
  const roots = allowed(stores.certificates('ROOT'));
  return { roots, intermediates: [...allowed([...stores.certificates('CA'), ...companions]), ...roots] };
}

/** Returns the chain, from the certificate to its root. Throws if an issuer is missing. */
export function chainOf({
  certificate,
  companions,
}: Pick<ChainCheck, 'certificate' | 'companions'>): CertificateData[] {
  const chain = buildChain(certificate, material({ companions }));
  const last = chain.at(-1);
  if (!last?.isSelfSigned) {
    throw new Error(`Не найден сертификат издателя «${last?.issuerFriendlyName ?? ''}»`);
  }
  return chain;
}

/** Checks the chain without network requests, with the stored certificates and revocation data. */
export function checkChain({ companions, avoided, time, ...check }: ChainCheck): ChainResult {
  const { stores, revocationData } = provider();
  const now = new Date();
  const question: ChainQuestion = {
    ...check,
    ...material({ companions, avoided }),
    revocationLists: [...stores.revocationLists(), ...revocationData.lists, ...(check.revocationLists ?? [])],
    ocspResponses: [...revocationData.ocspAnswers, ...(check.ocspResponses ?? [])],
    wasGoodUntil: (certificate, issuer) => revocationData.goodStatuses.until(certificate, issuer),
    time: time ?? now,
    now,
  };
  return validateChain(question);
}

/**
 * Checks the chain with new revocation data from the addresses in its certificates. Data from a signed file may be
 * from before a revocation, so it is only a fallback. If the chain has other faults, nothing is fetched: an untrusted
 * file must not choose which servers are contacted.
 */
export async function checkChainOnline(check: ChainCheck): Promise<OnlineChainResult> {
  const result = await fetchAndCheck(check);
  if (result.state === 'valid') storeGoodStatuses(result.links, check.time);
  return result;
}

/**
 * Stores in `goodStatuses` until when the certificates were not revoked. Once a day is enough, unless a signature has a newer
 * time stamp (`time`).
 */
function storeGoodStatuses(links: readonly ChainLink[], time = new Date(Date.now() - DAY_MS)): void {
  const { goodStatuses } = provider().revocationData;
  for (const [i, { certificate, goodUntil }] of links.entries()) {
    const issuer = links[i + 1]?.certificate;
    if (!issuer || !goodUntil) continue;
    const known = goodStatuses.until(certificate, issuer)?.getTime() ?? -Infinity;
    if (known + CLOCK_SKEW_MS < time.getTime()) goodStatuses.note(certificate, issuer, goodUntil);
  }
}

async function fetchAndCheck(check: ChainCheck): Promise<OnlineChainResult> {
  const { revocationData } = provider();
  let before: ChainResult | undefined;
  for (;;) {
    const result = checkChain(check);
    if (before && isNewlyRevoked(before, result)) provider().announceChange();
    before = result;
    if (result.links.some(hasPermanentFault)) return result;
    const unclear = result.links.flatMap(({ certificate }, i) => {
      const issuer = result.links[i + 1]?.certificate;
      if (!issuer || (i === 0 && skipsRevocationCheck(certificate, check.purpose))) return [];
      return revocationData.knows(certificate, issuer) ? [] : [{ certificate, issuer }];
    });
    const fetched = await Promise.all(
      unclear.map(({ certificate, issuer }) => revocationData.fetch(certificate, issuer)),
    );
    // Check again: with the new data, another chain may be the best one, and its certificates need revocation data as well.
    if (fetched.includes(true)) continue;
    const other = await checkOtherChain(check, result);
    if (other?.state === 'valid') return other;
    // Revocation data fetched for the other chain may also change the result for this one.
    if (other && verdictOf(checkChain(check)) !== verdictOf(result)) continue;
    const awaited = unclear.filter(({ certificate }) => revocationData.isAwaited(certificate));
    // Do not wait for more data about a certificate that is revoked without a reason: it counts as revoked for good. If it
    // turns out to be a suspension that has ended, `announceChange` reports it.
    if (awaited.length === 0 || result.links.some(({ isOnHold }) => isOnHold === 'maybe')) return result;
    for (const { certificate } of awaited)
      pendingRequests.getStore()?.push(revocationData.settled(certificate));
    return { ...result, isPreliminary: true };
  }
}

/**
 * Checks another chain, without the issuers that have faults: a CA may have several certificates for the same key, of
 * which another one may be valid. Returns undefined if no issuer has faults, or if the certificate itself has some.
 */
async function checkOtherChain(
  { avoided = [], ...check }: ChainCheck,
  { links: [link, ...issuers] }: ChainResult,
): Promise<OnlineChainResult | undefined> {
  const unproven = issuers.filter(({ faults }) => faults.length > 0).map(({ certificate }) => certificate);
  if (link!.faults.length > 0 || unproven.length === 0) return undefined;
  return checkChainOnline({ ...check, avoided: [...avoided, ...unproven] });
}

const verdictOf = (result: ChainResult) => (result.state === 'valid' ? result.state : result.reason);

/** Whether a certificate is revoked `now` that had no faults `before`. */
const isNewlyRevoked = (before: ChainResult, now: ChainResult): boolean =>
  now.links.some(
    ({ certificate, faults }) =>
      faults.includes('revoked') &&
      before.links.some((link) => link.certificate === certificate && link.faults.length === 0),
  );

/** Whether the certificate has faults that newer revocation data cannot clear. */
export const hasPermanentFault = ({ faults, isOnHold }: ChainLink): boolean =>
  faults.some((fault) => fault !== 'revocationUnknown' && !(fault === 'revoked' && isOnHold));

const pendingRequests = new AsyncLocalStorage<Promise<void>[]>();

/**
 * Runs `checks`. If a verdict is preliminary, `settled` resolves when the pending requests for revocation data have
 * ended: repeat the checks then, as the verdict may change.
 */
export async function trackPendingRevocation<T>(
  checks: () => Promise<T>,
): Promise<{ readonly result: T; readonly isPreliminary: boolean; readonly settled: Promise<unknown> }> {
  const awaited: Promise<void>[] = [];
  const result = await pendingRequests.run(awaited, checks);
  return { result, isPreliminary: awaited.length > 0, settled: Promise.all(awaited) };
}

/**
 * Makes the next checks fetch all revocation data again, even from services that have just answered or failed. For
 * checks that the user has asked for.
 */
export function forceRevocationRefresh(): void {
  if (isProviderReady()) provider().revocationData.askAnew();
}

/** Whether a revocation list is current and signed by a trusted CA. */
export function checkRevocationList(list: RevocationListData): boolean {
  const now = new Date();
  const isEarly = list.thisUpdate.getTime() > now.getTime() + CLOCK_SKEW_MS;
  if (isEarly || (list.nextUpdate && list.nextUpdate < now)) return false;
  const { intermediates } = material();
  return intermediates.some(
    (issuer) =>
      sameName(issuer.subject, list.issuer) &&
      (issuer.keyUsage?.includes('cRLSign') ?? true) &&
      verifySigned(list, issuer.publicKey) &&
      checkChain({ certificate: issuer }).state === 'valid',
  );
}
