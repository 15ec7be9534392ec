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
import { isNeverRevoked } from '../trust/usage';
import type { CertificateData } from '../x509/certificate';
import type { RevocationListData } from '../x509/revocationList';
import { sameName } from '../x509/names';
import { verifySigned } from '../x509/signed';
import { isProviderReady, provider } from './provider';

const DAY_MS = 24 * 60 * 60_000;

export interface ChainCheck {
  readonly certificate: CertificateData;
  /** Certificates from the same signature or file: they may fill gaps and are never trusted for it. */
  readonly companions?: readonly CertificateData[];
  /** Now, when not given. */
  readonly time?: Date;
  readonly purpose?: ChainPurpose;
  /** Evidence from a signature, beside what the provider has. */
  readonly revocationLists?: readonly RevocationListData[];
  readonly ocspResponses?: readonly OcspAnswer[];
  /** Certificates of authorities through which the chain shall not lead. */
  readonly avoided?: readonly CertificateData[];
}

export type OnlineChainResult = ChainResult & {
  /** An authority has not answered yet, see `trackPendingRevocation`. */
  readonly isPreliminary?: boolean;
};

/** The certificates that chains are built from: only those in ROOT that sign themselves are anchors. */
function material({ companions = [], avoided = [] }: Pick<ChainCheck, 'companions' | 'avoided'> = {}) {
  const { stores } = provider();
  const isAvoided = (one: CertificateData): boolean => avoided.some(({ der }) => equalBytes(der, one.der));
  const allowed = (all: readonly CertificateData[]) =>
    avoided.length > 0 ? all.filter((one) => !isAvoided(one)) : all;
  const roots = allowed(stores.certificates('ROOT'));
  return { roots, intermediates: [...allowed([...stores.certificates('CA'), ...companions]), ...roots] };
}

/** The certificate first and the root last; fails when an issuer is missing. */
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

/** Checks the chain with the certificates and revocation data at hand. */
export function checkChain({ companions, avoided, time, ...check }: ChainCheck): ChainResult {
  const { stores, revocationData } = provider();
  const now = new Date();
  const question: ChainQuestion = {
    ...check,
    ...material({ companions, avoided }),
    revocationLists: [...stores.revocationLists(), ...revocationData.lists, ...(check.revocationLists ?? [])],
    ocspResponses: [...revocationData.ocspAnswers, ...(check.ocspResponses ?? [])],
    wasClearedUntil: (certificate, issuer) => revocationData.clearances.until(certificate, issuer),
    time: time ?? now,
    now,
  };
  return validateChain(question);
}

/**
 * Checks the chain after asking the certificates' own addresses: whoever sends a file chooses what is enclosed, which may
 * be a list from before the revocation. It counts when nothing newer can be had. Nobody is asked about a chain that has
 * other faults: the addresses then come from authorities that the user trusts, not from a stranger.
 */
export async function checkChainOnline(check: ChainCheck): Promise<OnlineChainResult> {
  const result = await askAndCheck(check);
  if (result.state === 'valid') noteClearances(result.links, check.time);
  return result;
}

/**
 * Keeps for later what the check has found. A certificate is noted once a day, and again for a signature with a newer time stamp.
 */
function noteClearances(links: readonly ChainLink[], time = new Date(Date.now() - DAY_MS)): void {
  const { clearances } = provider().revocationData;
  for (const [i, { certificate, clearedUntil }] of links.entries()) {
    const issuer = links[i + 1]?.certificate;
    if (!issuer || !clearedUntil) continue;
    const known = clearances.until(certificate, issuer)?.getTime() ?? -Infinity;
    if (known + CLOCK_SKEW_MS < time.getTime()) clearances.note(certificate, issuer, clearedUntil);
  }
}

async function askAndCheck(check: ChainCheck): Promise<OnlineChainResult> {
  const { revocationData } = provider();
  let before: ChainResult | undefined;
  for (;;) {
    const result = checkChain(check);
    if (before && isNewlyRevoked(before, result)) provider().announceChange();
    before = result;
    if (result.links.some(isBeyondHelp)) return result;
    const unclear = result.links.flatMap(({ certificate }, i) => {
      const issuer = result.links[i + 1]?.certificate;
      if (!issuer || (i === 0 && isNeverRevoked(certificate, check.purpose))) return [];
      return revocationData.knows(certificate, issuer) ? [] : [{ certificate, issuer }];
    });
    const fetched = await Promise.all(
      unclear.map(({ certificate, issuer }) => revocationData.fetch(certificate, issuer)),
    );
    // What has come may lead to another way to the root, whose authorities have to be asked as well.
    if (fetched.includes(true)) continue;
    const other = await findOtherWay(check, result);
    if (other?.state === 'valid') return other;
    // What has come for the other way may tell about this one as well.
    if (other && verdictOf(checkChain(check)) !== verdictOf(result)) continue;
    const awaited = unclear.filter(({ certificate }) => revocationData.isAwaited(certificate));
    // Nobody waits to hear that a revocation without a reason was only a suspension: that would be news for all.
    if (awaited.length === 0 || result.links.some(({ isOnHold }) => isOnHold === 'maybe')) return result;
    for (const { certificate } of awaited) answers.getStore()?.push(revocationData.settled(certificate));
    return { ...result, isPreliminary: true };
  }
}

/**
 * Authorities are certified by several others, and anew for the same key: when nothing can be had about one of these certificates,
 * another may hold.
 */
async function findOtherWay(
  { avoided = [], ...check }: ChainCheck,
  { links: [link, ...issuers] }: ChainResult,
): Promise<OnlineChainResult | undefined> {
  const unproven = issuers.filter(({ faults }) => faults.length > 0).map(({ certificate }) => certificate);
  if (link!.faults.length > 0 || unproven.length === 0) return undefined;
  return checkChainOnline({ ...check, avoided: [...avoided, ...unproven] });
}

const verdictOf = (result: ChainResult) => (result.state === 'valid' ? result.state : result.reason);

/** Whether authorities have just revoked somebody of whom they have said nothing bad before. */
const isNewlyRevoked = (before: ChainResult, now: ChainResult): boolean =>
  now.links.some(
    ({ certificate, faults }) =>
      faults.includes('revoked') &&
      before.links.some((link) => link.certificate === certificate && link.faults.length === 0),
  );

/** Whether a member has faults that no newer revocation data can take back. */
export const isBeyondHelp = ({ faults, isOnHold }: ChainLink): boolean =>
  faults.some((fault) => fault !== 'revocationUnknown' && !(fault === 'revoked' && isOnHold));

const answers = new AsyncLocalStorage<Promise<void>[]>();

/**
 * Runs checks, and tells when the authorities that their preliminary verdicts wait for have answered or are given up: the
 * same checks may end otherwise then.
 */
export async function trackPendingRevocation<T>(
  checks: () => Promise<T>,
): Promise<{ readonly result: T; readonly isPreliminary: boolean; readonly settled: Promise<unknown> }> {
  const awaited: Promise<void>[] = [];
  const result = await answers.run(awaited, checks);
  return { result, isPreliminary: awaited.length > 0, settled: Promise.all(awaited) };
}

/** For a user who wants to know now: nobody is spared who was out of reach or has answered just before. */
export function forceRevocationRefresh(): void {
  if (isProviderReady()) provider().revocationData.askAnew();
}

/** Whether a revocation list is in force and signed by an authority that is trusted. */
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
