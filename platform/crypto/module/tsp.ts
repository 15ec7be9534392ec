import { checkStamp, type StampQuestion } from '../cms/cades';
import { checkChain, checkChainOnline, type ChainCheck } from '../provider/chainCheck';
import { NO_EVIDENCE, type EvidenceObjects } from '../provider/signerTrust';
import { runInThread } from '../threads/runInThread';
import type { ChainResult } from '../trust/chain';
import {
  parseTimeStampToken,
  verifyTimeStamp,
  type TimeStampRefusal,
  type TimeStampToken,
} from '../trust/timeStamp';
import { BaseObject } from './baseObject';
import { Certificate } from './certificate';
import { BAD_SIGNATURE, validityCode } from './validityCode';

export interface TspHandle {
  readonly token: TimeStampToken;
  /** The signature that contains the token. The token is valid only if it was made for this signature. */
  readonly place?: () => Omit<StampQuestion, 'token'>;
  readonly evidence?: EvidenceObjects;
}

/** A time-stamp token. */
export class TSP extends BaseObject<TspHandle> {
  constructor(tokenOrHandle: Uint8Array | TspHandle) {
    if (tokenOrHandle instanceof Uint8Array) super({ token: parseTimeStampToken(tokenOrHandle) });
    else if (tokenOrHandle?.token) super(tokenOrHandle);
    else throw new TypeError('TSP::constructor: Wrong input param');
  }

  private get token(): TimeStampToken {
    return this.handle.token;
  }

  private get evidence(): EvidenceObjects {
    return this.handle.evidence ?? NO_EVIDENCE;
  }

  /** The certificate of the time-stamp service. Undefined if the token is not valid. */
  get TSACertificate(): Certificate | undefined {
    const { token } = this.handle;
    const { certificates } = this.evidence;
    const verdict = verifyTimeStamp({ token, stamped: () => token.digest, certificates });
    if (verdict.state !== 'valid') return undefined;
    return new Certificate({ data: verdict.service, companions: [...token.certificates, ...certificates] });
  }

  get Time(): Date {
    return this.token.time;
  }

  get TsaName(): string {
    return this.token.tsaName ?? this.TSACertificate?.subjectName ?? '';
  }

  get SerialNumber(): Buffer {
    return Buffer.from(this.token.serialBytes);
  }

  get DataHash(): Buffer {
    return Buffer.from(this.token.digest);
  }

  get DataHashAlgOID(): string {
    return this.token.hashOid;
  }

  get PolicyID(): string {
    return this.token.policy;
  }

  /** Seconds. */
  get Accuracy(): number {
    const { seconds = 0, millis = 0, micros = 0 } = this.token.accuracy ?? {};
    return seconds + millis / 1e3 + micros / 1e6;
  }

  get Ordering(): boolean {
    return this.token.ordering;
  }

  get HasNonce(): boolean {
    return this.token.nonce !== undefined;
  }

  /** Returns 0 if the token is valid. Inside a signature, it must also have been made for that signature. */
  Verify(): number {
    return this.refuse() ? BAD_SIGNATURE : 0;
  }

  private refuse(): TimeStampRefusal | undefined {
    const { token, place } = this.handle;
    const verdict = place
      ? checkStamp({ ...place(), token: token.der })
      : verifyTimeStamp({ token, stamped: () => token.digest });
    return verdict.state === 'valid' ? undefined : verdict.reason;
  }

  /**
   * Returns what is wrong with the time stamp, if anything. Checks a stamp inside a signature in a thread, because the stamped
   * document may be large.
   */
  async findFault(): Promise<TimeStampRefusal | undefined> {
    const { token, place } = this.handle;
    return place ? runInThread('refuseStamp', { ...place(), token: token.der }) : this.refuse();
  }

  /** Returns 0 if the service's certificate was valid for time stamps when the token was made, else a `validityCode`. */
  VerifyCertificate(certificate: Certificate): number {
    return validityCode(checkChain(this.chainQuestion(certificate)));
  }

  /** Like `VerifyCertificate`, but returns the whole chain with its faults, and downloads missing revocation data. */
  examineCertificate(certificate: Certificate): Promise<ChainResult> {
    return checkChainOnline(this.chainQuestion(certificate));
  }

  private chainQuestion({ data, handle }: Certificate): ChainCheck {
    const { token } = this.handle;
    const { certificates, ...revocation } = this.evidence;
    return {
      ...revocation,
      certificate: data,
      companions: [...token.certificates, ...certificates, ...(handle.companions ?? [])],
      time: token.time,
      purpose: 'timeStamping',
    };
  }
}
