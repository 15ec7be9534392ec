/*
 * Checks which letters the rules take for new, and that each of those is dealt with once even when
 * storing it was disturbed. The tests put letters into mailboxes or change stored rows directly,
 * sync, and then look at the sent mail, the folders and the database. The accounts come from
 * `useRules` and are shared by the tests, so each test chooses its own subjects and rules.
 */
import { mkdtempSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, it, vi } from 'vitest';
import { dataBase } from '../../singletons';
import { inFolder } from '../sending/senders.fixture';
import { synchronizeAllMailAccounts } from '../sync/synchronizeAllMailAccounts';
import { useRules, withFiles } from './rules.fixture';

const { aSender, people, setRules, write, synchronize, sent } = useRules([]);
type Sender = Awaited<ReturnType<typeof aSender>>;
let anna: Sender;
let boris: Sender;
beforeAll(() => void ({ anna, boris } = people));

const toAnna = ['anna@office.ru'];
const forward = { autoForward: true, autoForwardRecipients: [{ email: 'vera@office.ru' }] };
const subjectsIn = async (folder: string) =>
  (await inFolder(anna, folder)).stored.map(({ subject }) => subject);

/** Moves a letter as another mail program does, then syncs. */
async function moveOnPhone(subject: string, from: string, to: string): Promise<void> {
  // The server moves a letter by its UID, which is looked up in the stored copy. The letter must
  // therefore have been synced in `from` before.
  const { UID } = (await inFolder(anna, from)).stored.find((letter) => letter.subject === subject)!;
  await anna.session.moveMessagesAsync(from, UID!, to);
  // Syncs fast, in full, and fast again, so that both kinds meet the moved letter.
  for (const isFast of [true, false, true]) await synchronizeAllMailAccounts(isFast);
}

it('takes no letter for new that was only put elsewhere, or that its server has numbered anew', async () => {
  const { accountId, folders } = anna;
  await anna.session.appendMessageAsync('Archive', { content: Buffer.from('Subject: Old\r\n\r\nx') }, 0);
  await write(toAnna, 'Filed', ...withFiles('a.txt'));
  await write(toAnna, 'Renumbered', ...withFiles('a.txt'));
  // Both letters are stored before any rule is set, so from here on they count as old.
  for (const isFast of [true, false]) await synchronizeAllMailAccounts(isFast);

  const folder = mkdtempSync(join(tmpdir(), 'arrivals-'));
  const move = { moveTo: true, moveToFolderId: folders.Trash };
  // This rule leaves a trace in three places: an answer, a saved file and a move to `Trash`. A
  // letter wrongly taken for new would show up in at least one of them.
  setRules(anna, { autoReply: true, saveAttachments: true, saveAttachmentsPath: folder, ...move });
  await moveOnPhone('Filed', 'INBOX', 'Archive');
  // In IMAP, a different UIDVALIDITY means that the known UIDs no longer hold. Changing the stored
  // value makes the next full sync treat `INBOX` as numbered anew.
  dataBase.messageSetUidValidity(accountId, folders.INBOX, 1);
  await synchronizeAllMailAccounts(false);
  expect([sent(), readdirSync(folder)]).toEqual([[], []]);
  expect(await subjectsIn('Archive')).toContain('Filed');
  expect(await subjectsIn('INBOX')).toContain('Renumbered');

  // The user can move a letter back that a rule has moved.
  await write(toAnna, 'Misjudged');
  await synchronize();
  expect(await subjectsIn('Trash')).toEqual(['Misjudged']);
  // If the returned letter were taken for new, the rule would move it to `Trash` again and the
  // user could never keep it.
  await moveOnPhone('Misjudged', 'Trash', 'INBOX');
  expect(await subjectsIn('INBOX')).toContain('Misjudged');

  // The server itself may sort new mail.
  const content = Buffer.from(
    'Message-ID: <n@x>\r\nFrom: k@x\r\nTo: anna@office.ru\r\nSubject: New\r\n\r\nx',
  );
  // This letter goes straight into `Archive`, without ever having been in `INBOX`. Its Message-ID
  // is unknown, which sets it apart from "Filed", which was moved there.
  await anna.session.appendMessageAsync('Archive', { content }, 0);
  await synchronize();
  // One answer is for "Misjudged", which was not answered again after its return, and one for
  // "New".
  expect(sent()).toEqual(['anna@office.ru > karl@office.ru', 'anna@office.ru > k@x']);
});

it('passes on all that a scanner sends: into an empty mailbox, dated 2010, with one Message-ID', async () => {
  const scans = await aSender('scans@office.ru');
  // Syncs while the mailbox is still empty, so that the first scan is also the first letter in it.
  await synchronizeAllMailAccounts(true);
  setRules(scans, forward);
  const scan = async (number: number) => {
    // The Message-ID is the same for all scans, so only `Date` tells them apart: scan 1 is dated
    // 00:01 and scan 2 is dated 00:02.
    const head = [`Date: Fri, 1 Jan 2010 00:0${number}:00 +0300`, 'Message-ID: <scan@x>', 'From: scan@x'];
    const received = `Received: from scanner by mx;\r\n ${new Date().toUTCString()}`;
    const content = Buffer.from([received, ...head, `Subject: ${number}`, '', 'x'].join('\r\n'));
    await scans.session.appendMessageAsync('INBOX', { content }, 0);
    await synchronize();
  };
  // The second scan arrives twice with the same Message-ID and date. Three letters thus lead to
  // two forwarded ones.
  for (const number of [1, 2, 2]) await scan(number);
  expect(sent()).toEqual(Array(2).fill('scans@office.ru > vera@office.ru'));
});

it('answers a letter whose attachments could not be stored at once', async () => {
  setRules(anna, { autoReply: true });
  const busy = () => {
    throw new Error('database is locked');
  };
  // Only the first two calls fail; after them the spy calls the real method again.
  vi.spyOn(dataBase, 'updateMsgAttachCount').mockImplementationOnce(busy).mockImplementationOnce(busy);
  await write(toAnna, 'Busy', ...withFiles('a.txt'));
  await synchronizeAllMailAccounts(true);
  // The answer has to wait until the attachments are stored, and must then be sent once, not
  // dropped.
  expect(sent()).toEqual([]);
  await synchronize();
  expect(sent()).toEqual(['anna@office.ru > karl@office.ru']);
});

it('answers no letter that was put elsewhere after an earlier program had been killed while it stored it', async () => {
  await write(toAnna, 'Put away', ...withFiles('a.txt'));
  await synchronizeAllMailAccounts(true);
  const { id, UID } = (await inFolder(anna, 'INBOX')).stored.find(({ subject }) => subject === 'Put away')!;
  // Takes the letter off the server, so that only the stored copy is left to work with.
  await anna.session.deleteMessageAsync('INBOX', UID!);
  // Clears the notes of letters sent by rules, so that a missing answer cannot be due to such a
  // note.
  dataBase.run('DELETE FROM LetterOfRule');
  // Recreates the state that the killed program left: the letter lies in `Archive` without a UID,
  // and its attachments have not been counted yet.
  dataBase.run(
    `UPDATE Preview SET folderId = ?, UID = 0, localMessage = 1, containAttachments = NULL, verifyTime = '2024' WHERE id = ?`,
    anna.folders.Archive,
    id,
  );
  setRules(anna, { autoReply: true });
  await synchronize();
  // The attachments are made up for, but the letter is not answered.
  expect([dataBase.getPreviewById(id)?.containAttachments, sent()]).toEqual([1, []]);
});

it('goes on with the others when a letter stands in another account by now', async () => {
  setRules(anna, forward);
  // Fails once, before the rules begin, so that the letters remain waiting for them after this
  // sync.
  vi.spyOn(dataBase, 'beginRules').mockImplementationOnce(() => {
    throw new Error('killed');
  });
  for (const subject of ['First', 'Second']) await write(toAnna, subject);
  await synchronizeAllMailAccounts(true);
  const [first] = dataBase.getLettersForRules(anna.accountId, 1);
  // The waiting letter now belongs to another account than the one whose rules it waits for.
  await dataBase.moveMessages([first!], { folderId: boris.folders.Archive, makeLocal: true });
  await synchronize();
  // Each letter is forwarded to one address, so two sent letters mean that neither was held up.
  expect(sent()).toHaveLength(2);
});

it('goes by notes of earlier versions, which have no date, while their letter may be the only one', async () => {
  const { accountId } = anna;
  const note = { accountId, messageId: 'old@x', recipients: 'vera@office.ru', text: '' };
  dataBase.run(
    `INSERT INTO LetterOfRule (accountId, messageId, recipients, text)
     VALUES (@accountId, @messageId, @recipients, @text)`,
    note,
  );
  const letter = { ...note, sentOn: 'Fri, 1 Jan 2027 10:00:00 +0300' };
  // The note has no date, but as long as no two letters share its Message-ID, it is taken to mean
  // this one.
  expect(dataBase.isRuleLetterSent(letter)).toBe(true);
  // Now two letters have this Message-ID, and the undated note could mean either of them.
  for (const day of [1, 2])
    await write(toAnna, `Day ${day}`, 'Message-ID: <old@x>', `Date: ${day} Jan 2027 10:00:00 +0300`);
  await synchronize();
  expect(dataBase.isRuleLetterSent(letter)).toBe(false);
  // A note with a date is clear again, even though the Message-ID is still shared.
  dataBase.noteRuleLetter(letter);
  expect(dataBase.isRuleLetterSent(letter)).toBe(true);
});
