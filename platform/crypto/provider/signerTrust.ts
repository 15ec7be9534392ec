import { checkStamp, stampsOf } from '../cms/cades';
import type { Content } from '../cms/content';
import { carriedCertificates, enclosedOcspResponses, evidenceOf } from '../cms/evidence';
import type { SignedData } from '../cms/signedData';
import type { SignerInfo } from '../cms/signerInfo';
import type { ChainResult } from '../trust/chain';
import { parseOcspResponse, type OcspAnswer } from '../trust/ocsp';
import { parseTimeStampToken, type TimeStampToken } from '../trust/timeStamp';
import type { CertificateData } from '../x509/certificate';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { checkChain, checkChainOnline, type ChainCheck } from './chainCheck';

export interface SignerQuestion {
  readonly signedData: SignedData;
  readonly signer: SignerInfo;
  readonly certificate: CertificateData;
  /** Of a detached signature. */
  readonly content?: Content;
}

export interface SignerTrust {
  readonly chain: ChainResult;
  /** When the signature existed already, told by a stamp of a trusted service; undefined when none tells it. */
  readonly provenTime: Date | undefined;
  /**
   * The service of a stamp that decides: the signer is judged as of its time, but nobody can tell whether this service was
   * revoked. The signature is neither to be relied on nor broken then.
   */
  readonly doubtedService?: ChainResult;
  /** An authority has not answered yet, see `trackPendingRevocation`. */
  readonly isPreliminary: boolean;
}

export interface EvidenceObjects {
  readonly certificates: readonly CertificateData[];
  readonly ocspResponses: readonly OcspAnswer[];
  readonly revocationLists: readonly RevocationListData[];
}

/** Each takes its time to check: whoever encloses more only wants to keep us busy. */
const MAX_PROOFS = 200;
const MAX_STAMPS = 20;

export const NO_EVIDENCE: EvidenceObjects = { certificates: [], ocspResponses: [], revocationLists: [] };

/** What the signature carries to prove its certificates; a part that cannot be read proves nothing. */
export function readEvidence(signedData: SignedData, signer: SignerInfo): EvidenceObjects {
  const readable = <T>(list: readonly Uint8Array[], read: (der: Uint8Array) => T | undefined): T[] =>
    list.slice(0, MAX_PROOFS).flatMap((der) => {
      try {
        return read(der) ?? [];
      } catch {
        return [];
      }
    });
  const evidence = evidenceOf(signer);
  return {
    certificates: carriedCertificates(signedData, signer),
    ocspResponses: readable(
      [...evidence.ocspResponses, ...enclosedOcspResponses(signedData)],
      (der) => parseOcspResponse(der).answer,
    ),
    revocationLists: readable(
      [...evidence.revocationLists, ...signedData.revocationLists],
      parseRevocationList,
    ),
  };
}

/**
 * Whether the signer's certificate is to be trusted for this signature: as of now, or as of the moment that a valid
 * time stamp of a trusted service proves. The evidence inside the signature counts only as far as it verifies, and
 * nothing that the signature carries becomes a trusted root.
 */
export async function checkSignerTrust(question: SignerQuestion): Promise<SignerTrust> {
  const { signedData, signer, certificate } = question;
  const evidence = readEvidence(signedData, signer);
  const { certificates: companions, ...revocation } = evidence;
  const stamps = validStamps(question);
  let isPreliminary = false;
  const judgeStamps = async () => {
    const found = await checkServices(stamps, evidence);
    isPreliminary ||= found.isPreliminary;
    return found;
  };
  const judgeSigner = async (time?: Date) => {
    // Keys that are only for encryption are often held by others as well.
    const chain = await checkChainOnline({
      ...revocation,
      certificate,
      companions,
      time,
      purpose: 'signing',
    });
    isPreliminary ||= chain.isPreliminary === true;
    return chain;
  };

  const [first] = stamps;
  const firstService = first && checkChain(serviceQuestion(first, evidence));
  const mayCount = firstService && (firstService.state === 'valid' || isOnlyUnknown(firstService));
  // Authorities of both may be silent: they are waited for together.
  const [{ provenTime, doubted }] = await Promise.all([
    judgeStamps(),
    mayCount && judgeSigner(first.token.time),
  ]);
  const chain = await judgeSigner(provenTime);
  if (chain.state === 'valid' || provenTime) return { chain, provenTime, isPreliminary };
  for (const { time, service } of doubted) {
    const chainThen = await judgeSigner(time);
    if (chainThen.state === 'invalid' && !isOnlyUnknown(chainThen)) continue;
    // The lists that have come for the signer may tell of the stamp's service as well.
    const { provenTime: provenNow } = await judgeStamps();
    return provenNow
      ? { chain: await judgeSigner(provenNow), provenTime: provenNow, isPreliminary }
      : { chain: chainThen, provenTime: undefined, doubtedService: service, isPreliminary };
  }
  return { chain, provenTime, isPreliminary };
}

interface StampByService {
  readonly token: TimeStampToken;
  readonly service: CertificateData;
}

/** The valid stamps over the signature, the oldest first. One that cannot be read proves nothing. */
const validStamps = (question: SignerQuestion): StampByService[] =>
  stampsOf(question.signer, 'signature')
    .slice(0, MAX_STAMPS)
    .flatMap((der) => {
      try {
        const verdict = checkStamp({ ...question, kind: 'signature', token: der });
        return verdict.state === 'valid' ? { token: parseTimeStampToken(der), service: verdict.service } : [];
      } catch {
        return [];
      }
    })
    .sort((one, other) => one.token.time.getTime() - other.token.time.getTime());

/** Nothing is wrong with the chain but that nobody can tell whether a member was revoked. */
const isOnlyUnknown = (chain: ChainResult): boolean =>
  // Behind this one no graver fault is hidden.
  chain.state === 'invalid' && chain.reason === 'revocationUnknown';

/** What is asked about a stamp's service: whether it was to be trusted when it made the stamp. */
const serviceQuestion = (
  { token, service: certificate }: StampByService,
  { certificates, ...revocation }: EvidenceObjects,
): ChainCheck => ({
  ...revocation,
  certificate,
  companions: [...certificates, ...token.certificates],
  time: token.time,
  purpose: 'timeStamping',
});

/** The time of the oldest stamp whose service is trusted, and the stamps for which only an authority's answer is missing. */
async function checkServices(stamps: readonly StampByService[], evidence: EvidenceObjects) {
  const doubted: { readonly time: Date; readonly service: ChainResult }[] = [];
  let isPreliminary = false;
  for (const stamp of stamps) {
    const { time } = stamp.token;
    const service = await checkChainOnline(serviceQuestion(stamp, evidence));
    isPreliminary ||= service.isPreliminary === true;
    if (service.state === 'valid') return { provenTime: time, doubted, isPreliminary };
    if (isOnlyUnknown(service)) doubted.push({ time, service });
  }
  return { provenTime: undefined, doubted, isPreliminary };
}
