import { equalBytes } from '../bytes';
import type { CertificateData } from '../x509/certificate';
import { sameName } from '../x509/names';
import type { RevocationListData } from '../x509/revocationList';
import { CLOCK_SKEW_MS, isKeyStolen, mayBeBackdated, ON_HOLD } from './crlStatus';
import { allowsNames } from './nameConstraints';
import type { OcspAnswer } from './ocsp';
import { revocationStatus } from './revocation';
import { isSignedBy } from './signedBy';
import { hasUnknownCriticalExtension, isMeantFor, skipsRevocationCheck, type ChainPurpose } from './usage';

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

/** One certificate of a chain. `faults` is empty if it is valid. */
export interface ChainLink {
  readonly certificate: CertificateData;
  readonly faults: readonly ChainFault[];
  readonly revokedAt?: Date;
  /** The revocation is only a suspension, which may have ended since. "maybe" if no reason is given. */
  readonly isOnHold?: true | 'maybe';
  /**
   * Only with "revocationUnknown": the date of revocation data that would prove that the certificate is not revoked, if the data
   * were not dated in the future. The computer's clock may be slow.
   */
  readonly goodFrom?: Date;
  /** Until when the revocation data proves that the certificate was not revoked. */
  readonly goodUntil?: Date;
  /** Only with "issuerNotFound": there is a certificate with the issuer's name, but with another key. */
  readonly hasIssuersNamesake?: boolean;
}

/** `links` starts with the checked certificate. In a valid chain, the last link is a trusted root. */
export type ChainResult =
  | { readonly state: 'valid'; readonly links: readonly ChainLink[] }
  | {
      readonly state: 'invalid';
      /** The gravest fault in the whole chain, by the order of `FAULTS`. */
      readonly reason: ChainFault;
      readonly links: readonly ChainLink[];
    };

export interface ChainStores {
  readonly intermediates: readonly CertificateData[];
  /** Certificates that the user trusts. Only self-signed ones are trust anchors. */
  readonly roots: readonly CertificateData[];
}

export interface ChainQuestion extends ChainStores {
  readonly certificate: CertificateData;
  readonly revocationLists?: readonly RevocationListData[];
  readonly ocspResponses?: readonly OcspAnswer[];
  /**
   * Returns until when earlier checks proved that the certificate was not revoked. Used only for expired
   * certificates.
   */
  readonly wasGoodUntil?: (certificate: CertificateData, issuer: CertificateData) => Date | undefined;
  /** The moment at which the certificate has to be valid. */
  readonly time: Date;
  /** The time of the check, if `time` is in the past. Revocation data from after `time` counts as well. */
  readonly now?: Date;
  readonly purpose?: ChainPurpose;
  /**
   * Whether missing revocation data is a fault. Defaults to "required"; "ignored" skips revocation checks altogether.
   */
  readonly revocation?: 'required' | 'ignored';
}

/** Longer than any real chain. */
const MAX_LENGTH = 16;
/** Limit for issuer candidates in one search. Only a hostile file has more. */
const MAX_TRIES = 40;

interface Path {
  readonly certificates: readonly CertificateData[];
  /** What is wrong with the last certificate; undefined for a trusted root. */
  readonly end?: 'untrustedRoot' | 'issuerNotFound' | 'badSignature';
  readonly hasIssuersNamesake?: boolean;
}

const isSame = (a: CertificateData, b: CertificateData): boolean => a === b || equalBytes(a.der, b.der);

/**
 * Whether the issuer has the key identifier that the certificate names. Undefined if one of the two has no
 * identifier.
 */
const fitsKeyId = (
  { authorityKeyId }: CertificateData,
  { subjectKeyId }: CertificateData,
): boolean | undefined => authorityKeyId && subjectKeyId && equalBytes(authorityKeyId, subjectKeyId);

/** Yields all possible chains from a certificate to a root or to a missing issuer, the likeliest first. */
function* findPaths(certificate: CertificateData, { intermediates, roots }: ChainStores): Generator<Path> {
  let tries = 0;
  const isAnchor = (one: CertificateData): boolean =>
    one.isSelfSigned && roots.some((root) => isSame(root, one));

  const issuersOf = (child: CertificateData): CertificateData[] => {
    const rank = (one: CertificateData): number => {
      const fits = fitsKeyId(child, one);
      return fits === undefined ? 1 : fits ? 0 : 2;
    };
    // Latest first: if a CA certificate was renewed, the latest one is valid, and its revocation addresses still work.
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
      // Skip loops (the same name and key again) and certificates that are in several stores.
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
 * Returns the certificate and its issuers, up to the root or to the last issuer that can be found. If there are
 * several chains, because a CA has renewed its certificate, prefers a valid one.
 */
export function buildChain(
  certificate: CertificateData,
  { revocationLists, ...stores }: ChainStores & Pick<ChainQuestion, 'revocationLists'>,
): CertificateData[] {
  const revocation = revocationLists ? 'required' : 'ignored';
  const question = { ...stores, certificate, revocationLists, time: new Date(), revocation } as const;
  return validateChain(question).links.map((link) => link.certificate);
}

/**
 * Returns the first valid chain. Without one, returns the chain to a trusted root with the least grave faults, or else the
 * longest chain that does not reach a trusted root.
 */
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
 * Whether `links` has fewer faults than `others`, counting only the gravest kind of fault in which they differ. So a
 * chain that merely lacks revocation data is preferred, because it may still prove to be valid.
 */
function isBetter(links: readonly ChainLink[], others: readonly ChainLink[]): boolean {
  const count = (all: readonly ChainLink[], fault: ChainFault): number =>
    all.filter(({ faults }) => faults.includes(fault)).length;
  const suspended = (all: readonly ChainLink[]): number => all.filter(({ isOnHold }) => isOnHold).length;
  const differences = [
    ...FAULTS.map((fault) => count(links, fault) - count(others, fault)),
    // Prefer a suspended certificate to a revoked one, as the suspension may have ended.
    suspended(others) - suspended(links),
  ];
  return (differences.find((difference) => difference !== 0) ?? 0) < 0;
}

/**
 * Returns the gravest fault that makes the certificate at index `member` invalid: its own or one of its issuers'.
 * Ignores faults that only matter for the certificates before it: a certificate that is no CA may be valid itself.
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

/**
 * RFC 5280, 4.2.1.9: `pathLength` limits the number of CAs between `i` and `member`. Self-issued certificates do not
 * count.
 */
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
    if (hasUnknownCriticalExtension(certificate)) faults.add('unknownCriticalExtension');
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
      const goodUntil = nextUpdate && (nextUpdate < now ? nextUpdate : now);
      return { certificate, faults: [...faults], ...(goodUntil && { goodUntil }) };
    }
    // CAs drop expired certificates from their lists, so missing revocation data is no additional fault for them.
    const isMissed = !faults.has('expired') && !wasProvenGood(certificate, issuer, { ...question, now });
    if (isMissed && !(i === 0 && skipsRevocationCheck(certificate, purpose))) {
      faults.add('revocationUnknown');
    }
    const { goodFrom } = status;
    return { certificate, faults: [...faults], ...(goodFrom && { goodFrom }) };
  });
}

/**
 * Whether earlier checks proved that an expired certificate was not revoked at `time`. Always false for a certificate
 * that has not expired, because its CA can still be asked.
 */
function wasProvenGood(
  certificate: CertificateData,
  issuer: CertificateData,
  { time, now, wasGoodUntil }: Pick<ChainQuestion, 'time' | 'wasGoodUntil'> & { readonly now: Date },
): boolean {
  const until = certificate.notAfter < now ? wasGoodUntil?.(certificate, issuer) : undefined;
  return until !== undefined && time.getTime() <= until.getTime() + CLOCK_SKEW_MS;
}

const isAuthority = ({ basicConstraints, keyUsage }: CertificateData): boolean =>
  (basicConstraints?.ca ?? false) && (!keyUsage || keyUsage.includes('keyCertSign'));

/** A CA may sign OCSP responses about its own certificates without the extended key usage for it. */
const isFitFor = (certificate: CertificateData, purpose: ChainPurpose): boolean =>
  isMeantFor(certificate, purpose) || (purpose === 'ocspSigning' && isAuthority(certificate));

/**
 * RFC 5280, 6.1.3: name constraints do not apply to self-issued CA certificates, but always to the checked
 * certificate.
 */
function isWithinNames(certificates: readonly CertificateData[], i: number): boolean {
  const certificate = certificates[i]!;
  if (i > 0 && isSelfIssued(certificate)) return true;
  return certificates
    .slice(i + 1)
    .every(({ nameConstraints }) => !nameConstraints || allowsNames(nameConstraints, certificate));
}
