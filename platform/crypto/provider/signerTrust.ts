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
  /** The document, if the signature is detached. */
  readonly content?: Content;
}

export interface SignerTrust {
  readonly chain: ChainResult;
  /** Time of the oldest valid stamp from a trusted time-stamp service. Undefined if there is none. */
  readonly provenTime: Date | undefined;
  /**
   * The chain of a time-stamp service whose revocation status is unknown, if the verdict depends on its stamp. The
   * signature then counts neither as valid nor as broken.
   */
  readonly doubtedService?: ChainResult;
  /** A request for revocation data is still pending, so the verdict may change. See `trackPendingRevocation`. */
  readonly isPreliminary: boolean;
}

export interface EvidenceObjects {
  readonly certificates: readonly CertificateData[];
  readonly ocspResponses: readonly OcspAnswer[];
  readonly revocationLists: readonly RevocationListData[];
}

/** Limits against hostile files, as each item takes time to check. */
const MAX_PROOFS = 200;
const MAX_STAMPS = 20;

export const NO_EVIDENCE: EvidenceObjects = { certificates: [], ocspResponses: [], revocationLists: [] };

/** Returns the certificates and revocation data in the signature. Skips what cannot be read. */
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
 * Checks the signer's certificate as of the time that a trusted time stamp proves, else as of now. Certificates in
 * the signature never count as trusted roots.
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
    // Purpose "signing" refuses encryption-only certificates, whose keys are often shared with others.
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
  // The signer's result is not used here: the call fetches revocation data while the time-stamp services are checked, so
  // that the next `judgeSigner` need not wait for slow services.
  const [{ provenTime, doubted }] = await Promise.all([
    judgeStamps(),
    mayCount && judgeSigner(first.token.time),
  ]);
  const chain = await judgeSigner(provenTime);
  if (chain.state === 'valid' || provenTime) return { chain, provenTime, isPreliminary };
  for (const { time, service } of doubted) {
    const chainThen = await judgeSigner(time);
    if (chainThen.state === 'invalid' && !isOnlyUnknown(chainThen)) continue;
    // Check the time-stamp service again, as revocation lists fetched for the signer may cover it too.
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

/** The valid time stamps on the signature, oldest first. Skips those that cannot be read. */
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

/** Whether the chain's only fault is that revocation data is missing. */
const isOnlyUnknown = (chain: ChainResult): boolean =>
  // "revocationUnknown" is the least grave fault. As `reason` is the gravest one, there are no others.
  chain.state === 'invalid' && chain.reason === 'revocationUnknown';

/** Returns the parameters for checking whether a time-stamp service was trusted when it made the stamp. */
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

/**
 * Returns the time of the oldest stamp from a trusted service. `doubted` are the stamps whose service only lacks
 * revocation data.
 */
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
