import { equalBytes } from '../bytes';
import type { CertificateData } from '../x509/certificate';
import { sameName } from '../x509/names';
import type { RevocationListData } from '../x509/revocationList';
import { CLOCK_SKEW_MS, isKeyStolen, mayBeBackdated, ON_HOLD } from './crlStatus';
import { allowsNames } from './nameConstraints';
import type { OcspAnswer } from './ocsp';
import { revocationStatus } from './revocation';
import { isSignedBy } from './signedBy';
import { hasUnknownDemand, isMeantFor, isNeverRevoked, type ChainPurpose } from './usage';

export type { ChainPurpose } from './usage';

/** What can be wrong with one certificate of a chain, the gravest first. */
const FAULTS = [
  'badSignature',
  'untrustedRoot',
  'issuerNotFound',
  'revoked',
  'notAuthority',
  'pathTooLong',
  'nameNotAllowed',
  'unknownCriticalExtension',
  'badUsage',
  'notYetValid',
  'expired',
  'revocationUnknown',
] as const;
export type ChainFault = (typeof FAULTS)[number];

/** One certificate of the chain with all that is wrong with it; an empty list when nothing is. */
export interface ChainLink {
  readonly certificate: CertificateData;
  readonly faults: readonly ChainFault[];
  readonly revokedAt?: Date;
  /** It is only suspended, for sure or maybe as no reason is given: newer revocation data may say that this has ended. */
  readonly isOnHold?: true | 'maybe';
  /** Beside "revocationUnknown": the revocation data at hand are of this later time, by the computer's clock. */
  readonly clearedFrom?: Date;
  /** The revocation data show that it was not revoked until then. */
  readonly clearedUntil?: Date;
  /** Beside "issuerNotFound": a certificate with the issuer's name is there, but it is that of another key. */
  readonly hasIssuersNamesake?: boolean;
}

/** `links` begin with the certificate that was asked about; the last one of a valid chain is a trusted root. */
export type ChainResult =
  | { readonly state: 'valid'; readonly links: readonly ChainLink[] }
  | {
      readonly state: 'invalid';
      /** The gravest fault of the chain: behind "expired" and "revocationUnknown" nothing worse is hidden. */
      readonly reason: ChainFault;
      readonly links: readonly ChainLink[];
    };

export interface ChainStores {
  readonly intermediates: readonly CertificateData[];
  /** The certificates that the user trusts; those that do not sign themselves are never an anchor. */
  readonly roots: readonly CertificateData[];
}

export interface ChainQuestion extends ChainStores {
  readonly certificate: CertificateData;
  readonly revocationLists?: readonly RevocationListData[];
  readonly ocspResponses?: readonly OcspAnswer[];
  /** Until when an earlier check has found a certificate not revoked; counts once it has expired. */
  readonly wasClearedUntil?: (certificate: CertificateData, issuer: CertificateData) => Date | undefined;
  /** The moment at which the certificate has to be valid. */
  readonly time: Date;
  /** The moment of the check when `time` lies in the past: later revocation data count as well. */
  readonly now?: Date;
  readonly purpose?: ChainPurpose;
  /** Whether a certificate without usable revocation data is a fault; "required" when not given. */
  readonly revocation?: 'required' | 'ignored';
}

/** Longer than any real chain. */
const MAX_LENGTH = 16;
/** Candidates tried as an issuer in one search; more appear only where somebody wants to keep us busy. */
const MAX_TRIES = 40;

interface Path {
  readonly certificates: readonly CertificateData[];
  /** What is wrong with the last certificate; undefined for a trusted root. */
  readonly end?: 'untrustedRoot' | 'issuerNotFound' | 'badSignature';
  readonly hasIssuersNamesake?: boolean;
}

const isSame = (a: CertificateData, b: CertificateData): boolean => a === b || equalBytes(a.der, b.der);

/** Whether the issuer's key is the one that the certificate names; undefined when one of them names none. */
const fitsKeyId = (
  { authorityKeyId }: CertificateData,
  { subjectKeyId }: CertificateData,
): boolean | undefined => authorityKeyId && subjectKeyId && equalBytes(authorityKeyId, subjectKeyId);

/** All ways from a certificate upwards, the likelier ones first, each found when it is asked for. */
function* findPaths(certificate: CertificateData, { intermediates, roots }: ChainStores): Generator<Path> {
  let tries = 0;
  const isAnchor = (one: CertificateData): boolean =>
    one.isSelfSigned && roots.some((root) => isSame(root, one));

  const issuersOf = (child: CertificateData): CertificateData[] => {
    const rank = (one: CertificateData): number => {
      const fits = fitsKeyId(child, one);
      return fits === undefined ? 1 : fits ? 0 : 2;
    };
    // Of renewed ones the latest is in force, and names the addresses that still answer.
    const named = (all: readonly CertificateData[]): CertificateData[] =>
      all
        .filter((one) => sameName(one.subject, child.issuer))
        .sort((a, b) => b.notAfter.getTime() - a.notAfter.getTime());
    return [...named(roots), ...named(intermediates)]
      .map((one) => ({ one, rank: rank(one) }))
      .sort((a, b) => a.rank - b.rank)
      .map(({ one }) => one);
  };

  function* extend(path: readonly CertificateData[]): Generator<Path> {
    const last = path.at(-1)!;
    if (last.isSelfSigned) {
      yield isAnchor(last) ? { certificates: path } : { certificates: path, end: 'untrustedRoot' };
      return;
    }
    let isFound = false;
    let isForged = false;
    const tried: CertificateData[] = [];
    for (const issuer of path.length < MAX_LENGTH ? issuersOf(last) : []) {
      // The same holder with the same key again: a loop, or the same certificate from two stores.
      const isKnown =
        [...path, ...tried].some((one) => isSame(one, issuer)) ||
        path.some((one) => isSameHolder(one, issuer));
      if (isKnown) continue;
      if (++tries > MAX_TRIES) break;
      tried.push(issuer);
      if (isSignedBy(last, issuer)) {
        isFound = true;
        yield* extend([...path, issuer]);
      } else if (fitsKeyId(last, issuer) !== false) isForged = true;
    }
    if (isFound) return;
    if (isForged) yield { certificates: path, end: 'badSignature' };
    else yield { certificates: path, end: 'issuerNotFound', hasIssuersNamesake: tried.length > 0 };
  }

  yield* extend([certificate]);
}

const isSameHolder = (a: CertificateData, b: CertificateData): boolean =>
  equalBytes(a.spki, b.spki) && sameName(a.subject, b.subject);

/**
 * The certificate first, then its issuers; ends before a root when an issuer is missing. Authorities renew their certificates for
 * the same key: of several ways up, one that holds is taken.
 */
export function buildChain(
  certificate: CertificateData,
  { revocationLists, ...stores }: ChainStores & Pick<ChainQuestion, 'revocationLists'>,
): CertificateData[] {
  const revocation = revocationLists ? 'required' : 'ignored';
  const question = { ...stores, certificate, revocationLists, time: new Date(), revocation } as const;
  return validateChain(question).links.map((link) => link.certificate);
}

/** Tries the ways to the trusted roots until one holds; otherwise tells about the best one. */
export function validateChain(question: ChainQuestion): ChainResult {
  let best: ChainLink[] | undefined;
  let incomplete: Path | undefined;
  for (const path of findPaths(question.certificate, question)) {
    if (path.end) {
      if (path.certificates.length > (incomplete?.certificates.length ?? 0)) incomplete = path;
      continue;
    }
    const links = checkPath(path, question);
    if (links.every(({ faults }) => faults.length === 0)) return { state: 'valid', links };
    if (!best || isBetter(links, best)) best = links;
  }
  const links = best ?? checkPath(incomplete!, question);
  return { state: 'invalid', reason: gravestFault(links)!.fault, links };
}

/**
 * Whether a way has fewer of the gravest faults in which the two differ. Where only revocation data are missing, a way may still turn
 * out to hold.
 */
function isBetter(links: readonly ChainLink[], others: readonly ChainLink[]): boolean {
  const count = (all: readonly ChainLink[], fault: ChainFault): number =>
    all.filter(({ faults }) => faults.includes(fault)).length;
  const holds = (all: readonly ChainLink[]): number => all.filter(({ isOnHold }) => isOnHold).length;
  const differences = [
    ...FAULTS.map((fault) => count(links, fault) - count(others, fault)),
    // A suspension may have ended since.
    holds(others) - holds(links),
  ];
  return (differences.find((difference) => difference !== 0) ?? 0) < 0;
}

/**
 * What keeps a member of a chain from being valid, in itself or on the way to its root; undefined when nothing does.
 * What is wrong with it as the issuer of those before it is no fault of its own.
 */
export function gravestFault(
  links: readonly ChainLink[],
  member = 0,
): { readonly fault: ChainFault; readonly at: number } | undefined {
  const certificates = links.map(({ certificate }) => certificate);
  const counts = (fault: ChainFault, at: number): boolean =>
    (fault !== 'notAuthority' || at > member) &&
    (fault !== 'pathTooLong' || isPathTooLong(certificates, at, member));
  for (const fault of FAULTS) {
    const at = links.findIndex(({ faults }, i) => i >= member && faults.includes(fault) && counts(fault, i));
    if (at >= 0) return { fault, at };
  }
  return undefined;
}

/** RFC 5280, 4.2.1.9: counts the authorities between the one at `i` and the member; renewed keys do not count. */
const isPathTooLong = (certificates: readonly CertificateData[], i: number, member = 0): boolean =>
  certificates.slice(member + 1, i).filter((one) => !isSelfIssued(one)).length >
  (certificates[i]!.basicConstraints?.pathLength ?? Infinity);

const isSelfIssued = ({ subject, issuer }: CertificateData): boolean => sameName(subject, issuer);

function checkPath({ certificates, end, hasIssuersNamesake }: Path, question: ChainQuestion): ChainLink[] {
  const { time, purpose = 'any' } = question;
  return certificates.map((certificate, i) => {
    const faults = new Set<ChainFault>();
    if (end && i === certificates.length - 1) faults.add(end);
    if (time < certificate.notBefore) faults.add('notYetValid');
    if (time > certificate.notAfter) faults.add('expired');
    if (hasUnknownDemand(certificate)) faults.add('unknownCriticalExtension');
    if (i === 0 && !isFitFor(certificate, purpose)) faults.add('badUsage');
    if (i > 0) {
      if (!isAuthority(certificate)) faults.add('notAuthority');
      if (isPathTooLong(certificates, i)) faults.add('pathTooLong');
    }
    if (!isWithinNames(certificates, i)) faults.add('nameNotAllowed');
    const issuer = certificates[i + 1];
    if (!issuer || question.revocation === 'ignored') {
      return {
        certificate,
        faults: [...faults],
        ...(!issuer && hasIssuersNamesake && { hasIssuersNamesake }),
      };
    }

    const { now = time, revocationLists = [], ocspResponses = [], intermediates } = question;
    const data = { revocationLists, ocspResponses, certificates: intermediates };
    const isDating = purpose === 'timeStamping' || purpose === 'ocspSigning';
    const countsAlways = isDating ? (i === 0 ? mayBeBackdated : isKeyStolen) : undefined;
    const status = revocationStatus({ certificate, issuer, time, now, countsAlways, ...data });
    if (status.state === 'revoked') {
      const isOnHold = status.reason === ON_HOLD || (!status.reason && 'maybe');
      return {
        certificate,
        faults: [...faults, 'revoked'],
        revokedAt: status.revokedAt,
        ...(isOnHold && { isOnHold }),
      };
    }
    if (status.state === 'good') {
      const { nextUpdate } = status;
      const clearedUntil = nextUpdate && (nextUpdate < now ? nextUpdate : now);
      return { certificate, faults: [...faults], ...(clearedUntil && { clearedUntil }) };
    }
    // Authorities forget expired certificates, so there is nothing more to be learned about one.
    const isMissed = !faults.has('expired') && !wasCleared(certificate, issuer, { ...question, now });
    if (isMissed && !(i === 0 && isNeverRevoked(certificate, purpose))) {
      faults.add('revocationUnknown');
    }
    const { clearedFrom } = status;
    return { certificate, faults: [...faults], ...(clearedFrom && { clearedFrom }) };
  });
}

/** As long as the certificate is in force, its authority can be asked. */
function wasCleared(
  certificate: CertificateData,
  issuer: CertificateData,
  { time, now, wasClearedUntil }: Pick<ChainQuestion, 'time' | 'wasClearedUntil'> & { readonly now: Date },
): boolean {
  const until = certificate.notAfter < now ? wasClearedUntil?.(certificate, issuer) : undefined;
  return until !== undefined && time.getTime() <= until.getTime() + CLOCK_SKEW_MS;
}

const isAuthority = ({ basicConstraints, keyUsage }: CertificateData): boolean =>
  (basicConstraints?.ca ?? false) && (!keyUsage || keyUsage.includes('keyCertSign'));

/** An authority answers OCSP requests for its own certificates without being marked for it. */
const isFitFor = (certificate: CertificateData, purpose: ChainPurpose): boolean =>
  isMeantFor(certificate, purpose) || (purpose === 'ocspSigning' && isAuthority(certificate));

/** RFC 5280, 6.1.3: the names of a renewed authority are left alone, those of the last certificate never. */
function isWithinNames(certificates: readonly CertificateData[], i: number): boolean {
  const certificate = certificates[i]!;
  if (i > 0 && isSelfIssued(certificate)) return true;
  return certificates
    .slice(i + 1)
    .every(({ nameConstraints }) => !nameConstraints || allowsNames(nameConstraints, certificate));
}
