import type { CardMark } from './CardDavBook';

interface StoredMark {
  readonly id: number;
  readonly url: string;
  readonly eTag: string | null;
}

export function compareCards(listed: readonly CardMark[], stored: readonly StoredMark[]) {
  const tags = new Map(stored.map(({ url, eTag }) => [url, eTag]));
  const onServer = new Set(listed.map(({ url }) => url));
  return {
    /** Cards that are new or changed on the server. Without an ETag, only the text shows a change, so the card is always read. */
    toRead: listed.filter(({ url, eTag }) => !eTag || tags.get(url) !== eTag),
    /** URLs of stored cards that the server no longer has. A card without a URL was never on the server and stays. */
    gone: new Set(stored.flatMap(({ url }) => (url && !onServer.has(url) ? url : []))),
  };
}
