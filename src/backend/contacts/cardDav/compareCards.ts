import type { CardMark } from './CardDavBook';

interface StoredMark {
  readonly id: number;
  readonly url: string;
  readonly eTag: string | null;
}

/** What a download has to do. */
export function compareCards(listed: readonly CardMark[], stored: readonly StoredMark[]) {
  const tags = new Map(stored.map(({ url, eTag }) => [url, eTag]));
  const onServer = new Set(listed.map(({ url }) => url));
  return {
    /** New on the server or changed there. Without a mark only the text tells. */
    toRead: listed.filter(({ url, eTag }) => !eTag || tags.get(url) !== eTag),
    /** A card without an address has never been on the server: this computer alone has it. */
    gone: new Set(stored.flatMap(({ url }) => (url && !onServer.has(url) ? url : []))),
  };
}
