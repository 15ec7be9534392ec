import type { POPSession } from '../../../../platform/mail/pop3/POPSession';
import { dataBase } from '../../singletons';
import { startPopSession } from '../sessions/startSession';

/**
 * A session that deletes letters on the server of a POP3 account. They go when it ends. What the store says of them has to be
 * true before: a letter that is kept here, and that the server still lists, is deleted there by the next synchronisation.
 */
export class PopDeletions {
  private constructor(
    private readonly session: POPSession,
    private readonly indexes: ReadonlyMap<string, number>,
  ) {}

  static async begin(accountId: number): Promise<PopDeletions> {
    const session = await startPopSession(dataBase.getMailAccount(accountId));
    try {
      await session.connect();
      await session.login();
      const listed = await session.fetchMessages();
      return new PopDeletions(session, new Map(listed.map(({ UID, index }) => [UID, index])));
    } catch (error) {
      await session.disconnect();
      throw error;
    }
  }

  /** False for a letter that the server does not list. */
  async remove(popUID: string): Promise<boolean> {
    const index = this.indexes.get(popUID);
    if (index !== undefined) await this.session.deleteMessage(index);
    return index !== undefined;
  }

  /** Deletes letters, by their ids, and ends the session. Gives the failures: those the server still has. */
  async removeAll(letters: ReadonlyMap<number, string>): Promise<Map<number, unknown>> {
    const failures = new Map<number, unknown>();
    for (const [id, popUID] of letters)
      await this.remove(popUID).catch((error: unknown) => failures.set(id, error));
    await this.end().catch((error: unknown) => letters.forEach((_, id) => failures.set(id, error)));
    return failures;
  }

  /** Fails when the server has not confirmed the deletions. */
  end(): Promise<void> {
    return this.session.disconnect();
  }
}
