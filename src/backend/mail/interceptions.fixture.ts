import { ImapFlow } from 'imapflow';
import { vi } from 'vitest';
import { MailError } from '../../../platform/mail/connection/MailError';
import { IMAPSession } from '../../../platform/mail/imap/IMAPSession';

/** Faults that a real server produces too rarely. Tests that use them call `vi.restoreAllMocks` afterwards. */

type Command = 'deleteManyAsync' | 'storeFlagsOfManyAsync';

/** Makes the server refuse each command whose letters include `uid`. */
export function refuse(command: Command, uid: number): void {
  const original = IMAPSession.prototype[command] as (...given: unknown[]) => Promise<void>;
  const replaced = async function (this: IMAPSession, ...given: unknown[]) {
    if ((given[1] as number[]).includes(uid)) throw new MailError('refused', 'damaged');
    return original.apply(this, given);
  };
  vi.spyOn(IMAPSession.prototype, command).mockImplementation(replaced);
}

/** The IMAP commands that change something on a server. */
const CHANGES = ['APPEND', 'UID COPY', 'UID MOVE', 'UID STORE', 'EXPUNGE', 'UID EXPUNGE'];

/**
 * Breaks all connections before or after (`isDone`) the change number `step`, counted from 0. No later command gets through, as
 * if the process were killed.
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
