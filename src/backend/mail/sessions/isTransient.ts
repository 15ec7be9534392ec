import { MailError } from '../../../../platform/mail/connection/MailError';

/** Whether a server may do later what it has not done now. What it has refused, or no longer has, is not asked for again. */
export const isTransient = (error: unknown): boolean =>
  error instanceof MailError && !['refused', 'gone'].includes(error.failure);
