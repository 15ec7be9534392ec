import type { DAVResponse } from 'tsdav';
import { isSameService, webAddress } from '../../../../platform/http/address';
import { HttpError } from '../../../../platform/http/HttpError';
import { makeFetch } from '../../../../platform/http/makeFetch';
import type { CardDavAccount } from '../../../types/contacts';
import { messageOf } from '../../failure';
import { trustedRoots } from '../../trustedRoots';

/** A server may have to think about a large address book. */
const LIMITS = { connectMs: 15_000, silenceMs: 60_000 };

/** Answers that say nothing of what was asked for. */
const BUSY = [429, 502, 503, 504];

/** What it takes to reach an address book. */
export type Access = Pick<CardDavAccount, 'serverUrl' | 'username' | 'password'>;

/** RFC 6352 and its elders, as the client names them. */
const NAMESPACES = { 'xmlns:d': 'DAV:', 'xmlns:card': 'urn:ietf:params:xml:ns:carddav' };

const END_OF_LIST = /<\/([\w.-]+:)?multistatus\s*>|<([\w.-]+:)?multistatus\b[^<>]*\/>/i;

/** The client takes what has come of a list for all of it, and contacts that are missing there would be deleted here. */
const isCutOff = (answer: string): boolean => answer.includes('multistatus') && !END_OF_LIST.test(answer);

const isLost = (failure: Error | undefined): failure is HttpError =>
  failure instanceof HttpError && failure.failure !== 'redirect';

type Found = Required<Pick<DAVResponse, 'href'>> & Pick<DAVResponse, 'props'>;

/** The server of an account. It may point to any other one: nothing is ever asked there, and nothing sent. */
export class CardDavServer {
  readonly home: URL;
  private readonly fetchAnywhere: typeof fetch;
  /** The first one: the client then tries other ways, and tells of the last. */
  private failure?: Error;
  /** Counts when there is no other reason: one of the client's ways may lead past the server. */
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
    // Whoever was silent once would be so at each of the client's attempts.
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

  /** The addresses of the account's address books, in the server's order. */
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

  /** The typed address as the server spells it, if it is an address book: the user's own one or a colleague's. */
  async findTypedBook(): Promise<string | undefined> {
    // Most users type the host alone, which is no address book.
    if (this.home.pathname === '/') return undefined;
    const [book] = await this.booksAt(this.home.href, '0').catch((error: Error) => {
      // If the server is only busy, no other book may take the place of the typed one.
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

  /** What a query tells of each thing that the server gives. Anything but a list is a failure: it must never look like an empty one. */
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
    // For an empty list the client gives one thing without an address.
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

/** One spelling for an address that servers write as a path or whole, with more or fewer escapes. */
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
