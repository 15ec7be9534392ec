import { afterAll, beforeAll } from 'vitest';
import { Dovecot } from '../../../platform/mail/test/dovecot';
import { openDataFolder } from '../dataFolder';
import { addAccount } from '../database/mailStore.fixture';
import { dataBase } from '../singletons';
import { ServerSessions } from './server/ServerSessions';

/** A mail server for a test file, and accounts that are stored with its folders. */
export function useMailServer(capabilities?: string) {
  const server = {} as { dovecot: Dovecot; sessions: ServerSessions };
  beforeAll(async () => {
    await openDataFolder();
    Object.assign(server, { dovecot: await Dovecot.start({ capabilities }), sessions: new ServerSessions() });
  });
  afterAll(async () => {
    await server.sessions.end();
    await server.dovecot.stop();
  });

  /** Adds an account whose mailbox has the folders INBOX, Archive, Drafts and Trash. */
  const anAccount = async (email: string) => {
    const { accountId, folders } = addAccount(dataBase, email);
    const { port, password } = server.dovecot.server(email);
    dataBase.run(
      `UPDATE MailAccount SET imapServer = 'localhost', imapPort = ?, password = ? WHERE id = ?`,
      port,
      password,
      accountId,
    );
    const session = await server.sessions.of(accountId);
    await session.createSpecialFolder('Archive', 0);
    return { accountId, folders, session };
  };

  return { server, anAccount };
}
