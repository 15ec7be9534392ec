/*
 * Gives mail tests accounts that can really send, and helpers that write letters, send them and
 * read back where they ended up. `useSenders` registers the hooks that start and stop the SMTP
 * server, so it has to be called while the test file loads. `aLetter` and `order` turn an account
 * into sending parameters, `send` and `saveDraft` pass them to backend functions, and `inFolder`
 * reads the outcome from both the server and the store. Accepted letters pile up in `service.smtp`
 * from test to test, because nothing here clears them.
 */
import { afterAll, beforeAll, beforeEach } from 'vitest';
import { configureProvider } from '../../../../platform/crypto';
import { testWorld } from '../../../../platform/crypto/test/openssl';
import { aProviderFolder, installHolder } from '../../../../platform/crypto/test/providerFolder';
import { startSmtp, type SentLetter } from '../../../../platform/mail/test/smtpServer';
import { FolderFlag } from '../../../constants';
import { initNewMessage } from '../../../shared/mail/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { PkiItem } from '../../../types/pkiItem';
import { sendingFunctions } from '../../backendDriver/functions/sending';
import { describeCertificate } from '../../crypto/pkiItems';
import { dataBase } from '../../singletons';
import { useMailServer } from '../mailServer.fixture';
import { withSessions } from '../server/ServerSessions';
import { uploadUnfiledLetters } from './uploadUnfiledLetters';
import { waitForCopyUploads } from './saveSentCopy';

interface Service {
  smtp: Awaited<ReturnType<typeof startSmtp>>;
  /** Called with each letter that the SMTP server accepts; tests may replace it. */
  deliver: (letter: SentLetter) => Promise<unknown>;
  /** The signing certificate of all accounts, whose key is installed. */
  ivan: PkiItem;
}

type Account = Awaited<ReturnType<ReturnType<typeof useMailServer>['anAccount']>>;

/** Starts mail servers for a test file and returns a function that creates accounts which can send. */
export function useSenders() {
  const { server, anAccount } = useMailServer();
  // Stays empty until `beforeAll` runs. A test file may keep this object at load time, but must
  // read its fields inside tests.
  const service = {} as Service;
  beforeAll(async () => {
    configureProvider(aProviderFolder());
    service.ivan = describeCertificate(installHolder(testWorld().ivan));
    // The arrow looks up `deliver` anew for each letter. Passing the function itself would fix the
    // value of this moment, which is still undefined, and replacements made by tests would have no
    // effect.
    service.smtp = await startSmtp({ refused: 'nobody@x', deliver: (letter) => service.deliver(letter) });
  });
  // `void` matters: Vitest would take a function returned from `beforeEach` for a cleanup and call
  // it after the test.
  beforeEach(() => void (service.deliver = async () => {}));
  afterAll(() => service.smtp.stop());

  /** Creates an account with a Sent folder on its server. */
  const aSender = async (email: string) => {
    const account = await anAccount(email);
    const { accountId } = account;
    const flags = FolderFlag.FolderFlagSentMail;
    // `saveSentCopy` finds the folder by the same lookup by type as below. Without this folder a
    // sent letter would end in a failure instead of a stored copy.
    dataBase.saveMailFolder({ path: 'Sent', flags }, accountId, 'Sent', 0);
    const { port } = service.smtp.server(email);
    const certificate = JSON.stringify(service.ivan);
    changeAccount(accountId, { smtpServer: 'localhost', smtpPort: port, certificate });
    const [sent] = dataBase.getFolderIdsByAccIdAndType(accountId, { SentMail: true });
    return { ...account, sent: sent! };
  };
  return { server, service, aSender };
}

export const changeAccount = (id: number, columns: object) =>
  dataBase.run(
    `UPDATE MailAccount SET ${Object.keys(columns).map((name) => `${name} = @${name}`)} WHERE id = @id`,
    { ...columns, id },
  );

let letters = 0;
export const aLetter = ({ accountId }: Account, changes: Partial<MailMessage> = {}): MailMessage => ({
  ...initNewMessage({ profileId: accountId, Message_ID: `${++letters}@host`, To: ['Борис <boris@x>'] }),
  Subject: 'Договор',
  content: '<p>Текст</p>',
  preview: 'Текст',
  ...changes,
});

export const order = (message: MailMessage, changes: Partial<SendMessageParams> = {}): SendMessageParams => ({
  message,
  sign: false,
  encrypted: false,
  isDraft: false,
  ...changes,
});

/** Sends a letter, waits for its copy and uploads that as the next sync does. */
export async function send(params: SendMessageParams) {
  const { result } = await sendingFunctions.sendMessage(params);
  await waitForCopyUploads();
  // A copy of a letter that has just gone is left to a later sync. Clearing `notBefore` makes it
  // due at once, and the number of changed rows tells whether there is anything to upload.
  const waiting = dataBase.run('UPDATE UnfiledPreview SET notBefore = 0 WHERE notBefore > 0').changes;
  if (waiting > 0) await withSessions((sessions) => uploadUnfiledLetters(sessions, params.message.profileId));
  return result!;
}

export async function saveDraft(message: MailMessage, changes: Partial<SendMessageParams> = {}) {
  const { result } = await sendingFunctions.saveMessageDraft(order(message, { isDraft: true, ...changes }));
  return result!;
}

/** Returns the letters that the server and the store have in a folder. */
export async function inFolder({ session, accountId }: Account, path: string) {
  await session.folderStatusAsync(path);
  const onServer: Uint8Array[] = [];
  for (const { uid } of await session.fetchMessagesByUIDAsync(path, 1, 999))
    onServer.push(await session.fetchMessageByUIDAsync(path, uid));
  // Finds the stored folder by its name, so `path` must equal that name. An unknown one throws
  // here.
  const folderId = dataBase.getFoldersForAccount(accountId).find(({ name }) => name === path)!.id;
  const listed = dataBase.getMessages({ accountId, folderId, offset: 0, count: 99 });
  return { onServer, stored: listed.map(({ id }) => dataBase.getPreviewById(id)!) };
}
