/*
 * Tests the mail account functions as the backend exposes them: the connection test, the creation
 * and removal of special folders, the deletion of an account and the check of a path. The server
 * is either the Dovecot of the fixture, for ordinary behaviour, or a scripted one, for refusals
 * and abilities that a test must control. Tests of stored accounts also look into the database,
 * since the folder rows and the settings kept in the account must agree with the answer.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { closeScripted, serveScript } from '../../../../platform/mail/test/scriptedServer';
import { SPECIAL_FOLDERS } from '../../../constants';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import { mailAccountFunctions as functions } from '../../backendDriver/functions/mailAccounts';
import { dataBase } from '../../singletons';
import { useMailServer } from '../mailServer.fixture';

const { server, anAccount } = useMailServer();
afterEach(closeScripted);

type Name = keyof typeof SPECIAL_FOLDERS;

/**
 * By default a folder is wanted on the server but does not exist yet. Tests change only what
 * matters to them.
 */
const aFolder = (name: Name, changes: Partial<SpecialFolderInfo> = {}): SpecialFolderInfo => ({
  flag: SPECIAL_FOLDERS[name],
  name,
  required: true,
  enabled: false,
  changed: false,
  location: 'server',
  ...changes,
});

/**
 * The functions take and return folders as a record by name, so a second folder of the same name
 * would replace the first.
 */
const byName = (folders: readonly SpecialFolderInfo[]) =>
  Object.fromEntries(folders.map((folder) => [folder.name, folder]));

/**
 * The port is passed as text. The login stays "anna@x" unless a test overrides `mail` in the
 * result.
 */
const aForm = (port: number, changes: { password?: string; protocol?: string } = {}) => {
  const { password = 'secret', protocol = 'imap' } = changes;
  return { mail: 'anna@x', password, incoming: { server: 'localhost', port: String(port), protocol } };
};

/**
 * Keeps the order of the record, so the expected lists depend on the order in which the folders
 * were built.
 */
const enabledOf = (folders: Readonly<Record<string, Pick<SpecialFolderInfo, 'enabled'>>>) =>
  Object.keys(folders).filter((name) => folders[name]!.enabled);

/** Starts a server that creates special folders, but refuses "Junk". */
async function aModernServer() {
  // Filled while the server runs: name of each created folder and its special use.
  const purposes: Record<string, string> = {};
  const { server: modern, heard } = await serveScript('imap', {
    CAPABILITY: '* CAPABILITY IMAP4rev1 UIDPLUS SPECIAL-USE CREATE-SPECIAL-USE',
    // This has to be a getter: each read goes through the commands heard so far, so the list after
    // a CREATE differs from the one before. For example, `CREATE "Archive" (USE (\Archive))` adds
    // `* LIST (\Archive) "/" Archive`. "Junk" is left out, and that is what makes it refused,
    // because `createSpecialFolders` ignores the answer to CREATE and relies on the second list.
    get LIST() {
      for (const line of heard) {
        const [, name, purpose = ''] = /CREATE "?(\w+)"? \(USE \((\S+?)\)\)/.exec(line) ?? [];
        if (name && name !== 'Junk') purposes[name] = purpose;
      }
      const own = Object.entries(purposes).map(([name, purpose]) => `* LIST (${purpose}) "/" ${name}`);
      return ['* LIST () "/" INBOX', ...own].join('\r\n');
    },
  });
  return modern.port;
}

/**
 * The start of messages in which the server's own answer is quoted.
 */
const SAID = 'Ответ сервера – localhost, ';

describe('the connection test', () => {
  it('tells which special folders the server has', async () => {
    const imap = await functions.connectionMailAccount(aForm(server.dovecot.server('anna@x').port));
    expect(enabledOf(imap.result!.defaultFolders)).toEqual(['Sent', 'Drafts', 'Trash']);
    expect(imap.result).toMatchObject({ status: true, capabilityCreateSpecialUse: false });
    // POP3 has no folders, so `tryPop3` describes an empty list: every special folder is still in
    // the answer, but none is enabled.
    const { port } = server.dovecot.server('anna@x', 'pop3');
    const { result, errorMsgs } = await functions.connectionMailAccount(aForm(port, { protocol: 'pop' }));
    expect([errorMsgs, result!.status, enabledOf(result!.defaultFolders)]).toEqual([undefined, true, []]);
    expect(Object.keys(result!.defaultFolders)).toEqual(Object.keys(SPECIAL_FOLDERS));
  });

  it('wants no second folder of the same name, except those that the program works with', async () => {
    // None of these carries a special-use flag, so they can only matter through the names under
    // which they are shown.
    const ordinary = ['Archive', '&BCEEPwQwBDw-', 'SentBox', 'Projects'].map(
      (path) => `* LIST () "/" ${path}`,
    );
    const LIST = ['* LIST () "/" INBOX', '* LIST (\\Trash) "/" Trash', ...ordinary].join('\r\n');
    const { server: scripted } = await serveScript('imap', {
      CAPABILITY: '* CAPABILITY IMAP4rev1 SPECIAL-USE',
      LIST,
    });
    const { result } = await functions.connectionMailAccount(aForm(scripted.port));
    expect(enabledOf(result!.defaultFolders)).toEqual(['Trash']);
    // Trash is required because the server has it, Sent and Drafts because the program cannot do
    // without them, and Flagged because no ordinary folder is shown under its name. Archive is
    // not, since an ordinary folder already has that name.
    const required = Object.values(result!.defaultFolders).filter((folder) => folder.required);
    expect(required.map(({ name }) => name)).toEqual(['Sent', 'Drafts', 'Flagged', 'Trash']);
  });

  // Each row has the protocol, the scripted answer to one command, the expected `statusError` and
  // the start of the text. The LIST row expects 0 because folders are listed after the login,
  // outside `withLoginError`, so the error is no `LoginError`. The NOOP of POP3 is sent inside it,
  // and therefore does get a status of its own.
  it.each([
    [
      'imap',
      { LOGIN: 'NO [ALERT] App password required: https://x' },
      5,
      `${SAID}App password required, https://x`,
    ],
    ['imap', { LIST: 'NO not now' }, 0, 'localhost: not now'],
    ['pop3', { PASS: '-ERR wrong' }, 5, `${SAID}wrong: Ошибка аутентификации`],
    [
      'pop3',
      { PASS: '-ERR maildrop already locked' },
      1,
      `${SAID}maildrop already locked: Почтовый ящик открыт`,
    ],
    ['pop3', { NOOP: 'END' }, 1, 'Нет связи с localhost: '],
  ] as const)('tells why %s answers %j', async (kind, script, statusError, text) => {
    const { server: scripted } = await serveScript(kind, script);
    // The form calls the protocol "pop", while the scripted server calls it "pop3"; "imap" stays
    // as it is.
    const form = aForm(scripted.port, { protocol: kind.replace('3', '') });
    const { result, errorMsgs } = await functions.connectionMailAccount(form);
    // A failed test still returns a result next to the error messages.
    expect(result!.status).toBe(false);
    expect(errorMsgs).toMatchObject([{ statusError, operation: 'Подключение аккаунта' }]);
    expect(errorMsgs![0]!.text).toContain(`tryConnectMailAccount: ${text}`);
  });
});

describe('special folders on the server', () => {
  it('are made where the server can, and are no longer wanted where it cannot', async () => {
    const mailFolders = byName([aFolder('Archive'), aFolder('Junk')]);
    const form = { ...aForm(await aModernServer()), mailFolders };
    // One refused folder is enough to make `status` false, although Archive is created. Junk comes
    // back as a local folder that is not required, so that it is not requested from the server
    // again.
    const { result } = await functions.createServerSpecialFolders(form);
    expect(result).toMatchObject({
      status: false,
      capabilityCreateSpecialUse: true,
      defaultFolders: {
        Archive: { enabled: true, required: true, location: 'server' },
        Junk: { enabled: false, required: false, location: 'local' },
      },
    });
  });

  it('leave no plain folders behind, and never touch those that were there', async () => {
    const { session } = await anAccount('plain@x');
    // Archive exists as an ordinary folder with a letter before the request. It is therefore not
    // new, and `createSpecialFolders` must not delete it although it is not the special folder
    // that was asked for.
    await session.appendMessageAsync('Archive', { content: Buffer.from('Subject: x\r\n\r\n') }, 0);
    const mailFolders = byName([aFolder('Archive'), aFolder('Junk'), aFolder('Sent')]);
    const { port } = server.dovecot.server('plain@x');
    const form = { ...aForm(port), mail: 'plain@x', mailFolders };
    const { result } = await functions.createServerSpecialFolders(form);
    // Sent counts as created because the server had it from the start.
    expect(enabledOf(result!.defaultFolders)).toEqual(['Sent']);
    const paths = (await session.fetchAllFoldersAsync()).map(({ path }) => path);
    // Junk must be absent here, even if the server made an ordinary folder of that name for a
    // moment. The paths are sorted so that the server's order does not matter.
    expect(paths.sort()).toEqual(['Archive', 'Drafts', 'INBOX', 'Sent', 'Trash']);
  });
});

describe('the special folders of a stored account', () => {
  let accountId: number;
  // Each test gets its own POP3 account. `addSpecialUseFolders` opens no session for POP3, so port
  // 1 needs no server behind it.
  beforeEach(async () => {
    const connectionParams = {
      mailAccountConnectionParams: { ...aForm(1, { protocol: 'pop' }), outgoing: {} },
      mailAccountSafetyParams: {},
    };
    const { result } = await functions.saveMailConnectionProfile({ connectionParams, editMode: false });
    accountId = result!;
  });

  const setUp = (folders: readonly SpecialFolderInfo[], changes = {}) =>
    functions.initDeafaultMailFolders({
      accountId,
      defaultFolders: byName(folders),
      capabilityCreateSpecialUse: false,
      editMode: true,
      ...changes,
    });
  // The last element is 1 for a folder that exists only on this computer and 0 for one of the
  // server.
  const stored = () =>
    dataBase
      .getFoldersForAccount(accountId)
      .map(({ name, decodedName, local }) => [name, decodedName, local]);
  const settings = () =>
    (JSON.parse(dataBase.getMailAccount(accountId).otherParams!) as { mailDefaultFolders: object })
      .mailDefaultFolders;

  it('are made here for POP3, each once, and go when they are no longer wanted and empty', async () => {
    const both = [aFolder('Archive', { changed: true }), aFolder('Junk')];
    // The second round must change nothing: `makeLocal` skips a folder that already has a row, so
    // no duplicates appear in the list below.
    for (const _ of [1, 2]) expect(await setUp(both)).toEqual({ result: true, errorMsgs: [] });
    const all = [
      ['INBOX', 'Входящие', 1],
      ['Archive', 'Архив', 1],
      ['Junk', 'Спам', 1],
    ];
    expect(stored()).toEqual(all);
    const archive = dataBase.getFoldersForAccount(accountId)[1]!;
    // A letter in Archive is what keeps it from being deleted; Junk stays empty.
    await dataBase.messageSave({ accountId, folderId: archive.id, messageId: '1' }, false);
    // Describes folders that exist but are no longer wanted.
    const off = { required: false, enabled: true, changed: true };
    const { result, errorMsgs } = await setUp([aFolder('Archive', off), aFolder('Junk', off)]);
    expect(result).toBe(true);
    expect(errorMsgs).toMatchObject([
      { title: 'Не удалось удалить специальную папку Архив', operation: 'Создание папок по умолчанию' },
    ]);
    // INBOX and Archive remain, and only the row of Junk is gone.
    expect(stored()).toEqual(all.slice(0, 2));
    expect(settings()).toMatchObject({ Archive: { enabled: true }, Junk: { enabled: false } });
  });

  it('are asked of an IMAP server that can make them; a local one becomes the server’s', async () => {
    // The account still uses POP3 here, so Sent becomes a local folder, and its row is the last
    // one.
    await setUp([aFolder('Sent')]);
    const sent = dataBase.getFoldersForAccount(accountId).at(-1)!;
    const own = { accountId, folderId: sent.id, messageId: '1', localMessage: 1 };
    const letter = await dataBase.messageSave({ ...own, messageValue: { content: Buffer.from('x') } }, false);
    const port = await aModernServer();
    // Switches the same account to IMAP directly in the database, so that its local Sent folder
    // and the letter in it are kept.
    dataBase.run(
      `UPDATE MailAccount SET incomeProtocol = 'imap', imapPort = ? WHERE id = ?`,
      port,
      accountId,
    );
    // One folder for each outcome: Sent turns from local into the server's, Archive is new there,
    // Junk is refused, and Trash is wanted on this computer only.
    const wanted = [
      aFolder('Sent', { enabled: true, changed: true }),
      aFolder('Archive'),
      aFolder('Junk'),
      aFolder('Trash', { location: 'local' }),
    ];
    const { errorMsgs } = await setUp(wanted, { capabilityCreateSpecialUse: true });
    expect(errorMsgs).toMatchObject([{ title: 'Не удалось создать специальную папку Спам' }]);
    // The letter existed only in the local Sent folder, so it has to be queued for upload once
    // that folder belongs to the server.
    expect(dataBase.getUnfiledMessages(accountId)).toEqual([letter]);
    // Archive has no row yet although the server has created it: rows of new server folders are
    // left to the next sync.
    expect(stored().slice(1)).toEqual([
      ['Sent', 'Отправленные', 0],
      ['Trash', 'Корзина', 1],
    ]);
    expect(settings()).toMatchObject({
      Sent: { enabled: true, changed: false, location: 'server' },
      Archive: { enabled: true, location: 'server' },
      Junk: { enabled: false, required: false, location: 'local' },
      Trash: { enabled: true, location: 'local' },
    });
  });
});

it('removes an account, and tells whether a path leads anywhere', async () => {
  const { accountId } = await anAccount('gone@x');
  expect(await functions.deleteMailAccount({ accountId, preserveLocal: true })).toMatchObject({
    result: true,
  });
  expect(() => dataBase.getMailAccount(accountId)).toThrow('not found');
  // Only the first path gives true. The relative "src" and the missing path give a plain false,
  // whereas a name of 300 characters is longer than common file systems allow, so the check itself
  // fails and is reported.
  const paths = [import.meta.filename, 'src', '/nowhere/at/all', `/${'a'.repeat(300)}`];
  const answers = await Promise.all(paths.map((path) => functions.getFolderStatus(path)));
  expect(answers.map(({ result, errorMsgs }) => [result, errorMsgs?.[0]?.title])).toEqual([
    [true, undefined],
    [false, undefined],
    [false, undefined],
    [false, 'Не удалось проверить путь'],
  ]);
});
