import { MailError } from '../../../../platform/mail/connection/MailError';

/** Whether a retry may succeed. False if the server has refused the command or the letter no longer exists. */
export const isTransient = (error: unknown): boolean =>
  error instanceof MailError && !['refused', 'gone'].includes(error.failure);
