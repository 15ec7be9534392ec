import { getEmail } from './addresses';

/**
 * Returns a text that is the same for all copies of a letter, but differs between letters with the same Message-ID. White space
 * does not count, because servers change it. In SQL, this function is called `what_is_written`.
 */
export const letterFingerprint = (from: unknown, subject: unknown, text: unknown): string =>
  [getEmail(String(from ?? '')).toLowerCase(), subject, text]
    .map((part) => String(part ?? '').replace(/\s+/g, ''))
    .join('\n');
