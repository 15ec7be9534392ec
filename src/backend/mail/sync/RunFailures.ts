import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ErrorMsg } from '../../../types/errors';
import { prefixError } from './prefixError';

/** The errors of a sync. A broken connection makes several operations fail, but is reported only once. */
export class RunFailures {
  readonly all: ErrorMsg[] = [];
  /** How many entries of `all` were added while the connection was up. The later ones were caused by the broken connection. */
  private others = 0;

  constructor(
    private readonly session: Pick<IMAPSession, 'isDisconnected'>,
    /** Prefix of the error texts. */
    private readonly functionName: string,
  ) {}

  add(errors: Iterable<unknown>, title?: string): void {
    for (const error of errors) this.all.push(prefixError(error, this.functionName, title));
  }

  /** Returns whether the connection is up. If it is, marks the errors so far as not caused by a broken connection. */
  isConnected(): boolean {
    if (!this.session.isDisconnected) this.others = this.all.length;
    return !this.session.isDisconnected;
  }

  /** Removes and returns the errors that the broken connection has caused. */
  takeOfConnection(): readonly ErrorMsg[] {
    return this.all.splice(this.others);
  }
}
