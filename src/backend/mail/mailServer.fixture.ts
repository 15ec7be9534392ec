import { afterAll, beforeAll } from 'vitest';
import { Dovecot } from '../../../platform/mail/test/dovecot';
import { openDataFolder } from '../dataFolder';
import { addAccount, type FolderIds } from '../database/mailStore.fixture';
import { dataBase } from '../singletons';
import { openFolder, serverFolder } from './server/serverFolders';
import { ServerSessions } from './server/ServerSessions';
import { fetchAndSaveImapMessages } from './sync/saving/fetchAndSave';

/** Fetches the letters of a folder that are not stored yet. */
export async function fetchNew({ session, folders }: StoredAccount, name: keyof FolderIds = 'INBOX') {
  const folder = serverFolder(folders[name])!;
  const { uidNext } = await openFolder(session, folder);
  const shown = await session.fetchMessagesByUIDAsync(name, 1, uidNext);
  return fetchAndSaveImapMessages(
    session,
    folder,
    shown.filter(({ uid }) => !dataBase.getPreviewId(folder.id, uid)),
  );
}

/** Starts a mail server for a test file. `anAccount` adds accounts on it to the database. */
export function useMailServer(capabilities?: string, settings?: string) {
  const server = {} as { dovecot: Dovecot; sessions: ServerSessions };
  beforeAll(async () => {
    await openDataFolder();
    Object.assign(server, {
      dovecot: await Dovecot.start({ capabilities, settings }),
      sessions: new ServerSessions(),
    });
  });
  afterAll(async () => {
    await server.sessions.end();
    await server.dovecot.stop();
  });

  /** Adds an account with the folders INBOX, Archive, Drafts and Trash. On the server, its mailbox also has Sent. */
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

export type StoredAccount = Awaited<ReturnType<ReturnType<typeof useMailServer>['anAccount']>>;

let letters = 0;
export const aLetter = (text = 'Договор'): Buffer =>
  Buffer.from(`Message-ID: <${++letters}@x>\r\nSubject: x\r\n\r\n${text}\r\n`);

/** Puts a letter into the inbox on the server and stores it. Returns its id. */
export async function receive(
  { accountId, folders, session }: StoredAccount,
  content = aLetter(),
): Promise<number> {
  const { uid: UID } = await session.appendMessageAsync('INBOX', { content }, 1);
  await openFolder(session, serverFolder(folders.INBOX)!);
  const messageId = /<(.*)>/.exec(content.toString())?.[1] ?? 'made up';
  const letter = { accountId, folderId: folders.INBOX, UID, messageId, messageValue: { content } };
  return dataBase.messageSave(letter, false);
}

const NAMES = ['INBOX', 'Archive', 'Trash'] as const;

/** Where the letter is: its folders on the servers of `accounts`, and its state in the database. */
export async function whereIs(id: number, ...accounts: StoredAccount[]) {
  const { messageId, folderId, UID, localMessage } = dataBase.getPreviewById(id)!;
  const onServer: string[] = [];
  for (const { folders, session } of accounts)
    for (const name of NAMES)
      for (const { uid } of await session.findMessagesAsync(name, messageId!, 0))
        onServer.push(folders[name] === folderId && uid === UID ? `${name}, as stored` : name);
  return { onServer, localMessage, isSettled: dataBase.getUnsettledMessage(id) === undefined };
}
