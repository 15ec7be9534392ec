/** A parsed "cid:" address of an inline image: "cid:logo" or "cid:logo?letter=12". */
export interface CidAddress {
  readonly cid: string;
  /** Id of the letter that contains the image. Undefined for images of mail signatures and of the letter being written. */
  readonly previewId?: number;
}

/**
 * Adds the id of the letter to the "cid:" address of an inline image, because many letters use the same content id, such as
 * "logo". Encodes "?" and "#" in the content id: a "?letter=" there could name another letter, and browsers cut off what follows
 * a "#".
 */
export const addLetterToCid = (address: string, previewId: number): string =>
  `${address.replace(/[?#]/g, encodeURIComponent)}?letter=${previewId}`;

export function parseCidAddress(address: string): CidAddress | undefined {
  const { cid, letter } = /^cid:(?<cid>.*?)(\?letter=(?<letter>\d+))?$/is.exec(address)?.groups ?? {};
  if (!cid) return undefined;
  return letter ? { cid, previewId: Number(letter) } : { cid };
}

/**
 * Returns the content ids under which an image may be stored: as given, and decoded. Browsers and mail programs encode some
 * characters in addresses.
 */
export function cidCandidates(cid: string): string[] {
  try {
    return [...new Set([cid, decodeURIComponent(cid)])];
  } catch {
    return [cid];
  }
}

/**
 * Returns the new content id of an image that is copied to another letter: "logo?letter=12" becomes "12.logo". The id of the
 * letter keeps images of several letters apart, which may all be called "logo".
 */
export const copiedImageCid = (cid: string): string => cid.replace(/^(.*)\?letter=(\d+)$/s, '$2.$1');
