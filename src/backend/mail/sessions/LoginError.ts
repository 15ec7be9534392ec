import { MailError } from '../../../../platform/mail/connection/MailError';
import { reasonOf } from './reasonOf';
import { describeMailError } from './statuses';

/**
 * Thrown if a server is unreachable or refuses the login. The message starts with the text of the server, which often says what
 * to do, and ends with an explanation.
 */
export class LoginError extends Error {
  override readonly name = 'LoginError';
  readonly status: number;

  constructor(cause: MailError) {
    super(`${reasonOf(cause)}: ${describeMailError(cause)}`, { cause });
    this.status = cause.status;
  }
}

/** Runs the steps of a login. Errors of the mail server become a `LoginError`. */
export async function withLoginError(steps: () => Promise<void>): Promise<void> {
  try {
    await steps();
  } catch (error) {
    throw error instanceof MailError ? new LoginError(error) : error;
  }
}
