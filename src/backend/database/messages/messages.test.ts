/*
 * Stores, finds, flags, moves and removes letters through `store.dataBase`, then reads back rows,
 * sources and `.eml` files to see what each call left behind. Letters from `aLetter` and `save`
 * are numbered in the order they are built within a test, and texts such as `source 2` and UIDs
 * such as 1 and 2 follow from that, so an extra letter in the middle of a test shifts later
 * expectations. Rows are counted absolutely, but files mostly as a difference from a count taken
 * at the start of the test. Where a file is removed after the call has returned, the test polls
 * for it.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { MessageFlag } from '../../../constants';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import { eachMailStore } from '../eachMailStore.fixture';
import { addAccount } from '../mailStore.fixture';

const { MessageFlagSeen: SEEN, MessageFlagAnswered: ANSWERED } = MessageFlag;
const store = eachMailStore();

const sourceOf = async (id: number) => Buffer.from(await store.dataBase.getSourceMessage(id)).toString();
/**
 * The quotes let `References`, which is an SQL keyword, be used as a table name like the others.
 */
const count = (table: string) => store.dataBase.executeQuery(`SELECT 1 FROM "${table}"`, true).length;
const sourceFiles = () =>
  readdirSync(DEFAULT_MESSAGES_DIR, { recursive: true }).filter((name) => String(name).endsWith('.eml'));

describe('storing', () => {
  it('keeps a letter whole: fields, source, references and signer', async () => {
    const { dataBase, aLetter } = store;
    // Each odd value exercises one step of saving: `putReferences` trims the first reference and
    // skips the blank one, `saveSigner` drops `x509`, and the quote in `bcc` breaks the statement
    // unless values are bound as parameters.
    const letter = aLetter({
      references: [' 1@x ', '', '2@x'],
      signerCert: JSON.stringify({ hash: 'a', x509: 'PEM' }),
      allFlags: SEEN,
      bcc: "o'hara@x; DROP TABLE Preview",
    });
    const id = await dataBase.messageSave(letter, false);
    // `putLetter` writes the new id into the source object that the caller passed in, so callers
    // can read it there as well as from the result.
    expect(letter.messageValue!.previewId).toBe(id);
    const { messageValue: _, ...fields } = letter;
    const stored = {
      ...fields,
      id,
      references: ['1@x', '2@x'],
      signerCert: '{"hash":"a"}',
      isViewed: 1,
      isAnswered: 0,
    };
    expect(dataBase.getPreviewById(id)).toMatchObject({ ...stored, localMessage: 0, isReport: 0 });
    expect(dataBase.getPreviewById(0, { ...fields })).toMatchObject(stored);
    // Saving accepts this letter because its UID differs; an equal Message-ID is no obstacle. The
    // search by fields now has two candidates and is expected to return nothing rather than pick
    // one. The twin is removed again before the checks go on.
    const twin = await store.save({ messageId: fields.messageId, UID: 99 });
    expect(dataBase.getPreviewById(0, { ...fields })).toBeUndefined();
    dataBase.messageRemove(twin, fields.folderId);
    expect(await sourceOf(id)).toBe('source 1');
    expect(await dataBase.getMessageByPreviewId(id)).toMatchObject({ decryptedContent: '<p>Текст</p>' });
    // 0 means that the letter has no source, not that nothing was stored: `putLetter` writes the
    // row before it returns 0.
    expect(await dataBase.messageSave(aLetter({ messageValue: undefined }), false)).toBe(0);
  });

  it('refuses a letter that came before, also when two runs bring it at once', async () => {
    const { dataBase, folders, save, aLetter } = store;
    const before = sourceFiles().length;
    await save({ UID: 7, messageId: 'x' });
    // The folder and UID decide whether a letter is already stored, so a different Message-ID does
    // not get it past the check.
    await expect(save({ UID: 7, messageId: 'y' })).rejects.toThrow(
      `Message with id="y and UID=7" at folder with id="${folders.INBOX}" is already saved in base`,
    );
    // With UID 0, `findOwnRow` looks for the `popUID` within the account instead.
    const fromPop = () => dataBase.messageSave(aLetter({ UID: 0, popUID: 'p1', messageId: 'z' }), false);
    // Both calls pass the first check, since neither letter is stored while the files are being
    // written. The check repeated inside the transaction refuses the later one. The statuses are
    // sorted because either call may be the one that loses.
    const results = await Promise.allSettled([fromPop(), fromPop()]);
    expect(results.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
    // Another letter with an equal Message-ID has a row and a source of its own.
    const twin = await save({ UID: 0, popUID: 'p2', messageId: 'z' });
    // It is the fifth letter built in this test: the two refused ones used up numbers as well.
    expect(await sourceOf(twin)).toBe('source 5');
    // Three letters have rows: UID 7, one of the `p1` pair, and `p2`. An equal number of files
    // shows that the refused letters left none behind.
    expect(sourceFiles().length - before).toBe(count('Preview'));
  });

  it('stores many letters at once, from files too, without those that are refused', async () => {
    const { dataBase, aLetter, save, file } = store;
    const before = sourceFiles().length;
    await save({ UID: 2 });
    writeFileSync(`${file}.eml`, 'from a file');
    // The second letter is refused before its file is written, as UID 2 is already stored. The
    // fourth passes that check, because the first is not stored yet, and fails inside the
    // transaction, so `saveMessages` has to remove its file. The third takes its source from a
    // file instead of from `content`.
    const letters = [
      aLetter({ UID: 1, references: ['x'] }),
      aLetter({ UID: 2 }),
      aLetter({ UID: 3, messageValue: { content: new Uint8Array(), file: `${file}.eml` } }),
      aLetter({ UID: 1 }),
    ];
    const results = await dataBase.saveMessages(letters);
    expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled', 'rejected']);
    const third = letters[2]!.messageValue!.previewId!;
    expect([await sourceOf(third), await dataBase.getSourceSize(third)]).toEqual(['from a file', 11]);
    expect(readFileSync(dataBase.getSourceFile(third)!, 'utf8')).toBe('from a file');
    // The three rows and files belong to UID 2 from before and to UIDs 1 and 3 from the list. The
    // one reference is that of the first letter.
    expect([sourceFiles().length - before, count('Preview'), count('References')]).toEqual([3, 3, 1]);
  });

  it('refuses a letter whose folder is gone', async () => {
    // The folder is looked up before the source is written, so this refusal comes before there is
    // a file to clean up.
    await expect(store.save({ folderId: 99 })).rejects.toThrow('folder with id = 99 is not found');
  });

  it('writes a draft anew, with what was emptied', async () => {
    const { dataBase, folders, save, aLetter } = store;
    // Without a UID or `popUID`, a draft is recognised by its folder and Message-ID, so both must
    // stay the same for the second save to find the first.
    const draft = { folderId: folders.Drafts, UID: 0, messageId: 'draft' };
    const id = await save({ ...draft, cc: 'boss@x', references: ['1'] });
    await expect.poll(() => count('Message')).toBe(1);
    // `filled` leaves out fields that are `undefined` but keeps emptied ones. So `cc` is cleared,
    // while the subject remains that of the first version, `Письмо 1`.
    const again = aLetter({ ...draft, cc: '', references: ['2'], subject: undefined });
    expect(await dataBase.messageSave(again, true)).toBe(id);
    expect(dataBase.getPreviewById(id)).toMatchObject({ cc: '', subject: 'Письмо 1', references: ['2'] });
    expect(await sourceOf(id)).toBe('source 2');
    expect(count('Message')).toBe(1);
  });

  it('keeps the bytes in the database when no file can be written', async () => {
    const { dataBase, accountId, save } = store;
    // `findEmail` now returns null, so `writeSourceFile` gets no address for the account. The
    // letter must still be stored, with its source readable from the database.
    dataBase.executeCommand('UPDATE MailAccount SET email = NULL WHERE id = ?', true, accountId);
    const id = await save();
    expect(dataBase.executeQuery('SELECT contentPath FROM Message')).toEqual([{ contentPath: '' }]);
    expect(await sourceOf(id)).toBe('source 1');
  });

  it('puts a source in place of the old one, whose file goes', async () => {
    const { dataBase, save } = store;
    const id = await save();
    const [{ contentPath }] = dataBase.executeQuery<{ contentPath: string }>(
      'SELECT contentPath FROM Message',
    ) as [{ contentPath: string }];
    await dataBase.saveSourceMessage({ content: Buffer.from('new') }, id);
    expect(await sourceOf(id)).toBe('new');
    // The old file may outlast the promise of `saveSourceMessage`, hence the poll.
    await expect.poll(() => existsSync(join(DEFAULT_MESSAGES_DIR, contentPath))).toBe(false);
    await dataBase.deleteMessages(id);
    expect(await sourceOf(id)).toBe('');
    // No letter has the id `id + 1`, and a source without a letter must be refused rather than
    // stored on its own.
    await expect(dataBase.saveSourceMessage({ content: Buffer.from('lost') }, id + 1)).rejects.toThrow();
  });
});

describe('finding', () => {
  it('takes number 0 for no number at all', async () => {
    const { dataBase, accountId, folders, save } = store;
    const id = await save({ UID: 0, messageId: 'a' });
    const inbox = folders.INBOX;
    expect(dataBase.isMessageExistsByUid(accountId, inbox, 0)).toBe(false);
    // Number 0 matches no letter by UID, so the Message-ID given as the last argument finds it.
    // Without one, the next call finds nothing.
    expect(dataBase.previewIdByUid(accountId, inbox, 0, 'a')).toBe(id);
    expect(dataBase.previewIdByUid(accountId, inbox, 0)).toBeUndefined();
    expect(dataBase.messageUpdateFlagsIfChanged(accountId, inbox, 0, SEEN)).toBe(false);
    // Several letters can have UID 0 at once, for instance after a move without a new UID.
    // Removing by 0 must therefore report an error and delete nothing.
    dataBase.messageRemoveByUid(0, inbox, accountId);
    expect(console.error).toHaveBeenCalledWith('Unable to find message with UID 0');
    expect(count('Preview')).toBe(1);
  });

  it('tells POP3 letters apart by account, and remembers those that have moved to another one', async () => {
    const { dataBase, accountId, save } = store;
    const other = addAccount(dataBase, 'other@x');
    const id = await save({ UID: 0, popUID: 'p', date: '2024-01-02T03:04:05.000Z' });
    const isKnown = () =>
      [accountId, other.accountId].map((account) => dataBase.checkMessageByPopUID('p', account));
    expect(isKnown()).toEqual([true, false]);
    expect(dataBase.getMessageDateByPopUID('p', accountId)).toEqual(new Date('2024-01-02T03:04:05Z'));
    expect(dataBase.getPOP3MessageUIDs(accountId)).toEqual([{ id, popUID: 'p' }]);
    // `move` calls `rememberPopUids` before the account changes and then clears `popUID` in the
    // row. The old account thus still knows `p` and will not take the letter for a new one,
    // although neither account lists it any more.
    await dataBase.moveMessage(id, { folderId: other.folders.INBOX, makeLocal: true });
    // The other mailbox may use the same id for another letter.
    expect(isKnown()).toEqual([true, false]);
    expect([accountId, other.accountId].map((account) => dataBase.getPOP3MessageUIDs(account))).toEqual([
      [],
      [],
    ]);
    expect(dataBase.getPreviewUidFolderAndAccount(id)).toMatchObject({ accountId: other.accountId });
    expect(await dataBase.getMessagesInfo([id, 99])).toEqual({
      resultInfos: [{ id, localMessage: 1 }],
      idsWithErrors: [99],
    });
  });
});

describe('flags', () => {
  it('change only where the record names them, and the thread counts what is unread', async () => {
    const { dataBase, accountId, folders, save } = store;
    // No change below names the bit 1024, so it shows whether flags outside a record survive.
    const previewId = await save({ allFlags: ANSWERED | 1024 });
    const threadId = dataBase.threadMessage(previewId);
    const unread = () =>
      dataBase.executeQuery('SELECT unread FROM Thread WHERE id = ?', true, threadId)[0]!.unread;
    const change = (flags: object) =>
      dataBase.saveFlagsIntoDatabase({ accountId, folderId: folders.INBOX, previewId, ...flags });
    expect([change({ isViewed: true }), unread()]).toEqual([SEEN | ANSWERED | 1024, 0]);
    // -1 reports that nothing was changed: the letter already had these flags.
    expect([change({ isViewed: true }), unread()]).toEqual([-1, 0]);
    // A value of 0 or null clears its flag, while a flag missing from the record stays as it is.
    // From `SEEN | ANSWERED | 1024`, this leaves 1024, and the thread counts one unread letter
    // again.
    expect([change({ isViewed: 0, isAnswered: null }), unread()]).toEqual([1024, 1]);
    expect(change({ previewId: 99, isViewed: true })).toBe(-1);
    const fromServer = (flags: number) =>
      dataBase.messageUpdateFlagsIfChanged(accountId, folders.INBOX, 1, flags);
    // The second call brings the flags that are already stored, so it returns false.
    expect([fromServer(SEEN), unread(), fromServer(SEEN)]).toEqual([true, 0, false]);
  });

  it('of many letters change together', async () => {
    const { dataBase, accountId, folders, saveThreaded } = store;
    const folder = { accountId, folderId: folders.INBOX };
    const references = ['a'];
    const ids = await saveThreaded({ messageId: 'a' }, { references }, { references, allFlags: SEEN });
    const unread = () => dataBase.getThreadsUnread(accountId, folders.INBOX);
    const changes = [...ids, 99].map((previewId) => ({ ...folder, previewId, isViewed: true }));
    // The first two letters become read. The third was read before and 99 does not exist, so both
    // give -1, and the thread has no unread letters left.
    expect([await dataBase.saveAllFlagsIntoDatabase(changes), unread()]).toEqual([[SEEN, SEEN, -1, -1], 0]);
    // `ANSWERED` without `SEEN` makes letters 1 and 2 unread again. Letter 3 is reported with the
    // flags it has, and UID 9 is unknown, so neither is in the result.
    const reported = [1, 2, 3, 9].map((uid) => ({ uid, flags: uid === 3 ? SEEN : ANSWERED }));
    expect([await dataBase.updateFlagsIfChanged(folder, reported), unread()]).toEqual([[1, 2], 2]);
  });

  it('change, too, of a letter that was moved after the window had named its folder', async () => {
    const { dataBase, accountId, folders, save } = store;
    const previewIds = [await save(), await save()];
    const changes = previewIds.map((previewId) => ({
      ...{ accountId, folderId: folders.INBOX, previewId },
      isViewed: true,
    }));
    // The changes were built before this move and still name the inbox. The second one takes
    // effect all the same, so a letter must be found by its id even if the folder is outdated.
    await dataBase.moveMessage(previewIds[1]!, { folderId: folders.Archive });
    expect(await dataBase.saveAllFlagsIntoDatabase(changes)).toEqual([SEEN, SEEN]);
  });
});

describe('moving', () => {
  it('takes a letter out of its thread and drops the number of the old folder', async () => {
    const { dataBase, folders, save } = store;
    const [id, answer] = [await save({ messageId: 'a', localMessage: 1 }), await save({ references: ['a'] })];
    dataBase.threadMessage(id);
    const threadId = dataBase.threadMessage(answer);
    // `makeLocal: false` does not reset `localMessage`: the statement in `move` can set it to 1
    // but otherwise keeps its value. The UID becomes 0 because the folder changes and the target
    // brings no new number.
    expect(await dataBase.moveMessage(id, { folderId: folders.Archive, makeLocal: false })).toEqual({
      data: true,
    });
    expect(dataBase.getPreviewById(id)).toMatchObject({
      folderId: folders.Archive,
      UID: 0,
      localMessage: 1,
      threadId: null,
    });
    expect(dataBase.getThreadById(threadId).map((letter) => letter.id)).toEqual([answer]);
    await dataBase.moveMessage(id, { folderId: folders.INBOX, UID: 55 });
    expect(dataBase.getUidById(id)).toBe(55);
  });

  it.each<[{ folderId?: number; id?: number }, string]>([
    [{ folderId: 99 }, 'Error: Не удалось найти идентификатор аккаунта для папки назначения.'],
    [{ id: 99 }, 'Error: Не найдено сообщение с идентификатором 99'],
  ])('says why %j does not work', async ({ folderId = store.folders.Archive, id }, reason) => {
    // A letter is saved just for the row without an `id`. `move` looks for the letter before the
    // folder, so the missing folder is reported only if the letter exists.
    const moved = await store.dataBase.moveMessage(id ?? (await store.save()), { folderId });
    expect(moved).toMatchObject({
      data: false,
      errorMsgs: [
        { title: 'Не удалось переместить сообщение', text: `moveMessage: Ошибка базы данных: ${reason}` },
      ],
    });
  });
});

it('keeps apart what is under way to a server, and forgets none of it', async () => {
  const { dataBase, accountId, folders, save } = store;
  // Describes a letter as the caller last saw it. `markAsMoving` refuses when the stored UID is
  // another one, as with 99 below.
  const read = (id: number) => ({ id, folderId: folders.INBOX, UID: dataBase.getUidById(id) });
  const [moving, kept, mirror] = [await save({ messageId: 'm' }), await save(), await save()];
  expect(dataBase.markAsMoving({ ...read(moving), UID: 99 }, folders.Archive)).toBe(false);
  expect(dataBase.markAsMoving(read(moving), folders.Archive)).toBe(true);
  expect(dataBase.markAsKeptHere(read(kept))).toBe(true);
  const unsettled = () =>
    dataBase.getUnsettledMessages(accountId).map(({ id, UID, movingTo }) => [id, UID, movingTo]);
  expect(unsettled()).toEqual([
    [moving, 1, folders.Archive],
    [kept, 2, null],
  ]);
  // `isMirror` is 0 for the two letters that wait for the server and 1 for the one that was left
  // alone.
  const shown = dataBase.getMessagesByUids(folders.INBOX, 0, 9);
  expect(shown.map(({ id, isMirror }) => [id, isMirror])).toEqual([
    [moving, 0],
    [kept, 0],
    [mirror, 1],
  ]);
  expect(dataBase.findMovingMessages(folders.Archive, 'm')).toMatchObject([{ id: moving }]);

  // The server reports the letters as deleted, and then assigns new UIDs.
  for (const uid of [1, 2]) dataBase.messageRemoveByUid(uid, folders.INBOX, accountId);
  await dataBase.messageClearFolderData(accountId, folders.INBOX);
  // Both rows outlive the deletion and the renumbering. They lose their UIDs, but the target
  // folder is still known, so the work can go on.
  expect(unsettled()).toEqual([
    [moving, 0, folders.Archive],
    [kept, 0, null],
  ]);
  // A completed move deletes the letter's row in `UnsettledPreview`, so it needs no
  // `markAsSettled`.
  await dataBase.moveMessage(moving, { folderId: folders.Archive, UID: 7 });
  dataBase.markAsSettled(kept);
  expect(unsettled()).toEqual([]);
  expect(dataBase.getPreviewById(kept)).toMatchObject({ UID: 0, localMessage: 1 });
  // The letter now has a copy on the server: it gets its UID there and is no longer local.
  dataBase.markAsOnServer(kept, 8);
  expect(unsettled()).toEqual([]);
  expect(dataBase.getPreviewById(kept)).toMatchObject({ UID: 8, localMessage: 0 });
  dataBase.updateMsgAttachCount(kept);
  // `kept` left this list when its attachment count was updated, and `mirror` was deleted with the
  // folder data.
  expect(dataBase.getUnfinishedMessages(accountId)).toEqual([moving]);
});

describe('removing', () => {
  it('takes all that belongs to the letter, and its number is never given out again', async () => {
    const { dataBase, folders, save } = store;
    const before = sourceFiles().length;
    await save();
    const id = await save({ references: ['x'] });
    dataBase.threadMessage(id);
    await dataBase.saveAttachment({ previewId: id, filename: 'a.txt', content: 'YQ==', size: 1 }, false);
    // The letter is in another folder, so this call must remove nothing. It guards against
    // deleting a letter that has moved in the meantime.
    dataBase.messageRemove(id, folders.Archive);
    expect(count('Preview')).toBe(2);
    dataBase.messageRemove(id, folders.INBOX);
    const tables = [
      'Preview',
      'Message',
      'Attachment',
      'References',
      'Thread',
      'ThreadByFolder',
      'ThreadByContact',
    ];
    // What remains is the row and source of the first letter. It was never added to a
    // conversation, so the thread tables are empty.
    expect(tables.map(count)).toEqual([1, 1, 0, 0, 0, 0, 0]);
    await expect.poll(() => sourceFiles().length).toBe(before + 1);
    // The deleted letter had the highest id, which a plain maximum plus one would hand out again.
    expect(await save()).toBe(id + 1);
  });

  it('leaves a file that another letter needs', async () => {
    const { dataBase, save } = store;
    const [one, other] = [await save(), await save()];
    // Earlier versions could store two letters in one file.
    const [{ contentPath } = { contentPath: '' }] = dataBase.rows<{ contentPath: string }>(
      'SELECT contentPath FROM Message WHERE previewId = ?',
      other,
    );
    // Both rows now name the file of `other`. Deleting `one` must leave it, and deleting `other`,
    // the last to use it, must remove it.
    dataBase.run('UPDATE Message SET contentPath = ? WHERE previewId = ?', contentPath, one);
    await dataBase.deleteMessages(one);
    expect(await sourceOf(other)).toBe('source 2');
    await dataBase.deleteMessages(other);
    expect(existsSync(join(DEFAULT_MESSAGES_DIR, contentPath))).toBe(false);
  });

  it('leaves the files alone when the transaction around it fails', async () => {
    const { dataBase, folders, save } = store;
    const id = await save();
    expect(() =>
      dataBase.transaction(() => {
        // The files may go only after the outermost transaction has committed, since a rollback
        // restores the rows but not deleted files.
        dataBase.messageRemove(id, folders.INBOX);
        throw new Error('later step');
      }),
    ).toThrow('later step');
    // Gives a removal that was wrongly started time to finish; without the wait, the check could
    // pass too early.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(await sourceOf(id)).toBe('source 1');
  });

  it('spares what is kept only here when the server drops or renumbers its letters', async () => {
    const { dataBase, accountId, folders, save } = store;
    const kept = await save({ UID: 5, localMessage: 1 });
    await save({ UID: 6 });
    await save({ UID: 7 });
    dataBase.messageSetUidValidity(accountId, folders.INBOX, 3);
    // UID 6 is deleted, but UID 5 is marked as local and stays, which leaves two rows with UID 7.
    // Clearing the folder then deletes UID 7 and sets the number of the kept letter to 0, as its
    // old UID no longer means anything.
    for (const uid of [5, 6]) dataBase.messageRemoveByUid(uid, folders.INBOX, accountId);
    expect(count('Preview')).toBe(2);
    await dataBase.messageClearFolderData(accountId, folders.INBOX);
    expect(dataBase.executeQuery('SELECT id, UID FROM Preview')).toEqual([{ id: kept, UID: 0 }]);
    expect(dataBase.messageGetUidValidity(accountId, folders.INBOX)).toBe(0);
  });
});

it('writes the result of a check to one letter, not to another with the same Message-ID', async () => {
  const { dataBase, save } = store;
  // Results must be written by id: with the Message-ID as the key, the second letter would be
  // shown as verified with a signer it never had.
  const [checked, forged] = [await save({ messageId: 'a' }), await save({ messageId: 'a' })];
  const verifyTime = dataBase.updateVerifyResult(checked, true);
  dataBase.messageSigningCertificateSave(checked, '{}');
  const decrypted = { decryptStatus: true, plainText: 'a', htmlBody: '<p>a', containAttachments: 2 };
  dataBase.updateDecryptResult(checked, decrypted);
  expect(dataBase.getPreviewById(checked)).toMatchObject({
    ...decrypted,
    decryptStatus: 1,
    verifyStatus: 1,
    verifyTime,
    signerCert: '{}',
  });
  expect(dataBase.getPreviewById(forged)).toMatchObject({
    verifyStatus: null,
    signerCert: null,
    plainText: 'Текст',
  });
});
