import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { dataBase } from '../../singletons';
import { startImapSession } from '../sessions/startSession';
import { acquireSharedSession } from './sharedSessions';
import { openSession, type SessionUse } from './openSessions';

const start = (accountId: number) => startImapSession(dataBase.getMailAccount(accountId));

const useOwn = async (accountId: number): Promise<SessionUse> =>
  openSession(accountId, await start(accountId));

async function useAnother(accountId: number): Promise<SessionUse> {
  const session = await start(accountId);
  return { session, leave: () => session.disconnectAsync() };
}

/** The IMAP sessions of one operation, one for each account, opened on first use. The creator must call `end`. */
export class ServerSessions {
  private readonly started = new Map<number, Promise<SessionUse>>();

  constructor(private readonly use = useOwn) {}

  /** For actions of the user: all of them share one session for each account. */
  static shared(): ServerSessions {
    return new ServerSessions(async (accountId) => acquireSharedSession(accountId, await start(accountId)));
  }

  /**
   * Always uses a new connection, whose commands reject if the server allows no further one. For work that only makes a sync
   * faster and can be left out.
   */
  static further(): ServerSessions {
    return new ServerSessions(useAnother);
  }

  async of(accountId: number): Promise<IMAPSession> {
    const started = this.started.get(accountId) ?? this.use(accountId);
    this.started.set(accountId, started);
    return (await started).session;
  }

  async end(): Promise<void> {
    const sessions = await Promise.allSettled(this.started.values());
    this.started.clear();
    await Promise.all(sessions.map((session) => session.status === 'fulfilled' && session.value.leave()));
  }
}

/** Runs an action of the user with shared sessions. */
export async function withSessions<T>(work: (sessions: ServerSessions) => Promise<T>): Promise<T> {
  const sessions = ServerSessions.shared();
  try {
    return await work(sessions);
  } finally {
    await sessions.end();
  }
}
