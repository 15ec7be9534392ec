import { MailError } from '../../../../platform/mail/connection/MailError';
import { reasonOf } from './reasonOf';
import { meaningOf } from './statuses';

/**
 * A server cannot be reached, or does not let the account in. The message begins with the server's own words, which often say
 * what to do, and ends with what that means.
 */
export class LoginError extends Error {
  override readonly name = 'LoginError';
  readonly status: number;

  constructor(cause: MailError) {
    super(`${reasonOf(cause)}: ${meaningOf(cause)}`, { cause });
    this.status = cause.status;
  }
}

/** Runs the steps of a login. What the server refuses in them is thrown as a `LoginError`. */
export async function loggingIn(steps: () => Promise<void>): Promise<void> {
  try {
    await steps();
  } catch (error) {
    throw error instanceof MailError ? new LoginError(error) : error;
  }
}
