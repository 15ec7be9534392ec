import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { dataBase } from '../../singletons';
import { startPopSession } from '../sessions/startSession';
import { isSamePopLetter } from './isSamePopLetter';
import { lockPopMailbox } from './popMailbox';

/** A run makes room after the letter that it is fetching. */
const PATIENCE_MS = 30_000;
/** Letters may be given to another server for long meanwhile, and a connection on which nothing is said breaks off. */
const SIGN_OF_LIFE_MS = 20_000;

/**
 * A session that deletes letters on the server of a POP3 account. They go when it ends. What the store says of them has to be
 * true before: a letter that is kept here, and that the server still lists, is deleted there by the next synchronisation.
 */
export class PopDeletions {
  private readonly timer = setInterval(() => {
    // Whoever deletes next is told that it has broken.
    this.session.noop().catch(() => {});
  }, SIGN_OF_LIFE_MS).unref();

  private constructor(
    private readonly session: POPSession,
    private readonly listed: ReadonlyMap<string, PopMessage>,
    private readonly leave: () => void,
  ) {}

  /** Whoever begins also ends: nobody else gets into the mailbox until then. */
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
   * By which ids the server knows letters. To be asked before they leave the account, and not before this session has begun: until then
   * a run may find that an id belongs to another letter by now.
   */
  idsOf(previewIds: readonly number[]): Map<number, string> {
    return new Map(previewIds.map((id) => [id, dataBase.getPopUidById(id) ?? '']));
  }

  /** False if the server no longer lists the letter. */
  async remove(popUID: string, previewId: number): Promise<boolean> {
    const message = this.listed.get(popUID);
    if (!message || !(await isSamePopLetter(this.session, message, previewId))) return false;
    await this.session.deleteMessage(message.index);
    return true;
  }

  /** Deletes letters, by their ids, and ends the session. Gives the failures: those the server still has. */
  async removeAll(letters: ReadonlyMap<number, string>): Promise<Map<number, unknown>> {
    const failures = new Map<number, unknown>();
    for (const [id, popUID] of letters)
      await this.remove(popUID, id).catch((error: unknown) => failures.set(id, error));
    await this.end().catch((error: unknown) => letters.forEach((_, id) => failures.set(id, error)));
    return failures;
  }

  /** Fails when the server has not confirmed the deletions. */
  end(): Promise<void> {
    clearInterval(this.timer);
    return this.session.disconnect().finally(this.leave);
  }
}
