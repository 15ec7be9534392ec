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

export interface OcspHandle {
  readonly status: OcspResponseStatus;
  readonly answer?: OcspAnswer;
  /** The certificate that the response has to speak about, and its issuer. */
  readonly subject?: { readonly certificate: CertificateData; readonly issuer: CertificateData | undefined };
  readonly evidence?: EvidenceObjects;
}

const STATUS = {
  good: CPCertStatus.Good,
  revoked: CPCertStatus.Revoked,
  unknown: CPCertStatus.Unknown,
} as const;

/** Faults of the answer itself; that it is old says nothing against its signature. */
const FORGED: ReadonlySet<OcspRefusal> = new Set<OcspRefusal>([
  'otherCertificate',
  'responderNotFound',
  'responderNotEntitled',
  'badSignature',
]);

/** The place of the entry about a certificate, -1 when the answer does not speak about it. */
const entryIndexOf = (answer: OcspAnswer, certificate: CertificateData): number =>
  answer.entries.findIndex(
    ({ hash, issuerNameHash, serialBytes }) =>
      hash &&
      equalBytes(serialBytes, certificate.serialBytes) &&
      equalBytes(issuerNameHash, hashBytes(hash, certificate.issuer)),
  );

/** Asks the given service, else the one that the certificate names. The calling thread waits for the answer. */
function ask({ data, handle }: Certificate, settings?: ConnectionSettings): OcspHandle {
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
export class OCSP extends BaseObject<OcspHandle> {
  constructor(source: Certificate | Uint8Array | OcspHandle, settings?: ConnectionSettings) {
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

  /** Without an index the entry about the certificate in question; undefined when there is none. */
  private entry(index?: number): OcspEntry | undefined {
    const { subject } = this.handle;
    const { entries } = this.answer;
    return entries[index ?? (subject ? entryIndexOf(this.answer, subject.certificate) : 0)];
  }

  get speaksAboutSubject(): boolean {
    return this.entry() !== undefined;
  }

  /** "Unknown" also for a response that speaks about other certificates only. */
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

  /** The start of the epoch when the response names no time. */
  NextUpdate(index?: number): Date {
    return this.entry(index)?.nextUpdate ?? new Date(0);
  }

  get ProducedAt(): Date {
    return this.answer.producedAt;
  }

  get RespStatus(): CPRespStatus {
    return this.handle.status as number as CPRespStatus;
  }

  /** How many certificates the response speaks about. */
  get RespNumber(): number {
    return this.answer.entries.length;
  }

  get SignatureAlgorithmOid(): string {
    return this.answer.signatureAlgorithm.oid;
  }

  /** The responder's certificate among the given ones and those of the response. */
  getOcspCert(certificates?: CertificateCollection): Certificate | undefined {
    const companions = [
      ...(certificates?.handle.flatMap(({ data }) => data ?? []) ?? []),
      ...this.evidence.certificates,
    ];
    const data = findResponder(this.answer, companions);
    return data && new Certificate({ data, companions: [...companions, ...this.answer.certificates] });
  }

  /** 0 when the responder's certificate was valid when the response was made, else a code. */
  VerifyCertificate(certificate: Certificate): number {
    return validityCode(checkChain(this.chainQuestion(certificate)));
  }

  /** The same check with all that it finds; revocation data that are not at hand are fetched. */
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
   * 0 when the response's signature verifies, by the given certificate's key if there is one. Inside a signature the
   * responder must also be entitled to answer for the signer's certificate.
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
