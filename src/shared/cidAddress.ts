/** The address of a picture in a letter's text, as the page shows it. */
export interface CidAddress {
  readonly cid: string;
  /** Without it the picture is looked for in all letters. */
  readonly previewId?: number;
}

/**
 * Names the letter in the "cid:" address of one of its pictures: senders choose the content ids, and many call a
 * picture "logo". A content id that holds a "?" itself stands encoded in such an address.
 */
export const withLetter = (address: string, previewId: number): string => `${address}?letter=${previewId}`;

export function parseCidAddress(address: string): CidAddress | undefined {
  const { cid, letter } = /^cid:(?<cid>.*?)(\?letter=(?<letter>\d+))?$/is.exec(address)?.groups ?? {};
  if (!cid) return undefined;
  return letter ? { cid, previewId: Number(letter) } : { cid };
}

/** The stored content ids that one of an address may mean: browsers encode letters beyond Latin, mail programs more. */
export function meantCids(cid: string): string[] {
  try {
    return [...new Set([cid, decodeURIComponent(cid)])];
  } catch {
    return [cid];
  }
}

const PICTURE = /(<img\b[^>]*?\bsrc\s*=\s*["']?cid:)([^"'\s>]+)/gi;

/** The content ids of the pictures that a text shows. */
export const cidsIn = (html: string): string[] => Array.from(html.matchAll(PICTURE), ([, , cid]) => cid!);

/** Names the letter in the addresses of all pictures of its text, for whoever shows it among others. */
export const picturesWithLetter = (html: string, previewId: number): string =>
  html.replace(PICTURE, (address: string) => withLetter(address, previewId));

/** The content id under which a picture of another letter goes along with a new one: two letters may each have a "logo". */
export const carriedCid = (cid: string): string => cid.replace(/^(.*)\?letter=(\d+)$/s, '$2.$1');

/** The text as it is sent, with pictures that came from other letters. */
export const withCarriedPictures = (html: string): string =>
  html.replace(PICTURE, (_, before: string, cid: string) => before + carriedCid(cid));
