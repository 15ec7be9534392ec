import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { HttpError } from '../../http/HttpError';
import { sendRequest, type SendRequest } from '../trust/http';
import { requestOcsp, type OcspAnswer } from '../trust/ocsp';
import { revocationStatus } from '../trust/revocation';
import type { CertificateData } from '../x509/certificate';
import { sameName } from '../x509/names';
import { toDer } from '../x509/pem';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { makePrivateFolder, replaceFile } from './files';
import { log } from './log';
import { WatchedFolder } from './watchedFolder';

/** Nothing is asked for twice within this time: a list that has run out is not fetched again and again. */
const PAUSE_MS = 60_000;
/** For how long a silent service is left alone. */
const SILENCE_MS = 5 * 60_000;
/** A check waits no longer for one address. What arrives later serves the next check. */
const PATIENCE_MS = 3_000;
/** When an address has not answered by then, the certificate's next one is asked as well. */
const HEAD_START_MS = 1_000;
const TIMEOUT_MS = 60_000;
/** Lists of large authorities hold hundreds of thousands of entries. */
const MAX_LIST_BYTES = 64 * 1024 * 1024;

/**
 * Revocation lists and OCSP answers fetched from the addresses that certificates name. Lists are kept on disk for
 * all processes, answers in memory. Whether they hold and are fresh is for the chain's check to say.
 */
export class RevocationData {
  private readonly folder: WatchedFolder<RevocationListData>;
  private readonly answers = new Map<string, OcspAnswer>();
  private readonly underWay = new Map<string, Promise<boolean>>();
  /** When each pause ends, by a clock that nobody sets: a wrong date must not silence the services for years. */
  private readonly pauses = new Map<string, number>();

  constructor(
    folder: string,
    private readonly send: SendRequest = sendRequest,
  ) {
    makePrivateFolder(folder);
    this.folder = new WatchedFolder(
      folder,
      (_, content) => parseRevocationList(content),
      // It is fetched again when it is needed.
      (path, error) => log('warning', `Cannot read ${path}`, error),
    );
  }

  get lists(): RevocationListData[] {
    return [...this.folder.entries().values()];
  }

  get ocspAnswers(): OcspAnswer[] {
    return [...this.answers.values()];
  }

  /** Whether an address has told by now what holds at this moment: nothing newer is to be had then. */
  knows(certificate: CertificateData, issuer: CertificateData): boolean {
    const now = new Date();
    const answer = this.answers.get(certificate.thumbprint);
    if (certificate.notAfter < now) {
      // Authorities forget expired certificates: what they say now clears nobody, but may still name the revoked.
      const isLast = (list: RevocationListData): boolean =>
        list.thisUpdate > certificate.notAfter && sameName(list.issuer, certificate.issuer);
      return answer !== undefined || this.lists.some(isLast);
    }
    const data = { revocationLists: this.lists, ocspResponses: answer ? [answer] : [], certificates: [] };
    return revocationStatus({ certificate, issuer, time: now, now, ...data }).state !== 'unknown';
  }

  /** Asks the certificate's OCSP services, then for its lists, until one of them tells; false when nothing came. */
  async fetch(certificate: CertificateData, issuer: CertificateData): Promise<boolean> {
    let isFetched = false;
    const isEnough = async (answer: Promise<boolean>): Promise<boolean> => {
      const came = await answer;
      isFetched ||= came;
      return came && this.knows(certificate, issuer);
    };
    const addresses = [
      ...certificate.ocspUrls.map((url) => () => {
        const ask = () => this.askOcsp(url, certificate, issuer);
        return this.once(url, `${url} ${certificate.thumbprint}`, ask);
      }),
      ...certificate.crlUrls.map((url) => () => this.once(url, url, () => this.fetchList(url))),
    ];
    const asked: Promise<boolean>[] = [];
    for (const ask of addresses) {
      asked.push(isEnough(ask()));
      if (await isAnyTrue(asked, HEAD_START_MS)) return true;
    }
    return (await isAnyTrue(asked)) || isFetched;
  }

  /** Callers that want the same thing at the same time wait for one request. */
  private once(url: string, mark: string, request: () => Promise<void>): Promise<boolean> {
    if ([url, mark].some((key) => (this.pauses.get(key) ?? 0) > performance.now()))
      return Promise.resolve(false);
    const known = this.underWay.get(mark);
    if (known) return known;
    const answer = request().then(
      () => {
        this.pauses.delete(url);
        return true;
      },
      (error: unknown) => {
        // A service that is out of reach has nothing to say about other certificates either.
        if (error instanceof HttpError) {
          this.pause(url, error.failure === 'silence' ? SILENCE_MS : PAUSE_MS);
        }
        log('warning', 'No revocation data', error);
        return false;
      },
    );
    const patience = setTimeout(PATIENCE_MS, false, { ref: false }).then((nothing) => {
      if (this.underWay.has(mark)) this.pause(url, SILENCE_MS);
      return nothing;
    });
    void answer.then(() => {
      this.underWay.delete(mark);
      this.pause(mark, PAUSE_MS);
    });
    const first = Promise.race([answer, patience]);
    this.underWay.set(mark, first);
    return first;
  }

  private pause(key: string, ms: number): void {
    this.pauses.set(key, Math.max(this.pauses.get(key) ?? 0, performance.now() + ms));
  }

  private async askOcsp(url: string, certificate: CertificateData, issuer: CertificateData): Promise<void> {
    const service = { url, timeoutMs: TIMEOUT_MS };
    const { answer, verdict } = await requestOcsp({
      certificate,
      issuer,
      service,
      now: new Date(),
      send: this.send,
      revocationLists: this.lists,
    });
    if (verdict.state === 'unknown') throw new Error('The OCSP service does not know the certificate');
    this.answers.set(certificate.thumbprint, answer);
  }

  private async fetchList(url: string): Promise<void> {
    const answer = await this.send({ url, timeoutMs: TIMEOUT_MS, maxBytes: MAX_LIST_BYTES });
    const list = parseRevocationList(toDer(answer));
    const name = createHash('sha256').update(url).digest('hex');
    replaceFile(join(this.folder.path, `${name}.crl`), list.der);
  }
}

/** As soon as one of them is true; false when none is, or none by the end of the time. */
const isAnyTrue = (answers: readonly Promise<boolean>[], waitMs?: number): Promise<boolean> =>
  new Promise((resolve, reject) => {
    for (const answer of answers) answer.then((isTrue) => isTrue && resolve(true), reject);
    void Promise.allSettled(answers).then(() => resolve(false));
    if (waitMs) void setTimeout(waitMs, false, { ref: false }).then(resolve);
  });
