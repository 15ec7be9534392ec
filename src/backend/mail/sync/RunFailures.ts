import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ErrorMsg } from '../../../types/errors';
import { prefixError } from './prefixError';

/** What has failed in a run. When its connection breaks, whatever was under way fails for that reason, which is told once. */
export class RunFailures {
  readonly all: ErrorMsg[] = [];
  /** So many have nothing to do with the end of the connection. */
  private others = 0;

  constructor(
    private readonly session: Pick<IMAPSession, 'isDisconnected'>,
    /** The texts of failures begin with it. */
    private readonly functionName: string,
  ) {}

  add(errors: Iterable<unknown>, title?: string): void {
    for (const error of errors) this.all.push(prefixError(error, this.functionName, title));
  }

  /** While it says so, all that has failed up to now had another reason. */
  isConnected(): boolean {
    if (!this.session.isDisconnected) this.others = this.all.length;
    return !this.session.isDisconnected;
  }

  /** Takes out those that the end of the connection has brought. */
  takeOfConnection(): readonly ErrorMsg[] {
    return this.all.splice(this.others);
  }
}
