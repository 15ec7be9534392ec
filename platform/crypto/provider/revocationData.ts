import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { HttpError } from '../../http/HttpError';
import { sendRequest, type SendRequest } from '../trust/http';
import { requestOcsp, type OcspAnswer } from '../trust/ocsp';
import type { CertificateData } from '../x509/certificate';
import { toDer } from '../x509/pem';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { makePrivateFolder, replaceFile } from './files';
import { log } from './log';
import { WatchedFolder } from './watchedFolder';

/**
 * Nothing is asked for twice within this time: a long list of certificates stays quick while a service is out of
 * reach, and a list that has run out is not fetched again and again.
 */
const PAUSE_MS = 60_000;
const TIMEOUT_MS = 10_000;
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

  /** Asks the certificate's OCSP service, else fetches its list; false when neither gave anything. */
  async fetch(certificate: CertificateData, issuer: CertificateData): Promise<boolean> {
    for (const url of certificate.ocspUrls) {
      const mark = `${url} ${certificate.thumbprint}`;
      if (await this.once(url, mark, () => this.askOcsp(url, certificate, issuer))) return true;
    }
    for (const url of certificate.crlUrls) {
      if (await this.once(url, url, () => this.fetchList(url))) return true;
    }
    return false;
  }

  /** Callers that want the same thing at the same time wait for one request. */
  private once(url: string, mark: string, request: () => Promise<void>): Promise<boolean> {
    const running = this.underWay.get(mark);
    if (running) return running;
    if ([url, mark].some((key) => (this.pauses.get(key) ?? 0) > performance.now()))
      return Promise.resolve(false);
    const pause = (key: string) => this.pauses.set(key, performance.now() + PAUSE_MS);
    const started = request()
      .then(
        () => true,
        (error: unknown) => {
          // A service that is out of reach has nothing to say about other certificates either.
          if (error instanceof HttpError) pause(url);
          log('warning', 'No revocation data', error);
          return false;
        },
      )
      .finally(() => {
        pause(mark);
        this.underWay.delete(mark);
      });
    this.underWay.set(mark, started);
    return started;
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
