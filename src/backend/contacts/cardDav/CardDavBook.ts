import { setTimeout as sleep } from 'node:timers/promises';
import { readVCards } from '../../../../platform/vcard/readVCards';
import type { CardDavCardInfo } from '../../../types/contacts';
import { uidOf } from '../cards/groupCards';
import { type Access, CardDavServer, cardUrl } from './CardDavServer';

/** URL and ETag of a card. `eTag` is empty if the server sends none. */
export type CardMark = Pick<CardDavCardInfo, 'url' | 'eTag'>;
export type ServerCard = CardMark & Pick<CardDavCardInfo, 'vCard'>;

/**
 * "changed": the card on the server is not the expected one, or is missing. "taken": another card of the address book has the
 * same UID.
 */
export type Sent =
  { readonly state: 'stored'; readonly card: ServerCard } | { readonly state: 'changed' | 'taken' };

/** Pauses before retries. Many cards are deleted in parallel, and the server may be busy. */
const BUSY_WAITS_MS = [300, 1000, 3000];

const TAG = { 'd:getetag': {} };
const TYPE = { 'content-type': 'text/vcard; charset=utf-8' };

export class CardDavBook {
  private constructor(
    readonly url: string,
    private readonly server: CardDavServer,
    /** True for servers that list the cards as files, in JSON, and cannot change existing cards. */
    readonly isFileListing: boolean,
  ) {}

  /** Logs in and opens an address book: the one at the typed URL, else one that was used before (`used`), else the first. */
  static async open(
    access: Access,
    used: readonly string[] = [],
    isFileListing = false,
  ): Promise<CardDavBook> {
    const server = new CardDavServer(access);
    const books = await server.findBooks();
    const { href } = server.home;
    // Only paths are compared: the server may have had another host name when the book was used.
    const pathOf = (url: string): string => new URL(cardUrl(url, href)).pathname.replace(/\/?$/, '/');
    const usedPaths = used.map(pathOf);
    const isUsed = (url: string): boolean => usedPaths.includes(pathOf(url));
    const typed = await server.findTypedBook();
    if (!typed && isUsed(href))
      throw new Error(`Адресная книга ${access.serverUrl} не найдена. Проверьте адрес в настройках аккаунта`);
    const url = typed ?? books.find(isUsed) ?? books[0];
    if (!url) throw new Error(`На сервере ${server.home.host} нет ни одной адресной книги`);
    return new CardDavBook(url, server, isFileListing);
  }

  async list(): Promise<CardMark[]> {
    if (this.isFileListing) return this.listFiles();
    const body = { 'd:propfind': { 'd:prop': { ...TAG, 'd:resourcetype': {} } } };
    const found = await this.server.query(this.url, 'PROPFIND', '1', body);
    const cards = found
      .filter(({ props }) => !Object.hasOwn(Object(props?.resourcetype) as object, 'collection'))
      .map(({ href, props }) => ({ url: this.whole(href), eTag: tagOf(props?.getetag) }))
      .filter(({ url }) => this.isCard(url));
    // An empty address book still lists itself. Accepting any other empty list would delete all stored contacts.
    const isHere = found.some(({ href }) => this.whole(href).replace(/\/?$/, '/') === this.url);
    if (cards.length === 0 && !isHere) throw this.noList();
    return cards;
  }

  private async listFiles(): Promise<CardMark[]> {
    const response = await this.server.fetch(`${this.url}?op=ls`);
    if (!response.ok) throw this.server.refusal(response);
    const { list } = (await response.json()) as { readonly list?: readonly { readonly fileName: string }[] };
    if (!Array.isArray(list)) throw this.noList();
    const urls = list.map(({ fileName }) => this.whole(encodeURIComponent(fileName)));
    return urls.filter(this.isCard).map((url) => ({ url, eTag: '' }));
  }

  /** Returns the cards with their texts. Cards that the server no longer has are left out. */
  async read(urls: readonly string[]): Promise<ServerCard[]> {
    if (urls.length === 0) return [];
    const paths = urls.map((url) => new URL(this.whole(url)).pathname);
    const found = await this.server.query(this.url, 'REPORT', '1', {
      'card:addressbook-multiget': { 'd:prop': { ...TAG, 'card:address-data': {} }, 'd:href': paths },
    });
    return this.cardsIn(found);
  }

  /**
   * Finds a card that was just created. Some servers store it under another URL without saying which, so it is then searched by
   * UID.
   */
  async findNew(url: string, vCard: string): Promise<ServerCard | undefined> {
    const [there] = await this.read([url]);
    const [uid] = readVCards(vCard).map(uidOf);
    if (there || !uid) return there;
    const found = await this.server.query(this.url, 'REPORT', '1', {
      'card:addressbook-query': {
        'd:prop': { ...TAG, 'card:address-data': {} },
        'card:filter': { 'card:prop-filter': { _attributes: { name: 'UID' }, 'card:text-match': uid } },
      },
    });
    const [card, another] = this.cardsIn(found).filter((one) => uidOf(readVCards(one.vCard)[0]!) === uid);
    // If two cards have this UID, one of them is the original that the user copied. It must not be taken for the new card.
    return another ? undefined : card;
  }

  private cardsIn = (found: Awaited<ReturnType<CardDavServer['query']>>): ServerCard[] =>
    found.flatMap(({ href, props }) => {
      const vCard = textOf(props?.addressData);
      return vCard ? [{ url: this.whole(href), eTag: tagOf(props?.getetag), vCard }] : [];
    });

  /** Creates a card, unless there is one at this URL. */
  async create(url: string, vCard: string): Promise<Sent> {
    const sent = await this.send({ url, vCard }, { 'if-none-match': '*' });
    if (sent.state !== 'stored' || sent.card.url !== this.own(url)) return sent;
    // Look up the URL under which the server has stored the card. If that fails, keep `url`, because the card itself is stored.
    const found = await this.findNew(url, vCard).catch(() => undefined);
    return found && this.isCard(found.url) ? { ...sent, card: { ...sent.card, url: found.url } } : sent;
  }

  /** Replaces a card, unless its ETag shows that it has changed since it was read. Without an ETag, always replaces it. */
  replace({ eTag, ...card }: ServerCard): Promise<Sent> {
    return this.send(card, ifMatch(eTag));
  }

  /** Deletes a card. Returns false if its ETag has changed since it was read, and true if it is already deleted. */
  async remove({ url, eTag }: CardMark): Promise<boolean> {
    const ask = () => this.server.fetch(this.own(url), { method: 'DELETE', headers: ifMatch(eTag) });
    let response = await ask();
    for (const waitMs of BUSY_WAITS_MS) {
      if (![429, 503].includes(response.status)) break;
      await sleep(waitMs);
      response = await ask();
    }
    if ((await isPage(response)) && (await this.read([url])).length > 0) throw this.noChange();
    if (response.ok || [404, 410].includes(response.status)) return true;
    if (response.status === 412) return (await this.read([url])).length === 0;
    throw this.server.refusal(response);
  }

  newUrl = (id: string = crypto.randomUUID()): string => `${this.url}${id}.vcf`;

  private async send(
    { url, vCard }: Pick<ServerCard, 'url' | 'vCard'>,
    condition: Record<string, string>,
  ): Promise<Sent> {
    const request = { method: 'PUT', headers: { ...TYPE, ...condition }, body: vCard };
    const known = this.own(url);
    const response = await this.server.fetch(known, request);
    if (response.status === 412) return { state: 'changed' };
    if (response.status === 409) return { state: 'taken' };
    if (!response.ok) throw this.server.refusal(response);
    const eTag = response.headers.get('etag');
    const place = this.placeIn(response) ?? known;
    if (eTag) return { state: 'stored', card: { url: place, eTag, vCard } };
    // RFC 6352, 6.3.2.3: without an ETag in the response, the server may have changed the text of the card.
    const [card] = await this.read([place]);
    if ((!card || card.eTag === condition['if-match']) && (await isPage(response))) throw this.noChange();
    return { state: 'stored', card: card ?? { url: place, eTag: '', vCard } };
  }

  /** Returns the URL that the server has chosen for a new card, or undefined if it names none. */
  private placeIn({ status, headers }: Response): string | undefined {
    const named = status === 201 && headers.get('location');
    const place = named ? this.whole(named) : '';
    return this.isCard(place) ? place : undefined;
  }

  /**
   * Returns the URL of a card on this server, in the spelling that all methods use. The given URL may have an earlier or
   * different host name of the server.
   */
  whole = (url: string): string => {
    const { pathname, search } = new URL(url, this.url);
    return cardUrl(Object.assign(new URL(this.url), { pathname, search }).href, this.url);
  };

  private isCard = (url: string): boolean => url.startsWith(this.url) && url !== this.url;

  private noChange = (): Error => new Error(`${new URL(this.url).host} не принимает изменения контактов`);

  private noList = (): Error => new Error(`${new URL(this.url).host} не даёт списка контактов`);

  /** Returns the normalized URL. Throws if the card is from another address book, as after a change of the account's settings. */
  private own(url: string): string {
    const whole = this.whole(url);
    if (!this.isCard(whole))
      throw new Error('Контакт получен из другой адресной книги. Обновите контакты аккаунта');
    return whole;
  }
}

/** Whether the response is a web page. Firewalls that block a request return one with status 200. */
const isPage = async (response: Response): Promise<boolean> =>
  response.status === 200 && /<html/i.test(await response.text());

/**
 * Returns an `If-Match` header. Compressing proxies add the prefix "W/" to ETags; it is removed, because such a weak ETag never
 * matches.
 */
const ifMatch = (eTag: string): Record<string, string> =>
  eTag ? { 'if-match': eTag.replace(/^W\//, '') } : {};

/** Returns an ETag as text, because `davRequest` turns ETags that look like numbers into numbers. */
const tagOf = (value: unknown): string => (['string', 'number'].includes(typeof value) ? String(value) : '');

/** Returns the text of an XML element. Some servers send it as CDATA, which `davRequest` returns as an object. */
function textOf(value: unknown): string {
  const text = (value as { _cdata?: string | string[] } | undefined)?._cdata ?? value;
  return Array.isArray(text) ? text.join('') : typeof text === 'string' ? text : '';
}
