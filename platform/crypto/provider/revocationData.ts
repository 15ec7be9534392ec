import { createHash } from 'node:crypto';
import { lookup } from 'node:dns';
import { existsSync, rmSync, statSync } from 'node:fs';
import type { LookupFunction } from 'node:net';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { HttpError } from '../../http/HttpError';
import type { SendRequest, ServiceConnection } from '../trust/http';
import { CLOCK_SKEW_MS, ON_HOLD } from '../trust/crlStatus';
import { parseOcspResponse, requestOcsp, type OcspAnswer, type OcspEntry } from '../trust/ocsp';
import { revocationStatus } from '../trust/revocation';
import { isSignedBy } from '../trust/signedBy';
import { equalBytes } from '../bytes';
import { isRecent } from '../isRecent';
import type { CertificateData } from '../x509/certificate';
import { toDer } from '../x509/pem';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { GoodStatusStore } from './goodStatusStore';
import { makePrivateFolder, replaceFile } from './files';
import { log } from './log';
import { WatchedFolder } from './watchedFolder';

/**
 * Revocation data is fetched again after this time, even if it is valid for weeks, because a CA may revoke at any
 * time.
 */
const RECENT_MS = 60 * 60_000;
/** Minimum time between two requests for the same data, so that an expired list is not fetched again and again. */
const PAUSE_MS = 60_000;
/** How long a service is not asked again after a timeout. */
const SILENCE_MS = 5 * 60_000;
/** How long a check waits for one address. What arrives later serves the next check, see `isAwaited`. */
export const PATIENCE_MS = 3_000;
/** If an address has not answered after this time, the certificate's next address is asked in parallel. */
const HEAD_START_MS = 1_000;
const TIMEOUT_MS = 60_000;
/**
 * Maximum number of parallel requests to one host, not counting those of `askNow` and those that take longer than `PATIENCE_MS`.
 * Checks of many certificates start together, and some servers answer none of too many connections.
 */
const CONNECTIONS = 8;
/** Revocation lists of large CAs have hundreds of thousands of entries. */
const MAX_LIST_BYTES = 64 * 1024 * 1024;

interface KnownAnswer {
  readonly answer: OcspAnswer;
  readonly thisUpdate: Date;
  readonly cameAt: number;
  /** Name of the file that shares the answer with all processes. Only for answers that revoke or reinstate a certificate. */
  readonly sharedAs?: string;
}

interface Request {
  readonly url: string;
  /** In `performance.now()` time. */
  readonly beganAt: number;
  /** Resolves to whether the data arrived within `PATIENCE_MS`. */
  readonly inTime: Promise<boolean>;
  /** Resolves when the request has ended, successful or not. */
  readonly end: Promise<void>;
}

/**
 * Fetches and caches revocation lists and OCSP responses. Lists, and responses that revoke or reinstate a
 * certificate, are shared with other processes on disk. Whether the data is valid and current is checked by
 * `validateChain`.
 */
export class RevocationData {
  private readonly folder: WatchedFolder<RevocationListData>;
  private readonly sharedAnswers: WatchedFolder<OcspAnswer>;
  readonly goodStatuses: GoodStatusStore;
  private readonly send: SendRequest;
  /**
   * The last answer of each service about each certificate; the key is `ocspMark`. A service with outdated data must not
   * replace a revocation that another service has reported.
   */
  private readonly answers = new Map<string, KnownAnswer>();
  private readonly underWay = new Map<string, Request>();
  /** By host. */
  private readonly semaphores = new Map<string, Semaphore>();
  /**
   * Until when an address is not contacted or a certain request is not repeated, in `performance.now()` time. With the
   * system clock, a wrong date could block a service for years.
   */
  private readonly pauses = new Map<string, number>();
  /**
   * When the user last forced a refresh (`askAnew`), by `performance.now()` and by the system clock. Older data does not
   * count as recent.
   */
  private refreshedAt = { clock: -Infinity, date: -Infinity };

  constructor(
    folder: string,
    send: SendRequest,
    /** Called when new data may change the verdict on any certificate. */
    private readonly onNews: () => void = () => {},
  ) {
    this.send = (request) => send({ ...request, lookup: limitedLookup });
    this.folder = openFolder(join(folder, 'lists'), parseRevocationList);
    this.sharedAnswers = openFolder(join(folder, 'revoked'), (content) => parseOcspResponse(content).answer);
    this.goodStatuses = new GoodStatusStore(join(folder, 'cleared'));
  }

  get lists(): RevocationListData[] {
    return [...this.folder.entries().values()];
  }

  get ocspAnswers(): OcspAnswer[] {
    const sharedAnswers = this.sharedAnswers.entries();
    for (const [mark, { sharedAs }] of this.answers) {
      const isThere =
        !sharedAs || sharedAnswers.has(sharedAs) || existsSync(join(this.sharedAnswers.path, sharedAs));
      if (isThere) continue;
      // Another process has deleted the shared file, because the CA has withdrawn the revocation.
      this.answers.delete(mark);
      this.pauses.delete(mark);
    }
    // Prefer the shared file, because it may hold a newer answer than this process.
    const own = [...this.answers.values()].filter(({ sharedAs }) => !sharedAnswers.has(sharedAs ?? ''));
    return [...own.map(({ answer }) => answer), ...sharedAnswers.values()];
  }

  /** Whether recent data from the certificate's own addresses settles its status, so that there is nothing to fetch. */
  knows(certificate: CertificateData, issuer: CertificateData): boolean {
    const now = new Date();
    const ocspResponses = certificate.ocspUrls.flatMap((url) => this.recentAnswer(url, certificate) ?? []);
    const revocationLists = certificate.crlUrls.flatMap((url) => this.recentList(url, issuer) ?? []);
    if (certificate.notAfter < now) {
      // CAs drop expired certificates from their data, so new data cannot prove that this one was not revoked. But it may
      // contain a revocation, so it is fetched once after the expiry.
      return (
        ocspResponses.some(({ producedAt }) => producedAt > certificate.notAfter) ||
        revocationLists.some((list) => list.thisUpdate > certificate.notAfter && isSignedBy(list, issuer))
      );
    }
    const question = { certificate, issuer, time: now, now, certificates: [] };
    const { state } = revocationStatus({ ...question, revocationLists, ocspResponses });
    if (state !== 'good') return state !== 'unknown';
    // The recent data says "good". If another address reported a revocation earlier, that address must be asked again.
    return revocationStatus({ ...question, ...this.lastKnownData(certificate, issuer) }).state === 'good';
  }

  /** The last data from each of the certificate's own addresses, however old. */
  private lastKnownData({ thumbprint, ocspUrls, crlUrls }: CertificateData, issuer: CertificateData) {
    const sharedAnswers = this.sharedAnswers.entries();
    return {
      ocspResponses: ocspUrls.flatMap((url) => {
        const mark = ocspMark(url, thumbprint);
        return sharedAnswers.get(fileNameOf(mark)) ?? this.answers.get(mark)?.answer ?? [];
      }),
      revocationLists: crlUrls.flatMap((url) => this.listOf(url, issuer)?.list ?? []),
    };
  }

  /** Whether a request to one of the certificate's addresses is pending. */
  isAwaited(certificate: CertificateData): boolean {
    return this.awaited(certificate).length > 0;
  }

  /** Returns the first host in the certificate's addresses that is paused after a failure, for the error message. */
  silentHost({ ocspUrls, crlUrls }: CertificateData): string | undefined {
    const silent = [...ocspUrls, ...crlUrls].find((url) => this.isPaused(url));
    return silent && URL.canParse(silent) ? new URL(silent).host : silent;
  }

  /** Resolves when all pending requests to the certificate's addresses have ended. */
  async settled(certificate: CertificateData): Promise<void> {
    await Promise.all(this.awaited(certificate).map(({ end }) => end));
  }

  /**
   * Pending requests to the certificate's addresses. Requests about other certificates count as well, because a slow
   * service is asked about this one only after it has answered those.
   */
  private awaited({ ocspUrls, crlUrls }: CertificateData): Request[] {
    const urls = new Set([...ocspUrls, ...crlUrls]);
    return [...this.underWay.values()].filter(({ url }) => urls.has(url));
  }

  /** Makes the next checks ask all services again, even those that have just answered or failed. */
  askAnew(): void {
    this.refreshedAt = { clock: performance.now(), date: Date.now() };
    this.pauses.clear();
  }

  private recentAnswer(url: string, { thumbprint }: CertificateData): OcspAnswer | undefined {
    const known = this.answers.get(ocspMark(url, thumbprint));
    const counts = known && known.cameAt > this.refreshedAt.date && isRecent(known.cameAt, RECENT_MS);
    return counts ? known.answer : undefined;
  }

  private recentList(url: string, issuer: CertificateData): RevocationListData | undefined {
    const found = this.listOf(url, issuer);
    const file = found && statSync(join(this.folder.path, found.name), { throwIfNoEntry: false });
    return file && file.mtimeMs >= this.refreshedAt.date && isRecent(file.mtimeMs, RECENT_MS)
      ? found.list
      : undefined;
  }

  /** The last list from this address that was signed with the issuer's key. */
  private listOf(url: string, issuer: CertificateData) {
    const lists = this.folder.entries();
    for (const name of namesOfList(url, issuer)) {
      const list = lists.get(name);
      if (list && isSignedBy(list, issuer)) return { name, list };
    }
    return undefined;
  }

  /**
   * Asks the certificate's OCSP services, then fetches its revocation lists, until its status is known. Returns false
   * if no new data arrived.
   */
  async fetch(certificate: CertificateData, issuer: CertificateData): Promise<boolean> {
    let isFetched = false;
    const isEnough = async (answer: Promise<boolean>): Promise<boolean> => {
      if (await answer) isFetched = true;
      // Check this even if the request was skipped or has failed, because another check may have fetched the data.
      return this.knows(certificate, issuer);
    };
    const addresses = [
      ...certificate.ocspUrls.map((url) => () => this.askOnce(url, certificate, issuer)),
      ...certificate.crlUrls.map((url) => () => {
        const [, mark] = namesOfList(url, issuer);
        return this.once(url, mark, () => this.fetchList(url, issuer));
      }),
    ];
    const asked: Promise<boolean>[] = [];
    for (const ask of addresses) {
      asked.push(isEnough(ask()));
      if (await firstFound(asked, HEAD_START_MS)) return true;
    }
    return (await firstFound(asked)) || isFetched;
  }

  /**
   * Tries to get an OCSP response even if a revocation list already proves the status: a long-term signature stores the
   * list only if there is no response.
   */
  async fetchAnswer(certificate: CertificateData, issuer: CertificateData): Promise<void> {
    for (const url of certificate.ocspUrls) {
      if (this.recentAnswer(url, certificate) || (await this.askOnce(url, certificate, issuer))) return;
    }
  }

  /**
   * Gets a new OCSP response about a signer's certificate, from `given` or from the certificate's own services.
   * Services that failed recently are asked last.
   */
  async askNow(
    certificate: CertificateData,
    issuer: CertificateData,
    given?: ServiceConnection,
  ): Promise<Awaited<ReturnType<typeof requestOcsp>>> {
    const own = certificate.ocspUrls.filter((url) => url !== given?.url || given.proxy || given.login);
    const services = [...(given ? [given] : []), ...own.map((url) => ({ url }))];
    if (services.length === 0) throw new Error('В сертификате не указана служба OCSP');
    const [first] = services;
    const failures = new Map<ServiceConnection, unknown>();
    const ask = async (service: ServiceConnection) => {
      try {
        const found = await this.askOcsp(service, certificate, issuer);
        this.pauses.delete(pauseKeyOf(service));
        return found;
      } catch (error) {
        if (error instanceof HttpError) this.pauseAfter(error, pauseKeyOf(service));
        failures.set(service, error);
        return undefined;
      }
    };
    const asked: ReturnType<typeof ask>[] = [];
    const wasSilent = (service: ServiceConnection): number => (this.isPaused(pauseKeyOf(service)) ? 1 : 0);
    for (const service of services.sort((a, b) => wasSilent(a) - wasSilent(b))) {
      asked.push(ask(service));
      const found = await firstFound(asked, HEAD_START_MS);
      if (found) return found;
      // Pause the service so that the next files of a run do not wait for it. `ask` ends the pause if the service
      // answers after all.
      this.pause(pauseKeyOf(service), SILENCE_MS);
    }
    const found = await firstFound(asked);
    if (found) return found;
    throw failures.get(first!);
  }

  private askOnce(url: string, certificate: CertificateData, issuer: CertificateData): Promise<boolean> {
    return this.once(url, ocspMark(url, certificate.thumbprint), async () => {
      const { isOutdated } = await this.askOcsp({ url, timeoutMs: TIMEOUT_MS }, certificate, issuer);
      if (isOutdated) throw new Error(`${url} has said something newer before`);
    });
  }

  /**
   * Runs `request`, unless `url` or `mark` is paused, and resolves to whether it succeeds within `PATIENCE_MS`. `mark`
   * identifies the wanted data: callers that need the same data at the same time share one request.
   */
  private once(url: string, mark: string, request: () => Promise<void>): Promise<boolean> {
    if ([url, mark].some((key) => this.isPaused(key))) return Promise.resolve(false);
    const known = this.underWay.get(mark);
    if (known && known.beganAt >= this.refreshedAt.clock) return known.inTime;
    const beganAt = performance.now();
    // When the user forces a refresh, `askAnew` ends all pauses. An older request that fails later must not start a new one.
    const mayPause = (): boolean => beganAt >= this.refreshedAt.clock;
    const isUnderWay = (): boolean => this.underWay.get(mark) === current;
    const semaphore = this.semaphoreOf(url);
    const begun = semaphore.acquire();
    let isAsked = false;
    const ask = (): Promise<void> => {
      if (this.isPaused(url)) throw new Error(`${url} has not answered others just now`);
      isAsked = true;
      return request();
    };
    const answer = begun.then(ask).then(
      () => {
        this.pauses.delete(url);
        return true;
      },
      (error: unknown) => {
        // An unreachable service cannot answer about other certificates either, so pause the whole address.
        if (error instanceof HttpError && mayPause()) {
          this.pauseAfter(error, url);
        }
        log('warning', 'No revocation data', error);
        return false;
      },
    );
    const patience = begun
      .then(() => setTimeout(PATIENCE_MS, false, { ref: false }))
      .then((nothing) => {
        if (isUnderWay() && mayPause()) this.pause(url, SILENCE_MS);
        return nothing;
      });
    const end = answer.then(() => {
      if (isUnderWay()) this.underWay.delete(mark);
      if (mayPause() && isAsked) this.pause(mark, PAUSE_MS);
    });
    // Free the slot when `patience` ends, even if the service has not responded. Its address is then paused (`isPaused`), so
    // queued requests to it fail at once instead of each waiting as long.
    const inTime = Promise.race([answer, patience]).finally(() => semaphore.release());
    const current: Request = { url, beganAt, inTime, end };
    this.underWay.set(mark, current);
    return current.inTime;
  }

  private semaphoreOf(url: string): Semaphore {
    const host = URL.canParse(url) ? new URL(url).host : url;
    const semaphore = this.semaphores.get(host) ?? new Semaphore(CONNECTIONS);
    this.semaphores.set(host, semaphore);
    return semaphore;
  }

  private isPaused(key: string): boolean {
    return (this.pauses.get(key) ?? 0) > performance.now();
  }

  private pauseAfter({ failure }: HttpError, key: string): void {
    this.pause(key, failure === 'silence' ? SILENCE_MS : PAUSE_MS);
  }

  private pause(key: string, ms: number): void {
    this.pauses.set(key, Math.max(this.pauses.get(key) ?? 0, performance.now() + ms));
  }

  private async askOcsp(service: ServiceConnection, certificate: CertificateData, issuer: CertificateData) {
    const { url } = service;
    const found = await requestOcsp({
      certificate,
      issuer,
      service,
      now: new Date(),
      send: this.send,
      revocationLists: this.lists,
    });
    const { answer, verdict } = found;
    if (verdict.state === 'unknown') {
      throw new Error(`Служба OCSP не знает сертификат «${certificate.subjectFriendlyName}»`);
    }
    const mark = ocspMark(url, certificate.thumbprint);
    const { thisUpdate } = verdict.entry;
    const accusation = this.sharedAnswers.get(fileNameOf(mark));
    const known = accusation?.entries.find(({ serialBytes }) =>
      equalBytes(serialBytes, certificate.serialBytes),
    );
    // Some services run on several servers, of which one may lag behind: ignore answers that are older than a known one.
    const isOutdated = [this.answers.get(mark), known].some((before) =>
      isOlder(thisUpdate, before?.thisUpdate),
    );
    if (isOutdated) return { ...found, isOutdated };
    // A "good" answer may end a suspension. Share it while a revocation list still contains the suspension, or other
    // processes would rely on that list.
    const mustShare = verdict.state === 'revoked' || this.isSuspended(certificate, issuer);
    const sharedAs = this.shareNews(fileNameOf(mark), answer, {
      mustShare,
      before: known,
      now: verdict.entry,
    });
    this.answers.set(mark, { answer, thisUpdate, cameAt: Date.now(), sharedAs });
    if (verdict.state === 'revoked') this.goodStatuses.remove(certificate, issuer);
    return { ...found, isOutdated };
  }

  private isSuspended(certificate: CertificateData, issuer: CertificateData): boolean {
    const now = new Date();
    const data = { revocationLists: this.lists, ocspResponses: [], certificates: [] };
    const status = revocationStatus({ certificate, issuer, time: now, now, ...data });
    return status.state === 'revoked' && status.reason === ON_HOLD;
  }

  /**
   * Saves an answer that revokes or reinstates a certificate, for other processes and for the next start. Deletes the
   * file when it is no longer needed. Returns the file name, or undefined if the answer is not shared.
   */
  private shareNews(
    name: string,
    answer: OcspAnswer,
    {
      mustShare,
      before,
      now,
    }: { readonly mustShare: boolean; readonly before?: OcspEntry; readonly now: OcspEntry },
  ): string | undefined {
    const isOther = before?.status !== now.status || before.reason !== now.reason;
    const isNews = mustShare ? isOther : before !== undefined;
    const path = join(this.sharedAnswers.path, name);
    try {
      // Answers about a suspension expire, so save each new one.
      if (mustShare && (isNews || now.status === 'good' || now.reason === ON_HOLD))
        replaceFile(path, answer.der);
      else if (isNews) rmSync(path, { force: true });
      if (isNews) this.onNews();
      return mustShare ? name : undefined;
    } catch (error) {
      log('warning', 'Others will learn later of a revocation', error);
      return undefined;
    }
  }

  private async fetchList(url: string, issuer: CertificateData): Promise<void> {
    const answer = await this.send({ url, timeoutMs: TIMEOUT_MS, maxBytes: MAX_LIST_BYTES });
    const list = parseRevocationList(toDer(answer));
    const known = this.listOf(url, issuer);
    // Security: lists may come over plain HTTP, so an attacker could send an old one or their own to hide a revocation.
    if (!isSignedBy(list, issuer) || isOlder(list.thisUpdate, known?.list.thisUpdate)) {
      throw new Error(`The revocation list at ${url} is older than the known one, or not the issuer's`);
    }
    const [name, another] = namesOfList(url, issuer);
    const free = this.folder.entries().has(name) ? another : name;
    replaceFile(join(this.folder.path, known?.name ?? free), list.der);
    if (known && equalBytes(known.list.der, list.der)) return;
    this.goodStatuses.removeRevoked(list, issuer);
    if (known) this.onNews();
  }
}

function openFolder<T>(path: string, read: (content: Uint8Array) => T | undefined): WatchedFolder<T> {
  makePrivateFolder(path);
  return new WatchedFolder(
    path,
    (_, content) => read(content),
    // Not reported to the user: unreadable data is fetched again when it is needed.
    (file, error) => log('warning', `Cannot read ${file}`, error),
  );
}

class Semaphore {
  private readonly waiting: (() => void)[] = [];

  constructor(private free: number) {}

  async acquire(): Promise<void> {
    if (this.free > 0) this.free--;
    else await new Promise<void>((resolve) => this.waiting.push(resolve));
  }

  release(): void {
    const next = this.waiting.shift();
    if (next) next();
    else this.free++;
  }
}

/**
 * A name that gets no DNS answer blocks a thread of Node.js for many seconds. File access and the names of mail servers
 * need the same threads, so revocation data may occupy only some of them.
 */
const lookupSlots = new Semaphore(16);

const limitedLookup: LookupFunction = (host, options, tell) => {
  void lookupSlots.acquire().then(() =>
    lookup(host, options, (...found) => {
      lookupSlots.release();
      tell(...found);
    }),
  );
};

/**
 * Whether new data is older than the known data. A known date in the future is a mistake and ignored, or else all new
 * data would look old for years.
 */
const isOlder = (thisUpdate: Date, known?: Date): boolean =>
  known !== undefined && thisUpdate < known && known.getTime() <= Date.now() + CLOCK_SKEW_MS;

/** Identifies the OCSP request to one service about one certificate. */
const ocspMark = (url: string, thumbprint: string): string => `${url} ${thumbprint}`;

/** Resolves to the first truthy result, or to undefined if there is none or `waitMs` has passed. */
const firstFound = <T>(answers: readonly Promise<T | undefined>[], waitMs?: number): Promise<T | undefined> =>
  new Promise((resolve, reject) => {
    for (const answer of answers) answer.then((found) => found && resolve(found), reject);
    void Promise.allSettled(answers).then(() => resolve(undefined));
    if (waitMs) void setTimeout(waitMs, undefined, { ref: false }).then(resolve);
  });

const fileNameOf = (mark: string): string => `${createHash('sha256').update(mark).digest('hex')}.crl`;

/**
 * The two possible file names for a list of this issuer from this address. Some CAs publish the lists of a new key at
 * the address of the old one, and both are needed: the first key gets the first name, any other key the second, which
 * depends on the key.
 */
const namesOfList = (url: string, { spki }: CertificateData): readonly [string, string] => [
  fileNameOf(url),
  fileNameOf(`${url} ${Buffer.from(spki).toString('base64')}`),
];

/** Key for `pauses`. Contains the proxy, because a service may be unreachable through this proxy only. */
const pauseKeyOf = ({ url, proxy }: ServiceConnection): string => (proxy ? `${proxy.address} ${url}` : url);
