import { parseCidAddress } from '../../shared/mail/cidAddress';

const copied = new Set<number>();

/**
 * Records the letters whose pictures the page shows. Must be called when the user copies or drags something out of the page,
 * because only pictures of recorded letters can be pasted.
 */
export function noteCopied(page: Document): void {
  for (const { src } of page.images) {
    const letter = parseCidAddress(src)?.previewId;
    if (letter) copied.add(letter);
  }
}

/**
 * Whether pasted text may contain pictures of this stored letter. Text from any web page can refer to them, and the user would
 * send them unknowingly.
 */
export const mayPastePicturesOf = (previewId: number): boolean => copied.has(previewId);
