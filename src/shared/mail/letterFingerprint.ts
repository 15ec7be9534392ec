import { getEmail } from './addresses';

/**
 * The same for all copies of a letter, and for no other one that bears its Message-ID. Servers change blanks on the way. Queries
 * know it as `what_is_written`.
 */
export const letterFingerprint = (from: unknown, subject: unknown, text: unknown): string =>
  [getEmail(String(from ?? '')).toLowerCase(), subject, text]
    .map((part) => String(part ?? '').replace(/\s+/g, ''))
    .join('\n');
