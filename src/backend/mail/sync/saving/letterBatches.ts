import { rm } from 'node:fs/promises';
import type { MailError } from '../../../../../platform/mail/connection/MailError';
import type { LetterSource } from '../../../../../platform/mail/mime/LetterSource';
import { waitAtMost } from '../../../concurrency';

/** Limits of a batch. Larger ones would only need more memory. */
const LETTERS_AT_ONCE = 25;
const BYTES_AT_ONCE = 1 << 20;
/** How long a letter may wait for its batch to fill. Over a slow connection, letters then appear one by one. */
const LONGEST_WAIT_MS = 1000;

type Given<Letter> = Letter & LetterSource;
type Refused<Letter> = Letter & { readonly error: MailError };

/** Small letters that are stored together, a single large one, or one that the server has refused. */
export type LetterBatch<Letter> = readonly Given<Letter>[] | Refused<Letter>;

/**
 * Groups letters into batches as they are fetched, until `isMoreWanted` returns false. If the connection breaks, still yields the
 * letters fetched before. A large letter is in a temporary file, which is deleted when the next batch is requested.
 */
export async function* batchLetters<Letter>(
  letters: AsyncGenerator<Given<Letter> | Refused<Letter>>,
  isMoreWanted = () => true,
): AsyncGenerator<LetterBatch<Letter>> {
  const waiting: Given<Letter>[] = [];
  let [bytes, waitUntil] = [0, 0];
  let next: ReturnType<typeof letters.next> | undefined;
  try {
    do {
      next ??= letters.next();
      const come = await (waiting.length > 0 ? waitAtMost(waitUntil - performance.now(), next) : next);
      if (come) next = undefined;
      if (come?.done) return;
      const letter = come?.value;
      if (letter && 'content' in letter) {
        if (waiting.length === 0) [bytes, waitUntil] = [0, performance.now() + LONGEST_WAIT_MS];
        waiting.push(letter);
        bytes += letter.content.length;
        if (waiting.length < LETTERS_AT_ONCE && bytes < BYTES_AT_ONCE) continue;
      }
      if (waiting.length > 0) yield waiting.splice(0);
      if (letter && 'error' in letter) yield letter;
      if (letter && 'file' in letter) {
        yield [letter];
        await rm(letter.file);
      }
    } while (isMoreWanted());
  } finally {
    await letters.return(undefined);
    if (waiting.length > 0) yield waiting;
  }
}
