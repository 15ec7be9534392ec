import { checkStamp, stampsOf } from '../cms/cades';
import type { Content } from '../cms/content';
import { carriedCertificates, enclosedOcspResponses, evidenceOf } from '../cms/evidence';
import type { SignedData } from '../cms/signedData';
import type { SignerInfo } from '../cms/signerInfo';
import type { ChainResult } from '../trust/chain';
import { parseOcspResponse, type OcspAnswer } from '../trust/ocsp';
import { parseTimeStampToken } from '../trust/timeStamp';
import type { CertificateData } from '../x509/certificate';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { checkChainOnline } from './chainCheck';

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
  /** An authority has not answered yet, see `noticingAnswers`. */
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
  const { certificates, ...revocation } = readEvidence(signedData, signer);
  const { provenTime, isStampPreliminary } = await findProvenTime(question, certificates, revocation);
  const chain = await checkChainOnline({
    certificate,
    companions: certificates,
    time: provenTime,
    // Keys that are only for encryption are often held by others as well.
    purpose: 'signing',
    ...revocation,
  });
  return { chain, provenTime, isPreliminary: isStampPreliminary || chain.isPreliminary === true };
}

/** The valid stamps over the signature, the oldest first. One that cannot be read proves nothing. */
const validStamps = (question: SignerQuestion) =>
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

async function findProvenTime(
  question: SignerQuestion,
  certificates: readonly CertificateData[],
  revocation: Omit<EvidenceObjects, 'certificates'>,
): Promise<{ provenTime: Date | undefined; isStampPreliminary: boolean }> {
  let isStampPreliminary = false;
  for (const { token, service: certificate } of validStamps(question)) {
    const service = await checkChainOnline({
      certificate,
      companions: [...certificates, ...token.certificates],
      time: token.time,
      purpose: 'timeStamping',
      ...revocation,
    });
    isStampPreliminary ||= service.isPreliminary === true;
    if (service.state === 'valid') return { provenTime: token.time, isStampPreliminary };
  }
  return { provenTime: undefined, isStampPreliminary };
}
