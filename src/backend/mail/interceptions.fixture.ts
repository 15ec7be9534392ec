import { vi } from 'vitest';
import { MailError } from '../../../platform/mail/connection/MailError';
import { IMAPSession } from '../../../platform/mail/imap/IMAPSession';

/** What a real server does too seldom. A test that uses these calls `vi.restoreAllMocks` after it. */

type Command = 'moveManyAsync' | 'deleteManyAsync' | 'storeFlagsOfManyAsync' | 'appendMessageAsync';

/** Puts something in the way of a command about letters. */
function intercept(
  command: Command,
  inTheWay: (uids: readonly number[], run: () => Promise<unknown>) => Promise<unknown>,
): void {
  const original = IMAPSession.prototype[command] as (...given: unknown[]) => Promise<unknown>;
  const replaced = function (this: IMAPSession, ...given: unknown[]) {
    return inTheWay(given[1] as number[], () => original.apply(this, given));
  };
  vi.spyOn(IMAPSession.prototype, command).mockImplementation(replaced as never);
}

/** Breaks the connection before or after the command has reached the server. */
export const cutOff = (command: Command, isDone: boolean) =>
  intercept(command, async (_, run) => {
    if (isDone) await run();
    throw new MailError('connection', 'cut off');
  });

/** Has the server refuse each command that is about this letter too. */
export const refuse = (command: Command, uid: number) =>
  intercept(command, async (uids, run) => {
    if (uids.includes(uid)) throw new MailError('refused', 'damaged');
    return run();
  });
