/** The address of a picture in a letter's text, as the page shows it. */
export interface CidAddress {
  readonly cid: string;
  /** Without it the picture belongs to a mail signature or to the letter being written. */
  readonly previewId?: number;
}

/**
 * Names the letter in the "cid:" address of one of its pictures: senders choose the content ids, and many call a
 * picture "logo". A content id may hold signs that would name another letter, or have the browser leave this one out.
 */
export const withLetter = (address: string, previewId: number): string =>
  `${address.replace(/[?#]/g, encodeURIComponent)}?letter=${previewId}`;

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

/** The content id under which a picture of another letter goes along with a new one: two letters may each have a "logo". */
export const carriedCid = (cid: string): string => cid.replace(/^(.*)\?letter=(\d+)$/s, '$2.$1');
