import { hashBytes } from '../algorithms/hash';
import { equalBytes } from '../bytes';
import { chainOf, checkChain, checkChainOnline, type ChainCheck } from '../provider/chainCheck';
import { provider } from '../provider/provider';
import { NO_EVIDENCE, type EvidenceObjects } from '../provider/signerTrust';
import { runBlocking } from '../threads/runInThread';
import type { ChainResult } from '../trust/chain';
import { inPem } from '../trust/http';
import {
  checkOcspAnswer,
  findResponder,
  parseOcspResponse,
  verifyOcspSignature,
  type OcspAnswer,
  type OcspEntry,
  type OcspRefusal,
  type OcspResponseStatus,
} from '../trust/ocsp';
import type { CertificateData } from '../x509/certificate';
import { BaseObject } from './baseObject';
import { Certificate } from './certificate';
import type { CertificateCollection } from './collections';
import { connectionOf, type ConnectionSettings } from './connectionSettings';
import { CPCertStatus, CPCrlReason, type CPRespStatus } from './enums';
import { BAD_SIGNATURE, validityCode } from './validityCode';

export interface OcspData {
  readonly status: OcspResponseStatus;
  readonly answer?: OcspAnswer;
  /** The certificate whose status is wanted, and its issuer. */
  readonly subject?: { readonly certificate: CertificateData; readonly issuer: CertificateData | undefined };
  readonly evidence?: EvidenceObjects;
}

const STATUS = {
  good: CPCertStatus.Good,
  revoked: CPCertStatus.Revoked,
  unknown: CPCertStatus.Unknown,
} as const;

/** Refusals that mean a forged response. Others, such as an outdated response, say nothing against its signature. */
const FORGED: ReadonlySet<OcspRefusal> = new Set<OcspRefusal>([
  'otherCertificate',
  'responderNotFound',
  'responderNotEntitled',
  'badSignature',
]);

/** Returns the index of the entry for a certificate, or -1. */
const entryIndexOf = (answer: OcspAnswer, certificate: CertificateData): number =>
  answer.entries.findIndex(
    ({ hash, issuerNameHash, serialBytes }) =>
      hash &&
      equalBytes(serialBytes, certificate.serialBytes) &&
      equalBytes(issuerNameHash, hashBytes(hash, certificate.issuer)),
  );

/** Asks the given service, or else the one named in the certificate. Blocks the calling thread until the response arrives. */
function ask({ data, handle }: Certificate, settings?: ConnectionSettings): OcspData {
  const [certificate, issuer] = chainOf({ certificate: data, companions: handle.companions });
  if (!certificate || !issuer) throw new Error('Корневой сертификат не проверяется службой OCSP');
  const message = {
    certificate: certificate.der,
    issuer: issuer.der,
    service: connectionOf(settings),
    trustedRoots: inPem(provider().stores.certificates('ROOT')),
  };
  return {
    ...parseOcspResponse(runBlocking('askOcsp', message)),
    subject: { certificate, issuer },
  };
}

/** An OCSP response. */
export class OCSP extends BaseObject<OcspData> {
  constructor(source: Certificate | Uint8Array | OcspData, settings?: ConnectionSettings) {
    if (source instanceof Certificate) super(ask(source, settings));
    else if (source instanceof Uint8Array) super(parseOcspResponse(source));
    else if (typeof source?.status === 'number') super(source);
    else throw new TypeError('OCSP::constructor: Wrong input param');
  }

  private get answer(): OcspAnswer {
    if (!this.handle.answer) throw new Error(`The OCSP service gave no answer: ${this.handle.status}`);
    return this.handle.answer;
  }

  private get evidence(): EvidenceObjects {
    return this.handle.evidence ?? NO_EVIDENCE;
  }

  /** Returns the entry at `index`; without an index, the entry for `subject`, or the first one if `subject` is not set. */
  private entry(index?: number): OcspEntry | undefined {
    const { subject } = this.handle;
    const { entries } = this.answer;
    return entries[index ?? (subject ? entryIndexOf(this.answer, subject.certificate) : 0)];
  }

  get speaksAboutSubject(): boolean {
    return this.entry() !== undefined;
  }

  /** Also "Unknown" if the response has no entry for the certificate. */
  Status(index?: number): CPCertStatus {
    const entry = this.entry(index);
    return entry ? STATUS[entry.status] : CPCertStatus.Unknown;
  }

  RevTime(index?: number): Date {
    return this.entry(index)?.revokedAt ?? new Date(0);
  }

  RevReason(index?: number): CPCrlReason {
    return this.entry(index)?.reason ?? CPCrlReason.CRLREASON_UNSPECIFIED;
  }

  ThisUpdate(index?: number): Date {
    return this.entry(index)?.thisUpdate ?? new Date(0);
  }

  /** 1970-01-01 if the response does not name a next update. */
  NextUpdate(index?: number): Date {
    return this.entry(index)?.nextUpdate ?? new Date(0);
  }

  get ProducedAt(): Date {
    return this.answer.producedAt;
  }

  get RespStatus(): CPRespStatus {
    return this.handle.status as number as CPRespStatus;
  }

  /** Number of certificates that the response is about. */
  get RespNumber(): number {
    return this.answer.entries.length;
  }

  get SignatureAlgorithmOid(): string {
    return this.answer.signatureAlgorithm.oid;
  }

  /** Finds the responder's certificate, among the given ones and those in the response. */
  getOcspCert(certificates?: CertificateCollection): Certificate | undefined {
    const companions = [
      ...(certificates?.handle.flatMap(({ data }) => data ?? []) ?? []),
      ...this.evidence.certificates,
    ];
    const data = findResponder(this.answer, companions);
    return data && new Certificate({ data, companions: [...companions, ...this.answer.certificates] });
  }

  /** Returns 0 if the responder's certificate was valid when the response was made, else a `validityCode`. */
  VerifyCertificate(certificate: Certificate): number {
    return validityCode(checkChain(this.chainQuestion(certificate)));
  }

  /** Like `VerifyCertificate`, but returns the whole chain with its faults, and downloads missing revocation data. */
  examineCertificate(certificate: Certificate): Promise<ChainResult> {
    return checkChainOnline(this.chainQuestion(certificate));
  }

  private chainQuestion({ data, handle }: Certificate): ChainCheck {
    const { certificates, ...revocation } = this.evidence;
    return {
      ...revocation,
      certificate: data,
      companions: [...(handle.companions ?? []), ...certificates, ...this.answer.certificates],
      time: this.answer.producedAt,
      purpose: 'ocspSigning',
    };
  }

  /**
   * Returns 0 if the signature of the response is valid, else an error code. `certificate` is the responder's, if known. If the
   * handle has a `subject`, the response must also be about this certificate and come from an authorized responder.
   */
  Verify(certificate?: Certificate): number {
    const { answer } = this;
    const responder = certificate?.data ?? findResponder(answer, this.evidence.certificates);
    if (!responder || !verifyOcspSignature(answer, responder)) return BAD_SIGNATURE;
    return this.isForged(answer) ? BAD_SIGNATURE : 0;
  }

  private isForged(answer: OcspAnswer): boolean {
    const { subject } = this.handle;
    if (!subject) return false;
    const { certificate, issuer } = subject;
    if (!issuer) return true;
    const { producedAt: time } = answer;
    const verdict = checkOcspAnswer({
      answer,
      certificate,
      issuer,
      time,
      certificates: this.evidence.certificates,
    });
    return verdict.state === 'refused' && FORGED.has(verdict.reason);
  }
}
