import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { dataBase } from '../../singletons';
import { startImapSession } from '../sessions/startSession';

/** The IMAP sessions of one operation: one for each account that it comes to. Whoever makes it ends it. */
export class ServerSessions {
  private readonly started = new Map<number, Promise<IMAPSession>>();

  constructor(
    private readonly start = (accountId: number) => startImapSession(dataBase.getMailAccount(accountId)),
  ) {}

  of(accountId: number): Promise<IMAPSession> {
    const session = this.started.get(accountId) ?? this.start(accountId);
    this.started.set(accountId, session);
    return session;
  }

  async end(): Promise<void> {
    const sessions = await Promise.allSettled(this.started.values());
    this.started.clear();
    await Promise.all(
      sessions.map((session) => session.status === 'fulfilled' && session.value.disconnectAsync()),
    );
  }
}

/** Runs an operation with sessions of its own. */
export async function withSessions<T>(work: (sessions: ServerSessions) => Promise<T>): Promise<T> {
  const sessions = new ServerSessions();
  try {
    return await work(sessions);
  } finally {
    await sessions.end();
  }
}
