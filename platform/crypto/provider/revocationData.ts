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
import { Clearances } from './clearances';
import { makePrivateFolder, replaceFile } from './files';
import { log } from './log';
import { WatchedFolder } from './watchedFolder';

/** Authorities revoke at any time: what they have said is asked for anew after this, though it may hold for weeks. */
const RECENT_MS = 60 * 60_000;
/** Nothing is asked for twice within this time: a list that has run out is not fetched again and again. */
const PAUSE_MS = 60_000;
/** For how long a silent service is left alone. */
const SILENCE_MS = 5 * 60_000;
/** A check waits no longer for one address. What arrives later serves the next check: see `isAwaited`. */
export const PATIENCE_MS = 3_000;
/** When an address has not answered by then, the certificate's next one is asked as well. */
const HEAD_START_MS = 1_000;
const TIMEOUT_MS = 60_000;
/** To one authority. Checks of many certificates begin together, and some answer none of so many connections. */
const CONNECTIONS = 8;
/** Lists of large authorities hold hundreds of thousands of entries. */
const MAX_LIST_BYTES = 64 * 1024 * 1024;

interface KnownAnswer {
  readonly answer: OcspAnswer;
  /** When the service knew what it says. */
  readonly thisUpdate: Date;
  readonly cameAt: number;
  /** It accuses somebody, or takes that back, of which this file tells all processes. */
  readonly sharedAs?: string;
}

interface Request {
  readonly url: string;
  /** By the clock of the pauses. */
  readonly beganAt: number;
  /** Whether an answer has come while a check waits for it. */
  readonly inTime: Promise<boolean>;
  /** When it has come at last, or will never come. */
  readonly end: Promise<void>;
}

/**
 * Revocation lists and OCSP answers fetched from the addresses that certificates name. Lists are kept on disk for
 * all processes, and so are answers that accuse somebody or end a suspension; others in memory. Whether they hold and are fresh
 * is for the chain's check to say.
 */
export class RevocationData {
  private readonly folder: WatchedFolder<RevocationListData>;
  private readonly accusations: WatchedFolder<OcspAnswer>;
  readonly clearances: Clearances;
  private readonly send: SendRequest;
  /** By `ocspMark`: another service may know less, and must not wipe out who is known to be revoked. */
  private readonly answers = new Map<string, KnownAnswer>();
  private readonly underWay = new Map<string, Request>();
  /** By host. */
  private readonly gates = new Map<string, Gate>();
  /** When each pause ends, by a clock that nobody sets: a wrong date must not silence the services for years. */
  private readonly pauses = new Map<string, number>();
  /** What came before does not count as recent, by both clocks. */
  private anewSince = { clock: -Infinity, date: -Infinity };

  constructor(
    folder: string,
    send: SendRequest,
    /** Something has come that may turn verdicts round, also of people whom nobody has asked about. */
    private readonly onNews: () => void = () => {},
  ) {
    this.send = (request) => send({ ...request, lookup: lookUpFew });
    this.folder = openFolder(join(folder, 'lists'), parseRevocationList);
    this.accusations = openFolder(join(folder, 'revoked'), (content) => parseOcspResponse(content).answer);
    this.clearances = new Clearances(join(folder, 'cleared'));
  }

  get lists(): RevocationListData[] {
    return [...this.folder.entries().values()];
  }

  get ocspAnswers(): OcspAnswer[] {
    const accusations = this.accusations.entries();
    for (const [mark, { sharedAs }] of this.answers) {
      const isThere =
        !sharedAs || accusations.has(sharedAs) || existsSync(join(this.accusations.path, sharedAs));
      if (isThere) continue;
      // Another process has heard that the authority has taken it back.
      this.answers.delete(mark);
      this.pauses.delete(mark);
    }
    // In the place of what was heard here there may be something newer.
    const own = [...this.answers.values()].filter(({ sharedAs }) => !accusations.has(sharedAs ?? ''));
    return [...own.map(({ answer }) => answer), ...accusations.values()];
  }

  /** Whether one of the certificate's own addresses has told lately what holds: nothing newer is to be had then. */
  knows(certificate: CertificateData, issuer: CertificateData): boolean {
    const now = new Date();
    const ocspResponses = certificate.ocspUrls.flatMap((url) => this.recentAnswer(url, certificate) ?? []);
    const revocationLists = certificate.crlUrls.flatMap((url) => this.recentList(url, issuer) ?? []);
    if (certificate.notAfter < now) {
      // Authorities forget expired certificates: what they say now clears nobody, but may still name the revoked.
      return (
        ocspResponses.some(({ producedAt }) => producedAt > certificate.notAfter) ||
        revocationLists.some((list) => list.thisUpdate > certificate.notAfter && isSignedBy(list, issuer))
      );
    }
    const question = { certificate, issuer, time: now, now, certificates: [] };
    const { state } = revocationStatus({ ...question, revocationLists, ocspResponses });
    // What an address has said before accuses the holder until it is asked again.
    if (state !== 'good') return state !== 'unknown';
    return revocationStatus({ ...question, ...this.saidBefore(certificate, issuer) }).state === 'good';
  }

  /** What the certificate's own addresses have told last, however long ago. */
  private saidBefore({ thumbprint, ocspUrls, crlUrls }: CertificateData, issuer: CertificateData) {
    const accusations = this.accusations.entries();
    return {
      ocspResponses: ocspUrls.flatMap((url) => {
        const mark = ocspMark(url, thumbprint);
        return accusations.get(fileNameOf(mark)) ?? this.answers.get(mark)?.answer ?? [];
      }),
      revocationLists: crlUrls.flatMap((url) => this.listOf(url, issuer)?.list ?? []),
    };
  }

  /** Whether an authority may still say something about the certificate. */
  isAwaited(certificate: CertificateData): boolean {
    return this.awaited(certificate).length > 0;
  }

  /** The host of an address that has just failed to tell about the certificate. */
  silentHost({ ocspUrls, crlUrls }: CertificateData): string | undefined {
    const silent = [...ocspUrls, ...crlUrls].find((url) => this.isPaused(url));
    return silent && URL.canParse(silent) ? new URL(silent).host : silent;
  }

  /** When all who are awaited have answered, or are given up. */
  async settled(certificate: CertificateData): Promise<void> {
    await Promise.all(this.awaited(certificate).map(({ end }) => end));
  }

  /**
   * What is under way to the certificate's addresses, whomever it is about: a service that is slow is asked about nobody
   * else meanwhile, and about this certificate as soon as it has answered.
   */
  private awaited({ ocspUrls, crlUrls }: CertificateData): Request[] {
    const urls = new Set([...ocspUrls, ...crlUrls]);
    return [...this.underWay.values()].filter(({ url }) => urls.has(url));
  }

  /** From now on everybody is asked again, whoever was out of reach or has answered just before. */
  askAnew(): void {
    this.anewSince = { clock: performance.now(), date: Date.now() };
    this.pauses.clear();
  }

  private recentAnswer(url: string, { thumbprint }: CertificateData): OcspAnswer | undefined {
    const known = this.answers.get(ocspMark(url, thumbprint));
    const counts = known && known.cameAt > this.anewSince.date && isRecent(known.cameAt, RECENT_MS);
    return counts ? known.answer : undefined;
  }

  private recentList(url: string, issuer: CertificateData): RevocationListData | undefined {
    const found = this.listOf(url, issuer);
    const file = found && statSync(join(this.folder.path, found.name), { throwIfNoEntry: false });
    return file && file.mtimeMs >= this.anewSince.date && isRecent(file.mtimeMs, RECENT_MS)
      ? found.list
      : undefined;
  }

  /** What an address has given last of the issuer's key. */
  private listOf(url: string, issuer: CertificateData) {
    const lists = this.folder.entries();
    for (const name of namesOfList(url, issuer)) {
      const list = lists.get(name);
      if (list && isSignedBy(list, issuer)) return { name, list };
    }
    return undefined;
  }

  /** Asks the certificate's OCSP services, then for its lists, until one of them tells; false when nothing came. */
  async fetch(certificate: CertificateData, issuer: CertificateData): Promise<boolean> {
    let isFetched = false;
    const isEnough = async (answer: Promise<boolean>): Promise<boolean> => {
      if (await answer) isFetched = true;
      // What is not asked for again may have come for somebody else meanwhile.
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

  /** For who needs an OCSP answer even where a list has told all. */
  async fetchAnswer(certificate: CertificateData, issuer: CertificateData): Promise<void> {
    for (const url of certificate.ocspUrls) {
      if (this.recentAnswer(url, certificate) || (await this.askOnce(url, certificate, issuer))) return;
    }
  }

  /**
   * A new answer about somebody who signs, from the given service or from the certificate's own ones. When one has not answered after a
   * moment, the next is asked as well; those that were silent before come last.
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
        this.pauses.delete(wayTo(service));
        return found;
      } catch (error) {
        if (error instanceof HttpError) this.pauseAfter(error, wayTo(service));
        failures.set(service, error);
        return undefined;
      }
    };
    const asked: ReturnType<typeof ask>[] = [];
    const isSilent = (service: ServiceConnection): number => (this.isPaused(wayTo(service)) ? 1 : 0);
    for (const service of services.sort((a, b) => isSilent(a) - isSilent(b))) {
      asked.push(ask(service));
      const found = await firstFound(asked, HEAD_START_MS);
      if (found) return found;
      // The next files of a run do not wait for it, unless it answers after all.
      this.pause(wayTo(service), SILENCE_MS);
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

  /** Callers that want the same thing at the same time wait for one request. */
  private once(url: string, mark: string, request: () => Promise<void>): Promise<boolean> {
    if ([url, mark].some((key) => this.isPaused(key))) return Promise.resolve(false);
    const known = this.underWay.get(mark);
    if (known && known.beganAt >= this.anewSince.clock) return known.inTime;
    const beganAt = performance.now();
    // After `askAnew` it speaks for nobody any more.
    const isHeard = (): boolean => beganAt >= this.anewSince.clock;
    const isUnderWay = (): boolean => this.underWay.get(mark) === current;
    const gate = this.gateOf(url);
    const begun = gate.enter();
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
        // A service that is out of reach has nothing to say about other certificates either.
        if (error instanceof HttpError && isHeard()) {
          this.pauseAfter(error, url);
        }
        log('warning', 'No revocation data', error);
        return false;
      },
    );
    const patience = begun
      .then(() => setTimeout(PATIENCE_MS, false, { ref: false }))
      .then((nothing) => {
        if (isUnderWay() && isHeard()) this.pause(url, SILENCE_MS);
        return nothing;
      });
    const end = answer.then(() => {
      if (isUnderWay()) this.underWay.delete(mark);
      if (isHeard() && isAsked) this.pause(mark, PAUSE_MS);
    });
    // Those who still wait behind a silent authority are let in to find it paused.
    const inTime = Promise.race([answer, patience]).finally(() => gate.leave());
    const current: Request = { url, beganAt, inTime, end };
    this.underWay.set(mark, current);
    return current.inTime;
  }

  private gateOf(url: string): Gate {
    const host = URL.canParse(url) ? new URL(url).host : url;
    const gate = this.gates.get(host) ?? new Gate(CONNECTIONS);
    this.gates.set(host, gate);
    return gate;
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
    const accusation = this.accusations.get(fileNameOf(mark));
    const known = accusation?.entries.find(({ serialBytes }) =>
      equalBytes(serialBytes, certificate.serialBytes),
    );
    // Some answer from several computers, of which one may lag behind.
    const isOutdated = [this.answers.get(mark), known].some((before) =>
      isOlder(thisUpdate, before?.thisUpdate),
    );
    if (isOutdated) return { ...found, isOutdated };
    // Others go on relying on a list that does not know yet that a suspension has ended.
    const isAccused = verdict.state === 'revoked' || this.isSuspended(certificate, issuer);
    const sharedAs = this.shareNews(fileNameOf(mark), answer, {
      isAccused,
      before: known,
      now: verdict.entry,
    });
    this.answers.set(mark, { answer, thisUpdate, cameAt: Date.now(), sharedAs });
    if (verdict.state === 'revoked') this.clearances.remove(certificate, issuer);
    return { ...found, isOutdated };
  }

  private isSuspended(certificate: CertificateData, issuer: CertificateData): boolean {
    const now = new Date();
    const data = { revocationLists: this.lists, ocspResponses: [], certificates: [] };
    const status = revocationStatus({ certificate, issuer, time: now, now, ...data });
    return status.state === 'revoked' && status.reason === ON_HOLD;
  }

  /**
   * Others may go on relying on what they heard before, and this process forgets what it has heard when it ends. Gives the name under
   * which all know what is said of somebody who is or was accused.
   */
  private shareNews(
    name: string,
    answer: OcspAnswer,
    {
      isAccused,
      before,
      now,
    }: { readonly isAccused: boolean; readonly before?: OcspEntry; readonly now: OcspEntry },
  ): string | undefined {
    const isOther = before?.status !== now.status || before.reason !== now.reason;
    const isNews = isAccused ? isOther : before !== undefined;
    const path = join(this.accusations.path, name);
    try {
      // What is said of a suspension counts only for a time.
      if (isAccused && (isNews || now.status === 'good' || now.reason === ON_HOLD))
        replaceFile(path, answer.der);
      else if (isNews) rmSync(path, { force: true });
      if (isNews) this.onNews();
      return isAccused ? name : undefined;
    } catch (error) {
      log('warning', 'Others will learn later of a revocation', error);
      return undefined;
    }
  }

  private async fetchList(url: string, issuer: CertificateData): Promise<void> {
    const answer = await this.send({ url, timeoutMs: TIMEOUT_MS, maxBytes: MAX_LIST_BYTES });
    const list = parseRevocationList(toDer(answer));
    const known = this.listOf(url, issuer);
    // Anybody on the way can answer with a list of his own or of last year, and wipe out who is known to be revoked.
    if (!isSignedBy(list, issuer) || isOlder(list.thisUpdate, known?.list.thisUpdate)) {
      throw new Error(`The revocation list at ${url} is older than the known one, or not the issuer's`);
    }
    const [name, another] = namesOfList(url, issuer);
    const free = this.folder.entries().has(name) ? another : name;
    replaceFile(join(this.folder.path, known?.name ?? free), list.der);
    if (known && equalBytes(known.list.der, list.der)) return;
    this.clearances.removeRevoked(list, issuer);
    if (known) this.onNews();
  }
}

function openFolder<T>(path: string, read: (content: Uint8Array) => T | undefined): WatchedFolder<T> {
  makePrivateFolder(path);
  return new WatchedFolder(
    path,
    (_, content) => read(content),
    // What can't be read is fetched again when it is needed.
    (file, error) => log('warning', `Cannot read ${file}`, error),
  );
}

/** Lets so many in at once; the others wait in the order in which they come. */
class Gate {
  private readonly waiting: (() => void)[] = [];

  constructor(private free: number) {}

  async enter(): Promise<void> {
    if (this.free > 0) this.free--;
    else await new Promise<void>((resolve) => this.waiting.push(resolve));
  }

  leave(): void {
    const next = this.waiting.shift();
    if (next) next();
    else this.free++;
  }
}

/** A name that no server can tell holds one of the threads for many seconds that files and the names of mail servers need, too. */
const lookUps = new Gate(16);

const lookUpFew: LookupFunction = (host, options, tell) => {
  void lookUps.enter().then(() =>
    lookup(host, options, (...found) => {
      lookUps.leave();
      tell(...found);
    }),
  );
};

/** A known date in the future was a slip: compared with it, whatever comes would be old for years. */
const isOlder = (thisUpdate: Date, known?: Date): boolean =>
  known !== undefined && thisUpdate < known && known.getTime() <= Date.now() + CLOCK_SKEW_MS;

/** A service is asked about each certificate by itself. */
const ocspMark = (url: string, thumbprint: string): string => `${url} ${thumbprint}`;

/** The first one that comes; undefined when there is none, or none by the end of the time. */
const firstFound = <T>(answers: readonly Promise<T | undefined>[], waitMs?: number): Promise<T | undefined> =>
  new Promise((resolve, reject) => {
    for (const answer of answers) answer.then((found) => found && resolve(found), reject);
    void Promise.allSettled(answers).then(() => resolve(undefined));
    if (waitMs) void setTimeout(waitMs, undefined, { ref: false }).then(resolve);
  });

const fileNameOf = (mark: string): string => `${createHash('sha256').update(mark).digest('hex')}.crl`;

/**
 * Under one of these names lies what an address has given of the issuer's key. Some authorities that begin with a new key publish its lists
 * at the old address, and what the old key has signed still counts: only the first key there has the shorter name.
 */
const namesOfList = (url: string, { spki }: CertificateData): readonly [string, string] => [
  fileNameOf(url),
  fileNameOf(`${url} ${Buffer.from(spki).toString('base64')}`),
];

/** A service may be out of reach through one proxy only. */
const wayTo = ({ url, proxy }: ServiceConnection): string => (proxy ? `${proxy.address} ${url}` : url);
