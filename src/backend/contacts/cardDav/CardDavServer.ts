import type { DAVResponse } from 'tsdav';
import { isSameService, webAddress } from '../../../../platform/http/address';
import { HttpError } from '../../../../platform/http/HttpError';
import { makeFetch } from '../../../../platform/http/makeFetch';
import type { CardDavAccount } from '../../../types/contacts';
import { messageOf } from '../../failure';
import { trustedRoots } from '../../trustedRoots';

/** Long enough for a server to list a large address book. */
const LIMITS = { connectMs: 15_000, silenceMs: 60_000 };

/** HTTP statuses of a busy server. They do not tell whether the requested address book exists. */
const BUSY = [429, 502, 503, 504];

export type Access = Pick<CardDavAccount, 'serverUrl' | 'username' | 'password'>;

/** XML namespaces of WebDAV and CardDAV (RFC 6352). */
const NAMESPACES = { 'xmlns:d': 'DAV:', 'xmlns:card': 'urn:ietf:params:xml:ns:carddav' };

const END_OF_LIST = /<\/([\w.-]+:)?multistatus\s*>|<([\w.-]+:)?multistatus\b[^<>]*\/>/i;

/**
 * Whether the XML list in the response is incomplete. `davRequest` would accept it, and the contacts missing from it would be
 * deleted on this device.
 */
const isCutOff = (answer: string): boolean => answer.includes('multistatus') && !END_OF_LIST.test(answer);

const isLost = (failure: Error | undefined): failure is HttpError =>
  failure instanceof HttpError && failure.failure !== 'redirect';

type Found = Required<Pick<DAVResponse, 'href'>> & Pick<DAVResponse, 'props'>;

/**
 * The CardDAV server of an account. If its responses point to another server, `fetch` sends nothing there, and throws an error
 * that tells the user to enter that address.
 */
export class CardDavServer {
  readonly home: URL;
  private readonly fetchAnywhere: typeof fetch;
  /**
   * The first error. `findBooks` throws this one, because `createAccount` tries several discovery URLs and reports only the last
   * error.
   */
  private failure?: Error;
  /**
   * Error for a busy status, such as 503. Another discovery URL may still work, so `findBooks` throws it only if all of them fail
   * and there is no `failure`.
   */
  private overload?: Error;

  constructor({ serverUrl, username, password }: Access, limits = LIMITS) {
    const typed = serverUrl?.trim() ?? '';
    this.home = webAddress(typed.includes('://') ? typed : `https://${typed}`);
    this.fetchAnywhere = makeFetch({
      url: this.home.href,
      login: { user: username ?? '', password: password ?? '' },
      trustedRoots: trustedRoots(),
      ...limits,
    });
  }

  readonly fetch: typeof fetch = async (input, init) => {
    const url = new URL(input instanceof Request ? input.url : input);
    if (!isSameService(this.home, url)) throw this.remember(this.elsewhere(url));
    // Do not wait for an unreachable server again at each attempt of `createAccount`.
    if (isLost(this.failure)) throw this.failure;
    try {
      const response = await this.fetchAnywhere(input, init);
      if (response.status === 401) this.remember(this.refusal(response));
      if (BUSY.includes(response.status)) this.overload ??= this.refusal(response);
      if (response.status === 207 && isCutOff(await response.clone().text()))
        throw new Error(`${this.home.host} прислал неполный ответ. Повторите позже`);
      return response;
    } catch (error) {
      throw this.remember(error as Error);
    }
  };

  /** Returns the URLs of the account's address books, in the server's order. */
  async findBooks(): Promise<string[]> {
    let homeUrl = '';
    try {
      const { createAccount } = await import('tsdav');
      const account = { accountType: 'carddav', serverUrl: this.home.href } as const;
      ({ homeUrl = '' } = await createAccount({ account, fetch: this.fetch }));
    } catch (error) {
      const reason = `${this.home.host} не показывает адресных книг (${messageOf(error)})`;
      throw this.failure ?? this.overload ?? new Error(reason, { cause: error });
    }
    return this.booksAt(homeUrl, '1');
  }

  /** Returns the URL that the user typed, as the server spells it, or undefined if it is not an address book. */
  async findTypedBook(): Promise<string | undefined> {
    // Most users type only the host, which is not an address book.
    if (this.home.pathname === '/') return undefined;
    const [book] = await this.booksAt(this.home.href, '0').catch((error: Error) => {
      // If the server is unreachable or busy, the typed address book may exist: do not let another one replace it.
      if (isLost(error) || BUSY.includes(error.cause as number)) throw error;
      return [];
    });
    return book;
  }

  private async booksAt(url: string, depth: '0' | '1'): Promise<string[]> {
    const found = await this.query(url, 'PROPFIND', depth, {
      'd:propfind': { 'd:prop': { 'd:resourcetype': {} } },
    });
    return found
      .filter(({ props }) => Object.hasOwn(Object(props?.resourcetype) as object, 'addressbook'))
      .map(({ href }) => cardUrl(href, url).replace(/\/?$/, '/'));
  }

  /**
   * Returns the resources that the server lists, with the requested properties. Throws if the response is not a list, because
   * callers would take it for an empty one and treat all cards as deleted.
   */
  async query(url: string, method: 'PROPFIND' | 'REPORT', depth: '0' | '1', body: object): Promise<Found[]> {
    const [[name, content]] = Object.entries(body) as [[string, object]];
    const { davRequest } = await import('tsdav');
    const answers = await davRequest({
      url,
      init: { method, headers: { depth }, body: { [name]: { _attributes: NAMESPACES, ...content } } },
      fetch: this.fetch,
    });
    const [first] = answers;
    if (!(first?.raw as { multistatus?: object } | undefined)?.multistatus)
      throw this.refusal({ status: first?.status ?? 0, statusText: first?.statusText ?? '' });
    // For an empty list, `davRequest` returns one entry without `href`, which is left out.
    return answers.flatMap(({ href, ok, props }) => (href && ok ? [{ href, props }] : []));
  }

  refusal({ status, statusText }: { readonly status: number; readonly statusText: string }): Error {
    const { host } = this.home;
    if (status === 401) return new Error(`${host} не принимает имя пользователя или пароль`);
    if (status === 403) return new Error(`${host} не разрешает это действие`);
    return new Error(`${host} отвечает: ${statusText} (${status})`, { cause: status });
  }

  private elsewhere({ origin }: URL): Error {
    return new Error(
      `${this.home.host} направляет на ${origin}. Если адресная книга находится там, укажите этот адрес в настройках`,
    );
  }

  private remember(error: Error): Error {
    this.failure ??= error;
    return error;
  }
}

/** Normalizes the URL of a card: servers write it as a path or in full, and escape more or fewer characters. */
export function cardUrl(href: string, base: string): string {
  const url = new URL(href, base);
  url.pathname = url.pathname.split('/').map(escapedOnce).join('/');
  return url.href;
}

function escapedOnce(part: string): string {
  try {
    return encodeURIComponent(decodeURIComponent(part));
  } catch {
    return part;
  }
}
