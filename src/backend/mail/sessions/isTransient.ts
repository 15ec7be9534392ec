import { MailError } from '../../../../platform/mail/connection/MailError';

/**
 * Whether the server may accept a retry. False if it has refused the command or no longer has the letter, and for errors of this
 * computer.
 */
export const isTransient = (error: unknown): boolean =>
  error instanceof MailError && !['refused', 'gone'].includes(error.failure);
