import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { dataBase } from '../../singletons';
import { startPopSession } from '../sessions/startSession';
import { isSamePopLetter } from './isSamePopLetter';
import { lockPopMailbox } from './popMailbox';

/** How long to wait for the lock on the mailbox. A running sync releases it once the current letter is fetched. */
const PATIENCE_MS = 30_000;
/** Interval of NOOP commands, which keep the connection open while the letters are first uploaded to another server. */
const SIGN_OF_LIFE_MS = 20_000;

/**
 * A session that deletes letters on a POP3 server. The server deletes them only when the session ends, so update the database
 * first: if the session breaks, the next full sync deletes the server's copies of all letters that the database marks as stored
 * only on this device.
 */
export class PopDeletions {
  private readonly timer = setInterval(() => {
    // If the connection is broken, the next command reports it.
    this.session.noop().catch(() => {});
  }, SIGN_OF_LIFE_MS).unref();

  private constructor(
    private readonly session: POPSession,
    private readonly listed: ReadonlyMap<string, PopMessage>,
    private readonly leave: () => void,
  ) {}

  /** Locks the mailbox and logs in. The caller must call `end` or `removeAll` to release it. */
  static async begin(accountId: number): Promise<PopDeletions> {
    const leave = await lockPopMailbox(accountId, PATIENCE_MS);
    try {
      return await PopDeletions.open(accountId, leave);
    } catch (error) {
      leave();
      throw error;
    }
  }

  private static async open(accountId: number, leave: () => void): Promise<PopDeletions> {
    const session = await startPopSession(dataBase.getMailAccount(accountId));
    try {
      await session.connect();
      await session.login();
      const listed = await session.fetchMessages();
      return new PopDeletions(session, new Map(listed.map((message) => [message.UID, message])), leave);
    } catch (error) {
      await session.disconnect();
      throw error;
    }
  }

  /**
   * Returns the POP3 ids (UIDL) of letters, by letter id. Call this after `begin`, which keeps syncs from changing the ids, and
   * before the letters are moved out of the account.
   */
  idsOf(previewIds: readonly number[]): Map<number, string> {
    return new Map(previewIds.map((id) => [id, dataBase.getPopUidById(id) ?? '']));
  }

  /** Deletes one letter. Returns false if the server no longer has it. */
  async remove(popUID: string, previewId: number): Promise<boolean> {
    const message = this.listed.get(popUID);
    if (!message || !(await isSamePopLetter(this.session, message, previewId))) return false;
    await this.session.deleteMessage(message.index);
    return true;
  }

  /**
   * Deletes letters and ends the session. `letters` maps their ids to POP3 ids. Returns the errors by letter id; the server may
   * still have these letters.
   */
  async removeAll(letters: ReadonlyMap<number, string>): Promise<Map<number, unknown>> {
    const failures = new Map<number, unknown>();
    for (const [id, popUID] of letters)
      await this.remove(popUID, id).catch((error: unknown) => failures.set(id, error));
    await this.end().catch((error: unknown) => letters.forEach((_, id) => failures.set(id, error)));
    return failures;
  }

  /** Rejects if the server has not confirmed the deletions. */
  end(): Promise<void> {
    clearInterval(this.timer);
    return this.session.disconnect().finally(this.leave);
  }
}
