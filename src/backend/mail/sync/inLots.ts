import type { MailError } from '../../../../platform/mail/connection/MailError';
import type { FetchedLetter } from '../../../../platform/mail/imap/types';

/** What is stored at once: more would only need more memory. */
const LETTERS_AT_ONCE = 25;
const BYTES_AT_ONCE = 1 << 20;

type Refused = Extract<FetchedLetter, { readonly error: MailError }>;

/** Small letters that are stored together, a large one alone, or one that the server does not give. */
export type Lot = readonly Exclude<FetchedLetter, Refused>[] | Refused;

/**
 * Gathers letters as they come, until no more are wanted. Small ones that are waiting then are given as the last lot, also when
 * the connection breaks: only after them it fails.
 */
export async function* inLots(
  letters: AsyncIterable<FetchedLetter>,
  isMoreWanted: () => boolean,
): AsyncGenerator<Lot> {
  const waiting: Exclude<FetchedLetter, Refused>[] = [];
  let bytes = 0;
  try {
    for await (const letter of letters) {
      if ('error' in letter) yield letter;
      else if ('file' in letter) yield [letter];
      else {
        waiting.push(letter);
        bytes += letter.content.length;
        if (waiting.length < LETTERS_AT_ONCE && bytes < BYTES_AT_ONCE) continue;
        bytes = 0;
        yield waiting.splice(0);
      }
      if (!isMoreWanted()) return;
    }
  } finally {
    if (waiting.length > 0) yield waiting;
  }
}
