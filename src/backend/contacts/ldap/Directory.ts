import { Client, type Entry, ResultCodeError, type SearchOptions } from 'ldapts';
import { contextWith } from '../../../../platform/http/connection';
import { connectionFailure } from '../../../../platform/http/HttpError';
import type { LdapProfile } from '../../../types/contacts';
import { trustedRoots } from '../../trustedRoots';
import { bufferLdapMessages } from './bufferLdapMessages';
import { parseIntOrZero } from './parseIntOrZero';

const CONNECT_MS = 10_000;
/** Added to the time limit of a search, so that the client does not give up before the server. */
const EXTRA_WAIT_MS = 2000;
const DEFAULT_SEARCH_S = 10;
/** Small, because the last page is lost if the server stops at one of its limits. */
const PAGE_SIZE = 100;
const MOST_ENTRIES = 2 ** 31 - 1;

/** LDAP result codes (RFC 4511, 4.1.9). */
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

/** Whether the server cannot search by an attribute of the filter. */
export const isRefusedFilter = ({ cause }: Error): boolean =>
  [CODES.undefinedType, CODES.inappropriateMatching, CODES.unwilling].includes(codeOf(cause)!);

/**
 * Whether the server rejected the user name or password. Do not retry soon: many servers lock the account after several attempts.
 */
export const isRefusedLogin = (error: unknown): boolean =>
  codeOf((error as Partial<Error>).cause) === CODES.credentials;

export interface Question {
  readonly base: string;
  readonly filter: string;
  readonly attributes: readonly string[];
  /** Maximum number of entries; 0 for all. */
  readonly limit: number;
}

export interface Page {
  readonly entries: readonly Entry[];
  /** True if there are more entries than the server or `limit` allows. */
  readonly isCut: boolean;
}

/** Standard LDAP ports that only accept TLS. */
const TLS_PORTS = ['636', '3269'];
const PLAIN_PORTS = ['389', '3268'];

/** Returns the URL of the profile's server. `serverUrl` may be a host name, with the port in `port`, or a whole URL. */
export function directoryUrl({ serverUrl, port }: Pick<LdapProfile, 'serverUrl' | 'port'>): string {
  const typed = decodeURI(serverUrl?.trim() ?? '').replace(/\/+$/, '');
  const [, scheme, host, ownPort] = /^(?:(ldaps?):\/\/)?(.+?)(?::(\d+))?$/i.exec(typed) ?? [];
  if (!host) throw new Error('Не указан адрес сервера LDAP');
  const typedPort = ownPort ?? String(parseIntOrZero(port) || '');
  const isProtected = /s$/i.test(scheme ?? '') || TLS_PORTS.includes(typedPort);
  // Ignore a port without TLS beside "ldaps://": earlier versions never used `port` if `serverUrl` was a whole URL, so a stored
  // profile may have "ldaps://dc.ru" with port 389.
  const number = isProtected && !ownPort && PLAIN_PORTS.includes(typedPort) ? '' : typedPort;
  return `${isProtected ? 'ldaps' : 'ldap'}://${host}:${number || (isProtected ? 636 : 389)}`;
}

/** A connection to a directory server, logged in as the profile's user. */
export class Directory {
  private constructor(
    private readonly client: Client,
    private readonly host: string,
    private readonly searchSeconds: number,
  ) {}

  static async open(profile: LdapProfile): Promise<Directory> {
    const { username, password, waitingTime } = profile;
    // RFC 4513, 5.1.2: without a password, the login counts as anonymous, and servers return little or nothing.
    if (username && !password) throw new Error('Не указан пароль');
    const url = directoryUrl(profile);
    const searchSeconds = Math.max(parseIntOrZero(waitingTime), 0) || DEFAULT_SEARCH_S;
    const client = new Client({
      url,
      connectTimeout: CONNECT_MS,
      timeout: searchSeconds * 1000 + EXTRA_WAIT_MS,
      ...(url.startsWith('ldaps') && { tlsOptions: { secureContext: contextWith(trustedRoots()) } }),
    });
    bufferLdapMessages(client);
    const directory = new Directory(client, new URL(url).host, searchSeconds);
    await directory.withExplainedErrors(() => client.bind(username ?? '', password ?? ''));
    return directory;
  }

  /** Returns the distinguished name of the directory's root, as the server reports it. */
  async findRoot(): Promise<string | undefined> {
    const names = ['rootDomainNamingContext', 'namingContexts'];
    const question = { scope: 'base', filter: '(objectClass=*)', attributes: names } as const;
    const { searchEntries } = await this.withExplainedErrors(() => this.client.search('', question));
    return names.flatMap((name) => searchEntries[0]?.[name] ?? []).map(String)[0];
  }

  async *search(question: Question): AsyncGenerator<Page> {
    const pages = this.pagesOf(question);
    for (;;) {
      const { done, value } = await this.withExplainedErrors(() => pages.next());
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
      // `search` returns partial results only after a size limit, and only if the request has a `sizeLimit`, so always set one.
      const rest = { ...options, sizeLimit: limit || MOST_ENTRIES };
      const entries = count > 0 ? [] : (await this.client.search(base, rest)).searchEntries;
      yield { entries, isCut: true };
    }
  }

  async close(): Promise<void> {
    await this.client.unbind().catch((error: unknown) => console.error('unbind:', error));
  }

  /** Runs `work`. If it fails, throws an error with a message for the user. */
  private async withExplainedErrors<T>(work: () => Promise<T>): Promise<T> {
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
