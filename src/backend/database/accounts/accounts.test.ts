/*
 * Checks how accounts are removed, saved, and left out of periodic jobs, and how their rules,
 * mailings and special folders share one JSON text, `otherParams`. The tests take the database, an
 * account and its folders from `store`, change them through the query methods, and then look at
 * the result through those methods or with plain SQL. Plain SQL also sets up states directly, such
 * as broken JSON or a letter without an account. Errors in mailing files are covered as well, with
 * real files in a temporary directory.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import type { MailingSettings, MailProcessingRule } from '../../../types/mailRules';
import { eachMailStore } from '../eachMailStore.fixture';
import { addAccount } from '../mailStore.fixture';

/**
 * The tests count on finding exactly one account at the start, since several compare the complete
 * list of accounts.
 */
const store = eachMailStore();

const ids = (rows: readonly { readonly id: number }[]) => rows.map(({ id }) => id);
/**
 * The casts let a record hold only the fields that these tests compare.
 */
const aMailing = (id: string, enable = true) => ({ id, enable }) as MailingSettings;
const aRule = (id: string) => ({ id, enable: true }) as MailProcessingRule;
const aFolder = (name: string, changes: Partial<SpecialFolderInfo> = {}): SpecialFolderInfo => ({
  flag: 32,
  name,
  required: true,
  enabled: true,
  changed: false,
  location: 'server',
  ...changes,
});
const anAccount = (mail: string): MailAccountRecord => ({
  mailAccountConnectionParams: { mail, incoming: {}, outgoing: {} },
  mailAccountSafetyParams: {},
});
/**
 * Reads the stored JSON itself, so a test sees parts that the getters for rules or mailings would
 * leave out.
 */
const paramsOf = (id: number) =>
  JSON.parse(store.dataBase.getMailAccount(id).otherParams!) as Record<string, unknown>;

it('removes an account with all its letters, of which none turns up in a new one', async () => {
  const { dataBase, accountId, folders, save } = store;
  const kept = addAccount(dataBase, 'olga@b.ru');
  const other = await save({ accountId: kept.accountId, folderId: kept.folders.INBOX });
  // Three kinds of letter: saved here, not saved here, and saved here in another folder. Each is
  // put in a thread, so that the thread tables have rows to lose.
  for (const letter of [{ localMessage: 1 }, {}, { folderId: folders.Archive, localMessage: 1 }])
    dataBase.threadMessage(await save(letter));
  // `false` means that saved letters go too, so the two with `localMessage: 1` must not hold the
  // account back.
  await dataBase.deleteMailAccount(accountId, false);
  await dataBase.deleteMailAccount(kept.accountId, false);

  expect(() => dataBase.getMailAccount(accountId)).toThrow(`account with id=${accountId} is not found`);
  expect(dataBase.getPreviewById(other)).toBeUndefined();
  // Looks into the tables directly, since a query method might hide leftover rows. `true` is
  // essential: a misspelt table would otherwise give an empty list and pass.
  const rest = ['Preview', 'Message', 'Thread', 'ThreadByFolder', 'References'].map((table) =>
    dataBase.executeQuery(`SELECT * FROM "${table}"`, true),
  );
  expect(rest).toEqual([[], [], [], [], []]);

  // Earlier versions left letters of deleted accounts behind.
  dataBase.executeCommand('INSERT INTO Preview (folderId, accountId, localMessage) VALUES (90, 80, 1)', true);
  const connectionParams = anAccount('new@b.ru');
  const added = await dataBase.saveMailConnProfQuery({ connectionParams, editMode: false });
  // The leftover letter belongs to account 80. If the new account were given that id, it would
  // inherit the letter, so its id must be higher although the account table is empty by now.
  expect(added).toBeGreaterThan(80);
  dataBase.saveMailFolder({ path: 'INBOX', flags: 16 }, added, 'INBOX', 0);
  const [inbox] = dataBase.getFoldersForAccount(added);
  expect(dataBase.getMessages({ accountId: added, folderId: inbox!.id })).toEqual([]);
  // Without a filter, too, the leftover letter must stay hidden.
  expect(dataBase.getMessages({})).toEqual([]);
});

it('keeps an account without password for its saved letters, if it has any and they are wanted', async () => {
  const { dataBase, accountId, save } = store;
  const saved = await save({ localMessage: 1 });
  await save();
  // Sets a password first, so that the empty one found after the removal proves that it was
  // cleared.
  dataBase.executeCommand(`UPDATE MailAccount SET password = 'secret'`, true);
  expect(dataBase.containsArchivedMessages(accountId)).toBe(true);
  await dataBase.deleteMailAccount(accountId, true);
  expect(dataBase.getMailAccount(accountId)).toMatchObject({ inactive: 1, password: '' });
  // The account kept for its letters can still be read by id, but neither list shows it.
  expect([dataBase.getMailAccounts(), dataBase.getActiveMailAccounts()]).toEqual([[], []]);
  expect(ids(dataBase.executeQuery('SELECT id FROM Preview', true))).toEqual([saved]);

  const empty = addAccount(dataBase, 'empty@b.ru');
  // The letters are wanted here as well, but there are none, so nothing is kept and the account
  // goes completely.
  await dataBase.deleteMailAccount(empty.accountId, true);
  expect(() => dataBase.getMailAccount(empty.accountId)).toThrow('not found');
});

it('keeps a letter that was saved here while its account was being removed, and takes no more from its server', async () => {
  const { dataBase, accountId, folders, aLetter } = store;
  // Inserts letters 1 to 150 in one statement: `json_each` turns the JSON array into rows. None is
  // marked as saved here.
  dataBase.executeCommand(
    'INSERT INTO Preview (id, folderId, accountId) SELECT value, ?, ? FROM json_each(?)',
    true,
    [folders.INBOX, accountId, JSON.stringify(Array.from({ length: 150 }, (_, index) => index + 1))],
  );
  // Not awaited on purpose. The call returns at its first pause, and the next line marks letter
  // 150 as saved while the removal is still under way. This works only if the removal has not
  // reached that letter by then.
  const removal = dataBase.deleteMailAccount(accountId, true);
  dataBase.setMessageIsLocal(150, true);
  await removal;
  // The refusal does not reject the whole call: it arrives as the `reason` in the result for that
  // letter.
  const [late] = await dataBase.saveMessages([aLetter({ popUID: 'late' })]);
  expect(late).toMatchObject({ reason: new Error(`account with id = ${accountId} has been removed`) });
  expect(ids(dataBase.executeQuery('SELECT id FROM Preview', true))).toEqual([150]);
  // Letter 150 still needs its account, so the account stays as an inactive one instead of being
  // deleted.
  expect(dataBase.getMailAccount(accountId).inactive).toBe(1);
});

it('goes on with an account whose removal fails', async () => {
  const { dataBase, accountId, save } = store;
  // The trigger below fires once per deleted row, so without a letter the removal would succeed.
  await save();
  dataBase.incrementMailAccountErrorCount(accountId);
  dataBase.run("CREATE TEMP TRIGGER busy BEFORE DELETE ON Preview BEGIN SELECT RAISE(ABORT, 'busy'); END");
  await expect(dataBase.deleteMailAccount(accountId, false)).rejects.toThrow('busy');
  dataBase.run('DROP TRIGGER busy');
  // The account is active again after the failure, and its error count is still the 1 from before,
  // neither reset nor raised.
  expect(dataBase.getActiveMailAccounts()).toMatchObject([{ id: accountId, errorCount: 1 }]);
});

it('leaves an account out of the periodic jobs after three failures in a row', () => {
  const { dataBase, accountId } = store;
  const fail = () => dataBase.incrementMailAccountErrorCount(accountId);
  // Returns the new count each time. Counts 1 and 2 leave the account in the active list, 3 takes
  // it out, and clearing the counts brings it back. The full list shows it throughout.
  expect([fail(), fail()]).toEqual([1, 2]);
  expect(ids(dataBase.getActiveMailAccounts())).toEqual([accountId]);
  expect(fail()).toBe(3);
  expect(dataBase.getActiveMailAccounts()).toEqual([]);
  expect(ids(dataBase.getMailAccounts())).toEqual([accountId]);
  dataBase.clearAllMailAccountsErrorCount();
  expect(ids(dataBase.getActiveMailAccounts())).toEqual([accountId]);
});

it('keeps rules and mailings apart, and runs mailings past an account whose text is broken', () => {
  const { dataBase, accountId } = store;
  const [broken, idle] = ['a@x', 'b@x'].map((email) => addAccount(dataBase, email).accountId) as [
    number,
    number,
  ];
  // A lone brace is not valid JSON, so parsing the text of this account fails.
  dataBase.executeCommand(`UPDATE MailAccount SET otherParams = '{' WHERE id = ?`, true, broken);
  dataBase.setMailProcessingRules(accountId, [aRule('rule')]);
  // Written after the rules into the same JSON text; the rules must survive this.
  dataBase.saveMailingSettings(accountId, [aMailing('on'), aMailing('off', false)]);
  dataBase.saveMailingSettings(idle, [aMailing('off', false)]);
  // Only one account is left: the broken one is skipped without an error, and the idle one has no
  // enabled mailing, so it gets no entry at all. The mailing 'off' is filtered out of the first.
  expect(dataBase.getActiveMailingSettings()).toEqual({ [accountId]: [aMailing('on')] });
  expect(paramsOf(accountId)).toMatchObject({ mailProcessingRules: [aRule('rule')], mailDefaultFolders: {} });
  expect(() => dataBase.saveMailingSettings(99, [])).toThrow('Account with ID=99 is not found');
  expect(() => dataBase.setMailProcessingRules(99, [])).toThrow('account with id = 99 is not found');
});

it('replaces only the special folders that are given', () => {
  const { dataBase, accountId } = store;
  // The 1 is no real rule. It only shows that the other parts of the text are carried over
  // untouched.
  const params = { mailProcessingRules: [1], mailDefaultFolders: { Sent: aFolder('Sent') } };
  const command = 'UPDATE MailAccount SET otherParams = ? WHERE id = ?';
  dataBase.executeCommand(command, true, JSON.stringify(params), accountId);
  // The folder is filed under its own name, not under the key it came with: 'x' goes in, `Trash`
  // comes out. `Sent` is not given and stays.
  dataBase.setMailDefaultFoldersOtherParams(accountId, { x: aFolder('Trash') });
  expect(paramsOf(accountId)).toEqual({
    ...params,
    mailDefaultFolders: { Sent: aFolder('Sent'), Trash: aFolder('Trash') },
  });
  expect(() => dataBase.setMailDefaultFoldersOtherParams(99, {})).toThrow(
    'account with id = 99 is not found',
  );
});

it('forgets a mailed file only when it is gone from a folder that can be read', async () => {
  const { dataBase } = store;
  const folder = mkdtempSync(join(tmpdir(), 'mailing-'));
  const share = join(folder, 'share');
  // Three cases: `present` exists, `gone` is never created but its folder can be read, and `away`
  // loses its whole folder later.
  const [present, gone, away] = [join(folder, 'a'), join(folder, 'b'), join(share, 'c')] as const;
  mkdirSync(share);
  writeFileSync(present, '');
  for (const path of [present, gone, away])
    for (const text of ['first', 'second'])
      expect(dataBase.registerUndeletedMailingFile(path, text, aMailing('m'))).toBeUndefined();
  // Six calls leave three rows, because a second error for the same path replaces the first.
  expect(dataBase.executeQuery('SELECT errorDescription FROM MailingFileError', true)).toEqual(
    Array(3).fill({ errorDescription: 'second' }),
  );
  // With the folder away, as with a network share that is not connected, nobody can tell whether
  // the file was dealt with. So its entry must stay.
  rmSync(share, { recursive: true });
  await dataBase.cleanResolvedMailingFileErrors();
  const isListed = (path: string) => dataBase.isfileRegisteredAsMailingFileError(path);
  expect([present, gone, away].map(isListed)).toEqual([true, false, true]);
  dataBase.close();
  // A failure is returned as an error record, not thrown, while success returns undefined, as in
  // the loop above.
  expect(dataBase.registerUndeletedMailingFile(gone, '', aMailing('m'))).toMatchObject({
    title: 'Ошибка перемещения или удаления обработанного файла',
    text: `Ошибка добавления файла "${gone}":\n\nDatabase is already closed`,
  });
});

it('saves the form of an account: what was emptied goes, what others have written stays', async () => {
  const { dataBase } = store;
  // The odd values are deliberate: '993 ' becomes the number 993, an empty port becomes null, the
  // protocol is stored as 'imap', and "O'Hara" loses its apostrophe.
  const form: MailAccountRecord = {
    mailAccountConnectionParams: {
      mail: 'a@x.ru',
      password: 'секрет',
      login: 'a',
      incoming: { protocol: 'POP', server: 'in', port: '993 ' },
      outgoing: { port: '' },
      mailFolders: { Sent: aFolder('Sent'), Trash: aFolder('Trash', { required: false }) },
    },
    mailAccountSafetyParams: { certificate: { hash: 'c', subjectName: "O'Hara" }, addElectronicSign: true },
    mailAccountMailings: [aMailing('old')],
  };
  const id = await dataBase.saveMailConnProfQuery({ connectionParams: form, editMode: false });
  const account = () => dataBase.getMailAccount(id);
  expect(account()).toMatchObject({
    incomeProtocol: 'imap',
    imapPort: 993,
    smtpPort: null,
    password: 'секрет',
    addElectronicSign: 1,
    certificate: '{"hash":"c","subjectName":"OHara"}',
    inactive: 0,
  });
  // `Trash` came in with the location 'server', but as it is not required, it is stored as
  // 'local'.
  expect(paramsOf(id).mailDefaultFolders).toMatchObject({ Trash: { location: 'local' } });

  // These are changed while the form is open.
  dataBase.saveMailingSettings(id, [aMailing('new')]);
  dataBase.setMailDefaultFoldersOtherParams(id, { Sent: aFolder('Sent', { location: 'local' }) });
  for (let time = 0; time < 3; time++) dataBase.incrementMailAccountErrorCount(id);
  // Leaves `login` out of the edited form, which must empty the column instead of keeping the old
  // value. The empty safety parameters do the same to the certificate and the signing switch.
  const { login: _, ...connection } = form.mailAccountConnectionParams;
  // `changed` decides who wins. `Sent` is unchanged in the form, so the 'local' written meanwhile
  // stays; `Trash` is changed, so the form's 'server' is stored and the mark is reset to false.
  const mailFolders = { Sent: aFolder('Sent'), Trash: aFolder('Trash', { changed: true }) };
  const edited: MailAccountRecord = {
    ...form,
    id,
    mailAccountConnectionParams: { ...connection, errorCount: 3, mailFolders },
    mailAccountSafetyParams: {},
  };
  // In edit mode the result is 1 for an account that was found and 0 for an unknown id, whereas
  // saving a new account returns its id.
  expect(await dataBase.saveMailConnProfQuery({ connectionParams: edited, editMode: true })).toBe(1);
  // Saving also clears the three failures, although the form itself still carries `errorCount: 3`,
  // so the periodic jobs take up the account again.
  expect(account()).toMatchObject({ login: null, certificate: null, addElectronicSign: 0, errorCount: 0 });
  // The form still holds the mailing 'old', but the one saved while it was open is kept.
  expect(paramsOf(id)).toMatchObject({
    mailingsSettings: [aMailing('new')],
    mailDefaultFolders: { Sent: { location: 'local' }, Trash: { location: 'server', changed: false } },
  });
  expect((await dataBase.getMailConnProfQuery()).map(({ email }) => email)).toEqual(['anna@b.ru', 'a@x.ru']);
  const absent = { connectionParams: { ...edited, id: 99 }, editMode: true };
  expect(await dataBase.saveMailConnProfQuery(absent)).toBe(0);
});
