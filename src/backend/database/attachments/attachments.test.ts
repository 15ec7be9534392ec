/*
 * Checks where attachment content lives while letters, drafts and signatures come and go: in
 * files, in database rows or, for encrypted letters, nowhere in plain form. Each test saves
 * through the shared store, then compares what the database returns with what is on the disk.
 * Inline pictures are looked up by content id, within one letter or across signatures and drafts.
 * Order matters in several tests, because a letter or a row is removed between two steps on
 * purpose.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import { eachMailStore } from '../eachMailStore.fixture';

const store = eachMailStore();

const base64 = (text: string) => Buffer.from(text).toString('base64');
/**
 * The text defaults to the file name, so content read back shows which attachment it came from.
 * The size counts bytes, not characters: "счёт.pdf" has four two-byte letters and four one-byte
 * characters, 12 in all.
 */
const aFile = (previewId: number, filename: string, text = filename) => ({
  previewId,
  filename,
  content: base64(text),
  size: Buffer.byteLength(text),
  contentType: 'text/plain',
});
/**
 * Missing content becomes an empty string, so a result of [''] means that the attachment is still
 * listed but its content is gone.
 */
const contentsOf = async (previewId: number) =>
  (await store.dataBase.getMessageAttachments(previewId)).map(({ content }) =>
    Buffer.from(content ?? '', 'base64').toString(),
  );

it('keeps attachments as files, which go with them', async () => {
  const { dataBase, save, file } = store;
  const id = await save({ subject: 'Счёт', date: '2024-03-05T10:00:00.000Z' });
  const first = await dataBase.saveAttachment(aFile(id, 'счёт.pdf'), false);
  // The second attachment is passed as a path instead of base64 content, which covers the other
  // way of saving.
  writeFileSync(`${file}.pdf`, 'акт.pdf');
  await dataBase.saveAttachment({ ...aFile(id, 'акт.pdf'), content: undefined, file: `${file}.pdf` }, false);
  expect(await contentsOf(id)).toEqual(['счёт.pdf', 'акт.pdf']);
  const listed = await dataBase.getMailAttachmentsList();
  expect(listed.find(({ name }) => name === 'счёт.pdf')).toMatchObject({
    id: 'anna@b.ru/2024/03/1/счёт.pdf',
    dirname: 'anna@b.ru/2024/03/1',
    extname: '.pdf',
    size: 12,
    birthtime: '2024-03-05T10:00:00.000Z',
    sourceMessageInfo: { from: 'Пётр <petr@c.ru>', accountName: 'Имя anna@b.ru', subject: 'Счёт' },
  });
  const [one, two] = listed.map(({ path }) => path).sort();
  expect([dataBase.findAttachmentByPath(one!), dataBase.findAttachmentByPath('/etc/passwd')]).toEqual([
    id,
    0,
  ]);

  // Earlier versions could store two attachments in one file.
  dataBase.executeCommand(
    `INSERT INTO Attachment (previewId, contentPath) SELECT previewId, contentPath FROM Attachment WHERE id = ?`,
    true,
    first,
  );
  // The table now has three rows, but the list still has two entries.
  expect(await dataBase.getMailAttachmentsList()).toHaveLength(2);
  // The copied row still refers to this file, so deleting the first row must leave it on the disk.
  // Only deleting all attachments of the letter removes both files.
  await dataBase.deleteAttachment(first);
  expect([existsSync(one!), existsSync(two!)]).toEqual([true, true]);
  await dataBase.deleteAttachmentsAsync(id);
  expect([existsSync(one!), existsSync(two!), dataBase.getMailAttachmentsCount()]).toEqual([false, false, 0]);
});

it('gives the name that a deleted letter has left to no other one without a number', async () => {
  const { dataBase, folders, save } = store;
  const fileOf = async (messageId: string) => {
    // Both letters get UID 0, so of the values passed here only the message id tells them apart.
    const id = await save({ messageId, UID: 0 });
    await dataBase.saveAttachment(aFile(id, 'скан.pdf'), false);
    // Without a row the path would be '' in both calls, and the comparison below would fail
    // instead of passing by accident.
    const [{ contentPath } = { contentPath: '' }] = dataBase.getAttachesInfo(id);
    await dataBase.deleteAttachmentsAsync(id);
    dataBase.messageRemove(id, folders.INBOX);
    return contentPath;
  };
  // An older copy of the database may still refer to the first file.
  expect(await fileOf('<1@b.ru>')).not.toBe(await fileOf('<2@b.ru>'));
});

it('never writes the plain content of an encrypted letter to the disk', async () => {
  const { dataBase, save, file } = store;
  const id = await save();
  await dataBase.saveAttachment(aFile(id, 'тайна.txt', 'очень секретно'), true);
  expect(await contentsOf(id)).toEqual(['очень секретно']);
  // Reads every file next to the database, not just the main one, so content left in a journal
  // would be found too. The folder must hold no subfolders, because readFileSync fails on them.
  const inDatabase = readdirSync(dirname(file)).map((name) => readFileSync(join(dirname(file), name)));
  // The content is handed over as base64, so that is the form to search for.
  for (const bytes of inDatabase) expect(bytes.includes(base64('очень секретно'))).toBe(false);
  const files = readdirSync(DEFAULT_ATTACHMENTS_DIR, { recursive: true }).map(String);
  expect(files.filter((name) => name.includes('тайна'))).toEqual([]);
  await dataBase.clearDecryptedAttachesCache();
  expect(await contentsOf(id)).toEqual(['']);
});

it('keeps an attachment in its row when no file can be written, and none of a letter that has gone', async () => {
  const { dataBase, accountId, folders, save } = store;
  const id = await save();
  const files = () => readdirSync(DEFAULT_ATTACHMENTS_DIR, { recursive: true }).map(String);
  // Not awaited, so that the letter is removed while the save is still running. The save must then
  // fail and leave no file behind.
  const saving = dataBase.saveAttachment(aFile(id, 'late.txt'), false);
  dataBase.messageRemove(id, folders.INBOX);
  await expect(saving).rejects.toThrow('FOREIGN KEY');
  expect(files().filter((name) => name.endsWith('late.txt'))).toEqual([]);
  // Attachment paths begin with the account's address, as the first test shows. Without an address
  // the content has to stay in the row.
  dataBase.executeCommand('UPDATE MailAccount SET email = NULL WHERE id = ?', true, accountId);
  const other = await save();
  await dataBase.saveAttachment(aFile(other, 'a.txt'), false);
  expect(await contentsOf(other)).toEqual(['a.txt']);
  expect(files().filter((name) => name.endsWith('a.txt'))).toEqual([]);
});

it('gives the pictures of a draft to the stored letter, and removes them within that letter only', async () => {
  const { dataBase, save } = store;
  const [letter, other] = [await save(), await save()];
  const aPicture = (contentId: string) => ({
    contentId,
    name: 'image.png',
    content: base64(contentId),
    size: 1,
  });
  for (const cid of ['a', 'b', 'c']) dataBase.saveMessageDraftInlineAttach(aPicture(cid), 'draft');
  dataBase.saveMessageInlineAttach(aPicture('a'), letter);
  // The letter already has "a", and "b" belongs to another letter. Taking over the draft must
  // therefore not double "a", but must still add "b".
  dataBase.saveMessageInlineAttach(aPicture('b'), other);
  await dataBase.saveDraftInlineAttachments(letter, 'draft');
  expect(dataBase.getAllMessageCids(letter)).toEqual(['a', 'b', 'c']);
  // Files with the same name do not overwrite each other.
  expect(await contentsOf(letter)).toEqual(['a', 'b', 'c']);
  // The draft's rows must be gone once the letter has its pictures.
  expect(dataBase.executeQuery('SELECT 1 FROM DraftAttachment')).toEqual([]);
  // The content is now in a file.
  expect(dataBase.getMessageInlineAttach('c', letter)).toMatchObject(aPicture('c'));
  expect(dataBase.getMessageInlineAttach('c', other)).toBeUndefined();
  dataBase.removeMessageInlineAttach('b', letter);
  expect([dataBase.getAllMessageCids(letter), dataBase.getAllMessageCids(other)]).toEqual([
    ['a', 'c'],
    ['b'],
  ]);
  // No letter has the id 99. The error is thrown at once, not through a promise, hence the
  // wrapping function.
  expect(() => dataBase.saveMessageInlineAttach(aPicture('d'), 99)).toThrow('FOREIGN KEY');
});

it('finds a picture that no letter is named for among signatures, then drafts', () => {
  const { dataBase, accountId } = store;
  const aPicture = (contentId: string, text: string) => ({
    contentId,
    name: 'image.png',
    content: base64(text),
    size: 1,
    contentType: 'image/png',
  });
  const shown = (cid: string) => dataBase.getInlineAttachmentByCid(cid)?.toString();
  dataBase.saveMessageDraftInlineAttach(aPicture('a', 'draft'), 'x');
  expect(shown('a')).toBe('draft');
  // Same content id as the draft's picture but different text, so the result shows which one was
  // chosen.
  dataBase.saveSignInlineAttach({ ...aPicture('a', 'signature'), mailAccountId: accountId, signId: 's' });
  expect([shown('a'), shown('b')]).toEqual(['signature', undefined]);
  expect(dataBase.getSignInlineAttach('a')).toEqual(aPicture('a', 'signature'));
  // With 0 as the letter id the draft's picture is returned, even though a signature has the same
  // content id.
  expect(dataBase.getMessageInlineAttach('a', 0)).toMatchObject(aPicture('a', 'draft'));
});
