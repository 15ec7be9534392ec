import { Client, type Entry, ResultCodeError, type SearchOptions } from 'ldapts';
import { contextWith } from '../../../../platform/http/connection';
import { connectionFailure } from '../../../../platform/http/HttpError';
import type { LdapProfile } from '../../../types/contacts';
import { trustedRoots } from '../../trustedRoots';
import { joinAnswers } from './joinAnswers';
import { numberIn } from './numberIn';

const CONNECT_MS = 10_000;
/** What a server may need besides the time that it has for a search. */
const SPARE_MS = 2000;
const DEFAULT_SEARCH_S = 10;
/** Of a list that the server cuts, the last page is lost: pages are small. */
const PAGE_SIZE = 100;
const MOST_ENTRIES = 2 ** 31 - 1;

/** RFC 4511, 4.1.9 */
const CODES = {
  timeLimit: 3,
  sizeLimit: 4,
  referral: 10,
  adminLimit: 11,
  undefinedType: 17,
  inappropriateMatching: 18,
  noSuchObject: 32,
  invalidDn: 34,
  credentials: 49,
  unwilling: 53,
};
const LIMITS: readonly number[] = [CODES.timeLimit, CODES.sizeLimit, CODES.adminLimit];

const codeOf = (error: unknown): number | undefined =>
  error instanceof ResultCodeError ? error.code : undefined;

/** The server understands the question and does not answer it: it cannot search by this attribute. */
export const isRefusedFilter = ({ cause }: Error): boolean =>
  [CODES.undefinedType, CODES.inappropriateMatching, CODES.unwilling].includes(codeOf(cause)!);

/** Asked again and again with a wrong password, many servers lock the whole account of a person. */
export const isRefusedLogin = (error: unknown): boolean =>
  codeOf((error as Partial<Error>).cause) === CODES.credentials;

export interface Question {
  readonly base: string;
  readonly filter: string;
  readonly attributes: readonly string[];
  /** The most entries that are wanted; 0 for all. */
  readonly limit: number;
}

export interface Page {
  readonly entries: readonly Entry[];
  /** There are more that the server does not give, or that are not wanted. */
  readonly isCut: boolean;
}

/** On these nobody listens for anything but TLS. */
const TLS_PORTS = ['636', '3269'];
const OPEN_PORTS = ['389', '3268'];

/** Where the profile's server is: its form has name and port apart, and a whole address is good as well. */
export function directoryUrl({ serverUrl, port }: Pick<LdapProfile, 'serverUrl' | 'port'>): string {
  const typed = decodeURI(serverUrl?.trim() ?? '').replace(/\/+$/, '');
  const [, scheme, host, ownPort] = /^(?:(ldaps?):\/\/)?(.+?)(?::(\d+))?$/i.exec(typed) ?? [];
  if (!host) throw new Error('Не указан адрес сервера LDAP');
  const typedPort = ownPort ?? String(numberIn(port) || '');
  const isProtected = /s$/i.test(scheme ?? '') || TLS_PORTS.includes(typedPort);
  // Earlier versions have taken no notice of the port beside a whole address: "ldaps://dc.ru" has worked for years, with 389 beside it.
  const number = isProtected && !ownPort && OPEN_PORTS.includes(typedPort) ? '' : typedPort;
  return `${isProtected ? 'ldaps' : 'ldap'}://${host}:${number || (isProtected ? 636 : 389)}`;
}

/** A directory server that the profile's user has logged in to. */
export class Directory {
  private constructor(
    private readonly client: Client,
    private readonly host: string,
    private readonly searchSeconds: number,
  ) {}

  static async open(profile: LdapProfile): Promise<Directory> {
    const { username, password, waitingTime } = profile;
    // RFC 4513, 5.1.2: servers take a name without a password for nobody, and show little or nothing.
    if (username && !password) throw new Error('Не указан пароль');
    const url = directoryUrl(profile);
    const searchSeconds = Math.max(numberIn(waitingTime), 0) || DEFAULT_SEARCH_S;
    const client = new Client({
      url,
      connectTimeout: CONNECT_MS,
      timeout: searchSeconds * 1000 + SPARE_MS,
      ...(url.startsWith('ldaps') && { tlsOptions: { secureContext: contextWith(trustedRoots()) } }),
    });
    joinAnswers(client);
    const directory = new Directory(client, new URL(url).host, searchSeconds);
    await directory.asking(() => client.bind(username ?? '', password ?? ''));
    return directory;
  }

  /** Where all entries hang, as the server itself says. */
  async findRoot(): Promise<string | undefined> {
    const names = ['rootDomainNamingContext', 'namingContexts'];
    const question = { scope: 'base', filter: '(objectClass=*)', attributes: names } as const;
    const { searchEntries } = await this.asking(() => this.client.search('', question));
    return names.flatMap((name) => searchEntries[0]?.[name] ?? []).map(String)[0];
  }

  /** The entries below the base, page by page. */
  async *search(question: Question): AsyncGenerator<Page> {
    const pages = this.pagesOf(question);
    for (;;) {
      const { done, value } = await this.asking(() => pages.next());
      if (done) return;
      yield value;
    }
  }

  private async *pagesOf({ base, filter, attributes, limit }: Question): AsyncGenerator<Page, void> {
    const options: SearchOptions = {
      scope: 'sub',
      filter,
      attributes: [...attributes],
      timeLimit: this.searchSeconds,
    };
    let count = 0;
    try {
      for await (const { searchEntries } of this.client.searchPaginated(base, {
        ...options,
        paged: { pageSize: PAGE_SIZE },
      })) {
        const entries = limit ? searchEntries.slice(0, limit - count) : searchEntries;
        const isCut = entries.length < searchEntries.length;
        count += entries.length;
        yield { entries, isCut };
        if (isCut) return;
      }
    } catch (error) {
      if (!LIMITS.includes(codeOf(error)!)) throw error;
      // A server without pages gives what it has only to those who name a limit.
      const rest = { ...options, sizeLimit: limit || MOST_ENTRIES };
      const entries = count > 0 ? [] : (await this.client.search(base, rest)).searchEntries;
      yield { entries, isCut: true };
    }
  }

  async close(): Promise<void> {
    await this.client.unbind().catch((error: unknown) => console.error('unbind:', error));
  }

  /** Has every failure tell its reason in words that help the user. */
  private async asking<T>(work: () => Promise<T>): Promise<T> {
    try {
      return await work();
    } catch (error) {
      throw this.explain(error as Error);
    }
  }

  private explain(error: Error): Error {
    const { message } = error;
    const reasons: Readonly<Record<number, string>> = {
      [CODES.credentials]: `${this.host} не принимает имя пользователя или пароль`,
      [CODES.invalidDn]: 'Имя пользователя или база поиска записаны не так, как требует каталог',
      [CODES.noSuchObject]: 'В каталоге нет указанной базы поиска',
      [CODES.referral]: `${this.host} отсылает к другому серверу: укажите его адрес в настройках`,
    };
    const code = codeOf(error);
    if (code !== undefined)
      return new Error(reasons[code] ?? `${this.host} отвечает: ${message}`, { cause: error });
    return connectionFailure(/timeout|timed out/i.test(message) ? { code: 'ETIMEDOUT' } : error, this.host);
  }
}
