import { ImapFlow } from 'imapflow';
import { vi } from 'vitest';
import { MailError } from '../../../platform/mail/connection/MailError';
import { IMAPSession } from '../../../platform/mail/imap/IMAPSession';

/** What a real server does too seldom. A test that uses these calls `vi.restoreAllMocks` after it. */

type Command = 'deleteManyAsync' | 'storeFlagsOfManyAsync';

/** Has the server refuse each command that is about this letter too. */
export function refuse(command: Command, uid: number): void {
  const original = IMAPSession.prototype[command] as (...given: unknown[]) => Promise<void>;
  const replaced = async function (this: IMAPSession, ...given: unknown[]) {
    if ((given[1] as number[]).includes(uid)) throw new MailError('refused', 'damaged');
    return original.apply(this, given);
  };
  vi.spyOn(IMAPSession.prototype, command).mockImplementation(replaced);
}

/** The commands that change something on a server. */
const CHANGES = ['APPEND', 'UID COPY', 'UID MOVE', 'UID STORE', 'EXPUNGE', 'UID EXPUNGE'];

/**
 * Breaks all connections before or after one of the changes that follow, the first being 0, and lets no other command through:
 * as if the process was killed.
 */
export function cutAt(step: number, isDone: boolean): { isReached: () => boolean } {
  const { prototype } = ImapFlow as unknown as {
    prototype: { close(): void; exec(...given: unknown[]): Promise<unknown> };
  };
  const { exec } = prototype;
  let changes = 0;
  vi.spyOn(prototype, 'exec').mockImplementation(async function (this: typeof prototype, ...given) {
    const isLast = CHANGES.includes(String(given[0])) && changes++ === step;
    if (isLast && isDone) await exec.apply(this, given).then((done) => (done as { next(): void }).next());
    if (changes <= step) return exec.apply(this, given);
    this.close();
    throw new MailError('connection', 'cut off');
  });
  return { isReached: () => changes > step };
}
