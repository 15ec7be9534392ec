import { parseCidAddress } from '../../shared/mail/cidAddress';

const copied = new Set<number>();

/** To be called when the user copies or drags something out of a page that shows letters. */
export function noteCopied(page: Document): void {
  for (const { src } of page.images) {
    const letter = parseCidAddress(src)?.previewId;
    if (letter) copied.add(letter);
  }
}

/**
 * Whether a pasted text may bring pictures of the letter along. Any web page can name one, and the pictures would go out with
 * what the user writes.
 */
export const isCopied = (previewId: number): boolean => copied.has(previewId);
