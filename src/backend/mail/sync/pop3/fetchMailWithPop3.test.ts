/*
 * Runs `fetchMailWithPop3`, and the operations that move or delete letters, against POP3 servers,
 * and compares the local store, the returned counts and the commands that the server heard.
 * `aPopAccount` makes the account. Some tests leave it on the fixture's server, whose mailbox is
 * filled by IMAP; others point it at a scripted server and change the script object between syncs,
 * to play a mailbox that changes. `PopRun` remembers refused and postponed letters by account
 * outside its instances, so a test takes an account of its own, and the order of its syncs
 * matters.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { MailError } from '../../../../../platform/mail/connection/MailError';
import { POPSession } from '../../../../../platform/mail/pop3/POPSession';
import { closeScripted, serveScript, type Script } from '../../../../../platform/mail/test/scriptedServer';
import { fillAccountFromProfile } from '../../../../shared/mail/mailAccounts';
import { dataBase } from '../../../singletons';
import { getAttachments } from '../../letters/attachments';
import { deleteMessageFromBasket } from '../../letters/deleteMessage';
import { moveMessagesToAnotherAccount, movingMessagesToFolders } from '../../letters/moveMessages';
import { useMailServer } from '../../mailServer.fixture';
import { PopDeletions } from '../../server/PopDeletions';
import { fetchMailWithPop3 } from './fetchMailWithPop3';
import { syncFlags } from '../SyncFlagHolder';

const { server, anAccount } = useMailServer();
// The spies sit on shared objects such as `dataBase` and on prototypes, so one that stays would
// change the tests after it.
afterEach(() => {
  closeScripted();
  vi.restoreAllMocks();
});

/** Adds an account that fetches its letters by POP3. The test puts letters into its mailbox by IMAP. */
async function aPopAccount(email: string, columns: Readonly<Record<string, number>> = {}) {
  // This IMAP session stays in use after the account is switched to POP3: by it, the test acts as
  // the outside world that delivers and removes letters.
  const { accountId, folders, session } = await anAccount(email);
  // The column `imapPort` is also used for POP3. Here it gets the port of the fixture's POP3
  // server, and tests with a scripted server overwrite it by `set`.
  const changes = { ...columns, imapPort: server.dovecot.server(email, 'pop3').port };
  const set = (values: Readonly<Record<string, number>>) => {
    for (const [column, value] of Object.entries(values))
      dataBase.run(`UPDATE MailAccount SET ${column} = ? WHERE id = ?`, value, accountId);
  };
  set(changes);
  dataBase.run(`UPDATE MailAccount SET incomeProtocol = 'pop' WHERE id = ?`, accountId);
  /** Letters with an attachment all have the same Message-ID, like those of some scanners. */
  const deliver = async (subject: string | number, date = new Date(), attached?: string) => {
    // With an attachment, letters differ in subject, file name and content but share `<same@…>`,
    // so the Message-ID alone cannot tell them apart.
    const name = attached ? 'same' : subject;
    const lines = [`Message-ID: <${name}@${email}>`, `Date: ${date.toUTCString()}`, `Subject: ${subject}`];
    if (attached) lines.push(`Content-Disposition: attachment; filename=${attached}.txt`);
    const content = Buffer.from(`${lines.join('\r\n')}\r\n\r\n${attached ?? 'текст\r\n'}`);
    await session.appendMessageAsync('INBOX', { content }, 0);
  };
  // Reads the account anew for each sync, so that a port or setting changed by `set` takes effect
  // in the next one.
  const sync = (fastSync: boolean, fetchLast?: number) =>
    fetchMailWithPop3(dataBase.getMailAccount(accountId), folders.INBOX, fastSync, {}, fetchLast);
  // Sorted, because a sync stores the newest letters first and the tests do not depend on that
  // order.
  const stored = () =>
    dataBase
      .getMessages({ accountId, folderId: folders.INBOX })
      .map(({ subject }) => subject)
      .sort();
  // Returns IMAP UIDs, not POP3 ids. They count up from 1 in the order of delivery and are not
  // given again, so they show which letters are left: `[2, 3]` means that the first one has gone.
  const onServer = async () => {
    const { uidNext } = await session.folderStatusAsync('INBOX');
    return (await session.fetchMessagesByUIDAsync('INBOX', 1, uidNext)).map(({ uid }) => uid);
  };
  const removeThere = async (uid: number) => {
    await session.folderStatusAsync('INBOX');
    await session.deleteMessageAsync('INBOX', uid);
  };
  // The subject must be stored in this account, or reading `id` fails. It should also be unique
  // there, as just one row is returned.
  const idOf = (subject: string) =>
    dataBase.row<{ id: number }>(
      'SELECT id FROM Preview WHERE accountId = ? AND subject = ?',
      accountId,
      subject,
    )!.id;
  return { accountId, inbox: folders.INBOX, set, deliver, sync, stored, onServer, removeThere, idOf };
}

/**
 * Returns how many letters were received, removed and announced to the user. Also expects success
 * without suberrors, because a failed sync could return `[0, 0, 0]` as well.
 */
const counts = async (run: ReturnType<typeof fetchMailWithPop3>) => {
  const { result } = await run;
  expect(result).toMatchObject({ status: true, suberrors: [] });
  return [result.messagesRecieved, result.messagesRemoved, result.recievedInfo!.length];
};

it('fetches what is new, and takes away what has gone unless its only copy is here', async () => {
  const { sync, deliver, stored, removeThere, idOf, inbox, accountId } = await aPopAccount('anna@x');
  for (const number of [1, 2, 3, 4]) await deliver(number);
  // `fetchLast` is 2, so the run takes letters 4 and 3 and stops. It announces none of them,
  // because it is the first sync of the mailbox.
  expect(await counts(sync(true, 2))).toEqual([2, 0, 0]);
  expect(stored()).toEqual(['3', '4']);
  await deliver(5);
  // The newest known letter is 4, so a fast sync looks at 5 alone. Letters 1 and 2 are still not
  // stored, but they lie before 4.
  expect(await counts(sync(true))).toEqual([1, 0, 1]);
  // The full sync goes back for 1 and 2. They are older than a known letter, so they are stored
  // but not announced.
  expect(await counts(sync(false))).toEqual([2, 0, 0]);
  dataBase.setMessageIsLocal(idOf('2'), true);
  for (const uid of [1, 2, 3]) await removeThere(uid);
  // During the sync, letter 3 becomes one that is kept only here.
  const listStored = dataBase.getPOP3MessageUIDs.bind(dataBase);
  // The rows are read before the flag is set, so the list still holds letter 3 when it becomes
  // local. `removeGone` must therefore ask `getMessageIsLocal` again just before it deletes, or
  // the only copy would be lost.
  vi.spyOn(dataBase, 'getPOP3MessageUIDs').mockImplementation((id) => {
    const rows = listStored(id);
    dataBase.setMessageIsLocal(idOf('3'), true);
    return rows;
  });
  const { result, logInfo } = await sync(false);
  // Of the three letters that have gone from the server, 2 was local before the sync and 3 became
  // so during it. That leaves letter 1 to be removed.
  expect(result).toMatchObject({ messagesRemoved: 1, profileChanges: { accountId } });
  expect(result.profileChanges!.folderChanges).toMatchObject([
    { folderId: inbox, recieved: [], changed: [] },
  ]);
  expect(logInfo!.text).toMatch(/^Fetch from email: anna@x,.*Recieved: 0,\t Removed: 1,\t Changed: 0$/);
  expect(stored()).toEqual(['2', '3', '4', '5']);
});

it('goes past single old letters, and stops where all are old', async () => {
  const { sync, deliver, stored } = await aPopAccount('old@x', { syncPeriod: 24 * 3600 });
  // Twice as old as `syncPeriod` allows, which is given in seconds, here one day.
  const old = new Date(Date.now() - 48 * 3_600_000);
  await deliver('unreached');
  for (let number = 0; number < 50; number++) await deliver(`old ${number}`, old);
  await deliver('new');
  await deliver('misdated', old);
  // Going back from the newest, `misdated` counts as one old letter, and `new` sets the count to 0
  // again. Then 50 old ones in a row reach `MANY_IN_A_ROW`. The last of them is still stored
  // before the run stops: 1 + 1 + 50 = 52.
  expect(await counts(sync(true))).toEqual([52, 0, 0]);
  expect(stored()).not.toContain('unreached');
});

it('erases letters from the server once they are stored, also those that a broken session has left there', async () => {
  const { sync, deliver, stored, onServer, set, idOf } = await aPopAccount('erase@x');
  for (const subject of ['kept', 'lost', 'theirs']) await deliver(subject);
  await sync(true);
  for (const subject of ['kept', 'lost']) dataBase.setMessageIsLocal(idOf(subject), true);
  // Without its content, `lost` is no full copy any more, although it is marked as kept only here.
  // Its letter on the server must therefore survive.
  dataBase.run('UPDATE Message SET contentPath = NULL WHERE previewId = ?', idOf('lost'));
  set({ eraseMailFromServer: 1 });
  await deliver('new');
  expect(await counts(sync(false))).toEqual([1, 0, 1]);
  expect(stored()).toEqual(['kept', 'lost', 'new', 'theirs']);
  // UID 1, `kept`, is erased because its copy is here. `lost` (2) has no content here, and
  // `theirs` (3) was stored before erasing was switched on. `new` (4) was erased in the sync that
  // stored it.
  expect(await onServer()).toEqual([2, 3]);
  // The mark is taken back, since the server still has the letter.
  expect(dataBase.getMessageIsLocal(idOf('lost'))).toBe(false);
});

it('deletes letters for ever, also those that the server does not let go; one refusal keeps no other', async () => {
  const { sync, deliver, stored, set, idOf, onServer, accountId, inbox } = await aPopAccount('ever@x');
  for (const subject of ['kept', 'refused', 'deleted']) await deliver(subject);
  await sync(true);
  dataBase.setMessageIsLocal(idOf('kept'), true);
  const refused = dataBase.getPopUidById(idOf('refused'));
  // Taken from the prototype before the spy replaces it, so that the other letters are really
  // deleted.
  const { remove } = PopDeletions.prototype;
  vi.spyOn(PopDeletions.prototype, 'remove').mockImplementation(async function (
    this: PopDeletions,
    popUID,
    id,
  ) {
    if (popUID === refused) throw new MailError('refused', 'locked');
    return remove.call(this, popUID, id);
  });
  const messagesToRemove = ['kept', 'refused', 'deleted'].map((subject) => ({
    ...{ id: idOf(subject), accountId, folderId: inbox, messageId: null },
  }));
  const { suberrors } = await deleteMessageFromBasket({ accountId, folderId: inbox, messagesToRemove });
  expect(suberrors).toMatchObject([{ text: /locked/ }]);
  // `deleted` has left the server although `refused`, which comes before it in the list, has
  // failed. `kept` was held only here, and its copy on the server is still there.
  expect(await onServer()).toEqual([1, 2]);
  set({ eraseMailFromServer: 1 });
  await sync(false);
  // `kept` must not come back, although the server still had it after the deletion. `refused`
  // stays stored, because its deletion has failed.
  expect(stored()).toEqual(['refused']);
});

/**
 * Lines from `1 10` to `60 69`. The same text serves as the answer to LIST, where the second
 * number is a size, and to UIDL, where it is an id. 60 letters are more than `MANY_IN_A_ROW`, so
 * the run ends after 50 refusals.
 */
const SIXTY = Array.from({ length: 60 }, (_, index) => `${index + 1} ${index + 10}`).join('\r\n');
const REFUSES_ALL = { STAT: '+OK 60 600', LIST: `+OK\r\n${SIXTY}\r\n.`, UIDL: `+OK\r\n${SIXTY}\r\n.` };

describe('a server that', () => {
  // A row holds the script, the expected status, a part of the text in `logInfo`, and the error
  // count after two syncs that start from 1. Two wrong logins make it 3, other failures leave it
  // at 1, and a success clears it to 0. One refused letter does not fail the sync, but a
  // connection that breaks off does.
  it.each<[string, Script, boolean, string, number]>([
    [
      'refuses the login',
      { PASS: '-ERR wrong' },
      false,
      'Ответ сервера – localhost, wrong: Ошибка аутентификации: ',
      3,
    ],
    ['is not there', { GREETING: 'END' }, false, 'Нет связи с localhost: ', 1],
    ['lists fewer letters than it has', { STAT: '+OK 2 9' }, false, 'список писем неполон', 1],
    ['breaks off at a letter', { RETR: 'END' }, false, 'localhost', 1],
    ['refuses all letters', { ...REFUSES_ALL, RETR: '-ERR no disk' }, false, 'no disk', 1],
    ['refuses a letter', { RETR: '-ERR damaged' }, true, 'Recieved: 0', 0],
  ])('%s', async (name, script, status, text, errorCount) => {
    const { sync, set, accountId, stored } = await aPopAccount(`${name.replaceAll(' ', '')}@x`, {
      errorCount: 1,
    });
    const { server: scripted } = await serveScript('pop3', script);
    set({ imapPort: scripted.port });
    // A failed sync must not block the next one.
    for (const _ of [1, 2]) {
      const { result, logInfo } = await sync(false);
      expect(result.status).toBe(status);
      expect(logInfo!.text).toContain(text);
    }
    expect(stored()).toEqual([]);
    expect(dataBase.getMailAccount(accountId).errorCount).toBe(errorCount);
    // Only wrong passwords make the program skip an account.
    expect(dataBase.getActiveMailAccounts().some(({ id }) => id === accountId)).toBe(errorCount < 3);
  });
});

it('tries a damaged letter again in full runs alone', async () => {
  const { sync, set, stored } = await aPopAccount('damaged@x');
  const script = { RETR: '-ERR damaged' };
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  const fetched = async (fastSync: boolean) => {
    await sync(fastSync);
    return heard.filter((line) => line === 'RETR 1').length;
  };
  // The first fast sync tries the letter and notes its id in `refused`. It then counts as known,
  // so the second fast sync finds nothing after it, and the count stays 1. The full sync looks at
  // older letters too and asks again.
  expect([await fetched(true), await fetched(true), await fetched(false)]).toEqual([1, 1, 2]);
  script.RETR = '+OK\r\nSubject: 1\r\n\r\n1\r\n.';
  await sync(false);
  expect(stored()).toEqual(['1']);
});

it('fetches what the busy store had no time for with the next run, and tells of it then', async () => {
  const { sync, deliver, stored } = await aPopAccount('busy@x');
  await deliver(1);
  // Needed so that the mailbox is no longer new: letters of a first sync would not be announced,
  // and the last check would fail.
  await sync(true);
  for (const subject of [2, 3]) await deliver(subject);
  const { saveMessages } = dataBase;
  const reason = Object.assign(new Error('database is locked'), { code: 'SQLITE_BUSY' });
  // Both letters arrive in one lot, the newest first. The mock really stores letter 3 and reports
  // the database as busy for letter 2.
  vi.spyOn(dataBase, 'saveMessages').mockImplementation(async ([third, second], complete) => {
    expect(second!.subject).toBe('2');
    return [...(await saveMessages.call(dataBase, [third!], complete)), { status: 'rejected', reason }];
  });
  await sync(true);
  expect(stored()).toEqual(['1', '3']);
  vi.restoreAllMocks();
  // Letter 2 now lies before the newest known one, where a fast sync does not look. It is fetched
  // because its id was noted in `putOff`, and for the same reason it still counts as new and is
  // announced.
  expect(await counts(sync(true))).toEqual([1, 0, 1]);
});

// `left` is what stays stored after `gone` has disappeared from the server. By `EXPIRE 0`, a
// server says in its capabilities that it does not keep fetched letters, so the copy here may be
// the last one.
it.each([
  ['EXPIRE 0', ['gone', 'there']],
  ['EXPIRE 30 USER', ['there']],
])('keeps what has gone from a server only if that drops what was fetched: %s', async (policy, left) => {
  const { sync, set, stored, accountId } = await aPopAccount(`${policy.length}@x`);
  const script = { ...listing({ a: 'gone', b: 'there' }), CAPA: `+OK\r\nTOP\r\n${policy}\r\n.` };
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  // With EXPIRE 0, the server would also delete a letter that could not be stored.
  vi.spyOn(dataBase, 'saveMessages').mockRejectedValueOnce(new Error('database or disk is full'));
  await sync(false);
  // The disk is full, so a fetched letter is not stored. With `EXPIRE 0`, the session must break
  // off without QUIT, because QUIT lets the server delete. The other server, whose `left` has one
  // entry, gets its QUIT. This is checked before the next sync, which ends properly in both cases.
  expect(heard.includes('QUIT')).toBe(left.length === 1);
  await sync(false);
  Object.assign(script, listing({ b: 'there' }));
  // The second run must not remove what the first one has decided to keep.
  for (const _ of [1, 2]) expect((await sync(false)).result.status).toBe(true);
  expect(stored()).toEqual(left);
  // A kept letter becomes a local one: one with `EXPIRE 0`, none otherwise.
  expect(dataBase.getLocalMessages().filter((letter) => letter.accountId === accountId)).toHaveLength(
    left.length - 1,
  );
});

it('takes nothing away while its server has no time to say whether it drops what was fetched', async () => {
  const { sync, set, stored } = await aPopAccount('undecided@x');
  const script = listing({ a: 'gone', b: 'there' });
  const { server: scripted } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(false);
  // `SYS/TEMP` marks a passing trouble, so the question whether the server drops fetched letters
  // has no answer yet. `removeGone` asks it before it deletes anything, and the error ends the
  // sync while `gone` is still stored.
  Object.assign(script, listing({ b: 'there' }), { CAPA: '-ERR [SYS/TEMP] later' });
  expect((await sync(false)).result.status).toBe(false);
  expect(stored()).toEqual(['gone', 'there']);
  // A plain refusal is taken differently: the server does not know the command, so it announces no
  // such policy, and `gone` is removed.
  script.CAPA = '-ERR what';
  expect(await counts(sync(false))).toEqual([0, 1, 0]);
});

it('holds each letter of a restored mailbox once, although all have new ids', async () => {
  const { sync, deliver, stored, onServer, idOf, accountId, inbox } = await aPopAccount('restored@x');
  for (const subject of ['1', '2', 'deleted', 'moved']) await deliver(subject);
  await sync(true);
  // The server confirms the deletion but still lists the letter.
  vi.spyOn(PopDeletions.prototype, 'remove').mockResolvedValue(true);
  const messagesToRemove = [{ id: idOf('deleted'), accountId, folderId: inbox, messageId: null }];
  await deleteMessageFromBasket({ accountId, folderId: inbox, messagesToRemove });
  // `deleted` is gone here but still on the server, so it must be recognised later, under its new
  // id too.
  expect(await onServer()).toHaveLength(4);
  await server.sessions.end();
  server.dovecot.renumber('restored@x');
  // From here on the real `remove` is needed, which notices that the id of `moved` is no longer on
  // the server.
  vi.restoreAllMocks();
  const messagesToMove = [{ id: idOf('moved'), accountId, folderId: inbox, messageId: null }];
  const targetFolderId = dataBase.getFolderIdsByType({ Trash: true }, accountId)[0]!;
  const moved = await movingMessagesToFolders({ accountId, messagesToMove, targetFolderId });
  expect(moved).toMatchObject({ suberrors: [{ text: /не найдено на сервере/ }] });
  // `1` and `2` are recognised under their new ids instead of being fetched again and removed
  // under the old ones. `deleted` and `moved` do not return to the inbox. The second run shows
  // that the new ids were stored.
  for (const _ of [1, 2]) expect(await counts(sync(false))).toEqual([0, 0, 0]);
  expect(stored()).toEqual(['1', '2']);
});

it('gives letters back what earlier versions have stored with others of their Message-ID', async () => {
  const { sync, deliver, idOf, accountId, inbox } = await aPopAccount('scanner@x');
  for (const name of ['second', 'first']) await deliver(name, new Date(), name);
  await sync(true);
  // The newest letter is stored first.
  const [first, second] = [idOf('first'), idOf('second')];
  // The flag is set on both letters, to show below that restoring them does not reset it.
  dataBase.run('UPDATE Preview SET allFlags = 1 WHERE accountId = ?', accountId);
  // These statements build the state to be repaired: `first` holds the attachment of `second` in
  // place of its own, and `second` has neither an attachment nor a row in `Message`.
  dataBase.run('DELETE FROM Attachment WHERE previewId = ?', first);
  dataBase.run('UPDATE Attachment SET previewId = ? WHERE previewId = ?', first, second);
  dataBase.run('DELETE FROM Message WHERE previewId = ?', second);
  dataBase.run('UPDATE Preview SET containAttachments = NULL WHERE id = ?', second);
  // Restoring happens at the end of a full sync and does not count as receiving.
  expect(await counts(sync(false))).toEqual([0, 0, 0]);
  for (const id of [first, second]) {
    const { subject, ...row } = dataBase.getPreviewById(id)!;
    expect(row).toMatchObject({ containAttachments: 1, allFlags: 1 });
    // The attachment was delivered without a line end, but POP3 sends a letter as lines that end
    // with CRLF, so `first` comes back as `first` and CRLF.
    const content = btoa(`${subject}\r\n`);
    expect(await getAttachments(id)).toMatchObject([{ filename: `${subject}.txt`, content }]);
  }
  const messagesToMove = [{ id: second, accountId, folderId: inbox, messageId: null }];
  const targetFolderId = dataBase.getFolderIdsByType({ Trash: true }, accountId)[0]!;
  expect(await movingMessagesToFolders({ accountId, messagesToMove, targetFolderId })).toMatchObject({
    suberrors: [],
  });
});

/** The script of a server that lists `letters`, subjects by POP3 id. */
function listing(
  letters: Readonly<Record<string, string>>,
  fieldsOf = (subject: string) => `Message-ID: <${subject}@x>\r\nDate: 1 Jan 2027 10:00:00 +0000`,
): Record<string, string> {
  // The order of the properties is the order in the mailbox, oldest first; JavaScript puts keys
  // that look like whole numbers first, in ascending order. By default, the Message-ID follows
  // from the subject and the date is fixed, so one subject under two ids is the same letter to the
  // program.
  const texts = Object.values(letters).map((subject) => `${fieldsOf(subject)}\r\nSubject: ${subject}\r\n`);
  const lines = (column: (text: string, place: number) => unknown) =>
    ['+OK', ...texts.map((text, place) => `${place + 1} ${String(column(text, place))}`), '.'].join('\r\n');
  // For `{ a: 'gone', b: 'there' }`, UIDL answers `1 a` and `2 b`. RETR and TOP give the same
  // text, since the letters have no body. If a shorter listing is assigned over a longer one,
  // answers for higher numbers stay in the script, but LIST and UIDL no longer name them.
  return {
    STAT: `+OK ${texts.length} 99`,
    LIST: lines(({ length }) => length),
    UIDL: lines((_, place) => Object.keys(letters)[place]),
    ...Object.fromEntries(
      texts.flatMap((text, place) =>
        [`RETR ${place + 1}`, `TOP ${place + 1} 0`].map((command) => [command, `+OK\r\n${text}.`]),
      ),
    ),
  };
}

it.each<[string, Script]>([
  ['shows no headers', { 'TOP 1 0': '-ERR what' }],
  ['shows neither a Message-ID nor a date', {}],
])('deletes a letter that is kept only here also where its server %s', async (habit, changes) => {
  const { sync, set, idOf } = await aPopAccount(`${habit.length}unnamed@x`);
  // In neither case can the header on the server be compared with the stored letter: it is
  // refused, or it has nothing to identify the letter by. The unchanged id must then be enough for
  // the deletion.
  const script = { ...listing({ a: 'kept' }, () => 'From: b@x'), ...changes };
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true);
  dataBase.setMessageIsLocal(idOf('kept'), true);
  await sync(false);
  expect(heard).toContain('DELE 1');
});

it('deletes no new letter to which its server has given the id of an old one', async () => {
  const { sync, set, idOf, accountId, inbox } = await aPopAccount('reused@x');
  const script = listing({ a: 'deleted', b: 'kept' });
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true);
  // The ids stay the same but now belong to other letters, with other Message-IDs.
  Object.assign(script, listing({ a: 'new', b: 'another' }));
  const messagesToRemove = [{ id: idOf('deleted'), accountId, folderId: inbox, messageId: null }];
  await deleteMessageFromBasket({ accountId, folderId: inbox, messagesToRemove });
  dataBase.setMessageIsLocal(idOf('kept'), true);
  await sync(false);
  // The headers are read before anything is deleted. They do not match the stored letters, so no
  // DELE follows, neither for the user's deletion nor for the letter kept only here.
  expect(heard.filter((line) => /^(TOP|DELE)/.test(line))).toEqual(['TOP 1 0', 'TOP 2 0']);
});

it('has each letter once behind a virus scanner that marks them in their subjects as they are fetched', async () => {
  const { sync, set, stored, idOf } = await aPopAccount('scanned@x');
  const script = listing({ a: 'first' });
  // Changes the answer to RETR but not the one to TOP. The stored subject thus differs from the
  // one in the header that the server shows, and the letter must be recognised without it.
  script['RETR 1'] = script['RETR 1']!.replace('Subject: ', 'X-Scanned: yes\r\nSubject: [SPAM] ');
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true);
  const id = idOf('[SPAM] first');
  for (const isFast of [true, false]) expect(await counts(sync(isFast))).toEqual([0, 0, 0]);
  expect([idOf('[SPAM] first'), stored()]).toEqual([id, ['[SPAM] first']]);
  dataBase.setMessageIsLocal(id, true);
  await sync(false);
  expect(heard).toContain('DELE 1');
});

it('knows its letters under new ids, also when the connection breaks while it reads their headers', async () => {
  const { sync, set, stored, idOf, accountId, inbox } = await aPopAccount('renumbered@x');
  const script = listing({ a: 'first', b: 'second', c: 'deleted' });
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true);
  const known = idOf('first');
  const messagesToRemove = [{ id: idOf('deleted'), accountId, folderId: inbox, messageId: null }];
  await deleteMessageFromBasket({ accountId, folderId: inbox, messagesToRemove });
  const renumbered = listing({ d: 'first', e: 'second', f: 'deleted', g: 'new' });
  // The script closes the connection while the second header is read, so the sync fails before all
  // new ids are known. `deleted` is listed again too, as `f`.
  Object.assign(script, renumbered, { 'TOP 2 0': 'END' });
  expect((await sync(false)).result.status).toBe(false);
  Object.assign(script, renumbered);
  heard.length = 0;
  // The next run completes the work: `first` keeps its row, `deleted` stays away, and `new` is the
  // one letter received. The others are recognised by their headers, so RETR is sent for number 4
  // alone.
  expect(await counts(sync(false))).toEqual([1, 0, 1]);
  expect([idOf('first'), stored()]).toEqual([known, ['first', 'new', 'second']]);
  expect(heard.filter((line) => line.startsWith('RETR'))).toEqual(['RETR 4']);
});

it('fetches identical letters once to which the server gives one id', async () => {
  const { sync, set, stored } = await aPopAccount('twins@x');
  const script = listing({ a: 'twin', b: 'twin' });
  // UIDL now says `1 a` and `2 a`, while LIST still names two letters.
  const { server: scripted } = await serveScript('pop3', { ...script, UIDL: script.UIDL!.replace('b', 'a') });
  set({ imapPort: scripted.port });
  for (const isFast of [true, false]) await sync(isFast);
  expect(stored()).toEqual(['twin']);
});

it('gets the next letter of a machine that gives all of them one Message-ID, when another program has emptied the mailbox', async () => {
  const { sync, set, stored } = await aPopAccount('machine@x');
  // Both scans have one Message-ID and differ in subject and date, so `b` must not be taken for a
  // new id of the first scan.
  const scans = (id: string, day: number) =>
    listing({ [id]: `scan ${day}` }, () => `Message-ID: <scan@x>\r\nDate: ${day} Jan 2027 10:00:00 +0000`);
  const script = scans('a', 1);
  const { server: scripted } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true);
  Object.assign(script, scans('b', 2));
  // No listed letter is known, so `firstNew` is 0. The letter is announced all the same, because
  // the first sync has set the mod sequence of the inbox above 0.
  expect(await counts(sync(true))).toEqual([1, 0, 1]);
  expect(stored()).toEqual(['scan 1', 'scan 2']);
});

// A row lists the successive contents of the mailbox, subjects by id, after a first sync that has
// found `first`, `second` and `deleted`.
it.each<[string, readonly Readonly<Record<string, string>>[]]>([
  ['is emptied by another program', [{}, { c: 'new' }]],
  ['is emptied, and gives its ids to new letters', [{}, { a: 'new' }]],
  ['is empty for a while', [{}, { c: 'new' }, { a: 'first', b: 'second', c: 'new' }]],
  [
    'moves, and gets its letters later',
    [{}, { x: 'new' }, { x: 'new', y: 'first' }, { x: 'new', z: 'second' }],
  ],
  ['moves with some of its letters', [{ x: 'first' }, { x: 'first', y: 'new' }]],
  ['is emptied except for a letter that was deleted here', [{ d: 'deleted' }, { d: 'deleted', c: 'new' }]],
])('keeps each letter once when a mailbox %s', async (event, states) => {
  const { sync, set, stored, idOf, accountId, inbox } = await aPopAccount(`${event.length}event@x`);
  const script = listing({ a: 'first', b: 'second', d: 'deleted' });
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true);
  // The program takes the letter for deleted, but no DELE is sent for it. So a DELE among the
  // commands checked at the end would come from a sync.
  vi.spyOn(PopDeletions.prototype, 'remove').mockResolvedValue(true);
  const messagesToRemove = [{ id: idOf('deleted'), accountId, folderId: inbox, messageId: null }];
  await deleteMessageFromBasket({ accountId, folderId: inbox, messagesToRemove });
  for (const letters of states) {
    Object.assign(script, listing(letters));
    // Runs both kinds twice, because the second run starts from the ids that the first one has
    // stored.
    for (const isFast of [true, true, false, false])
      expect((await sync(isFast)).result).toMatchObject({ status: true, suberrors: [], messagesRemoved: 0 });
  }
  expect(stored()).toEqual(['first', 'new', 'second']);
  expect(heard.join()).not.toContain('DELE');
});

it('leaves a letter where a rule has put it while the user waited for the mailbox', async () => {
  const { sync, deliver, idOf, accountId, inbox } = await aPopAccount('ruled@x');
  const other = await anAccount('other@x');
  await deliver('wanted');
  await sync(true);
  // `begin` is kept before the spy replaces it. The mock holds for one call, so a `begin` within
  // the inner move goes to the real method.
  const [id, { begin }] = [idOf('wanted'), PopDeletions];
  vi.spyOn(PopDeletions, 'begin').mockImplementationOnce(async (account) => {
    const source = { previewIds: [id], sourceAccountId: accountId, sourceFolderId: inbox };
    const target = { targetAccountId: other.accountId, targetFolderId: other.folders.Archive };
    await moveMessagesToAnotherAccount({ ...source, ...target });
    return begin.call(PopDeletions, account);
  });
  const messagesToMove = [{ id, accountId, folderId: inbox, messageId: null }];
  const targetFolderId = dataBase.getFolderIdsByType({ Trash: true }, accountId)[0]!;
  const moved = await movingMessagesToFolders({ accountId, messagesToMove, targetFolderId });
  // The user's move must look the letter up again once it has the mailbox. It then reports that
  // the letter is elsewhere, and leaves it in the folder of the other account.
  expect(moved).toMatchObject({ suberrors: [{ text: /уже удалили или переместили/ }] });
  expect(dataBase.getPreviewById(id)).toMatchObject({ folderId: other.folders.Archive, localMessage: 0 });
});

it.each([
  ['none', {}],
  ['some', { 1: 'taken along' }],
])(
  'has each letter once after the account got another server with %s of them, and the first one again',
  async (name, taken) => {
    const { sync, set, stored, accountId } = await aPopAccount(`${name}@x`);
    const first = await serveScript('pop3', listing({ 1: 'left behind', 2: 'taken along' }));
    set({ imapPort: first.server.port });
    await sync(true);
    // Saves an edited profile instead of writing the columns by `set`, so that whatever the
    // program does when a server changes is part of the test.
    const changeServer = async (server: string, port: number) => {
      const [form] = fillAccountFromProfile([dataBase.getMailAccount(accountId)]);
      const connection = form!.mailAccountConnectionParams;
      const incoming = { ...connection.incoming, server, port: String(port) };
      const connectionParams = { ...form!, mailAccountConnectionParams: { ...connection, incoming } };
      await dataBase.saveMailConnProfQuery({ connectionParams, editMode: true });
    };
    // Both servers use the same ids.
    const script = listing({ ...taken, 2: 'new' });
    // Id 2 was `taken along` on the first server and is `new` here, so an id says nothing without
    // its server.
    const second = await serveScript('pop3', script);
    await changeServer('127.0.0.1', second.server.port);
    // `new` is fetched although its id was in use before. `taken along`, if it is here, is
    // recognised as stored, and the letters that this server does not list are not removed.
    expect((await sync(true)).result).toMatchObject({ messagesRecieved: 1, messagesRemoved: 0 });
    for (const _ of [1, 2]) expect(await counts(sync(false))).toEqual([0, 0, 0]);
    // Letters of the first server are still being moved to the second one.
    Object.assign(script, listing({ ...taken, 2: 'new', 3: 'left behind' }));
    // `left behind` now arrives as number 3 and is recognised as the letter stored from the first
    // server.
    for (const _ of [1, 2]) expect(await counts(sync(false))).toEqual([0, 0, 0]);
    await changeServer('localhost', first.server.port);
    // Back on the first server, its letters are neither fetched again nor removed, and `new`,
    // which it has never listed, stays too.
    for (const isFast of [true, false, false]) expect(await counts(sync(isFast))).toEqual([0, 0, 0]);
    expect(stored()).toEqual(['left behind', 'new', 'taken along']);
    expect([...first.heard, ...second.heard].join()).not.toContain('DELE');
  },
);

it('stores nothing more of a server that the account has just left', async () => {
  const { sync, set, stored, accountId } = await aPopAccount('left@x');
  const { server: scripted, heard } = await serveScript('pop3', listing({ a: 'first', b: 'second' }));
  set({ imapPort: scripted.port });
  const { fetchMessage } = POPSession.prototype;
  vi.spyOn(POPSession.prototype, 'fetchMessage').mockImplementation(async function (
    this: POPSession,
    ...given
  ) {
    const source = await fetchMessage.apply(this, given);
    // The account changes between fetching a letter and storing it. `fetchInTurn` then asks for no
    // more letters, and `store` drops those already fetched, since their ids would be taken for
    // ids of the new server.
    dataBase.run(`UPDATE MailAccount SET imapServer = '127.0.0.1' WHERE id = ?`, accountId);
    return source;
  });
  await sync(true);
  // Shows that a letter was fetched at all. Otherwise the empty store would prove nothing.
  expect(heard).toContain('RETR 2');
  expect(stored()).toEqual([]);
});

it('lets one session at a time into the mailbox: a run through many letters makes room, and the next one goes on', async () => {
  const { sync, set, stored, idOf, accountId, inbox } = await aPopAccount('one@x');
  const script = listing({ a: 'first' });
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true);
  const others = Array.from({ length: 100 }, (_, index) => [`b${index}`, `letter ${index}`] as const);
  Object.assign(script, listing({ a: 'first', ...Object.fromEntries(others) }));
  heard.length = 0;
  const run = sync(true);
  // The newest letter, number 101, is fetched first, so the run is now in the middle of its work
  // and holds the mailbox.
  await vi.waitFor(() => expect(heard).toContain('RETR 101'));
  const messagesToRemove = [{ id: idOf('first'), accountId, folderId: inbox, messageId: null }];
  expect(await deleteMessageFromBasket({ accountId, folderId: inbox, messagesToRemove })).toMatchObject({
    suberrors: [],
  });
  const first = await counts(run);
  // The run sees that the mailbox is wanted, postpones the rest and ends early.
  expect(first[0]).toBeLessThan(100);
  // The session of the sync ends before that of the deletion begins. Two overlapping ones would
  // give USER twice in a row.
  expect(heard.filter((line) => /^(USER|QUIT)/.test(line)).map((line) => line.slice(0, 4))).toEqual([
    'USER',
    'QUIT',
    'USER',
    'QUIT',
  ]);
  const rest = 100 - first[0]!;
  // The rest is older than the newest stored letter, yet a fast sync fetches and announces it,
  // because the ids were put into `putOff`. With 30 letters received before, it would be 70 here.
  expect(await counts(sync(true))).toEqual([rest, 0, rest]);
  // `first` is not among them: it was deleted, and does not return although the script still lists
  // it.
  expect(stored()).toHaveLength(100);
});

it('gets what is new also while it fetches thousands of old letters', async () => {
  const { sync, set, stored } = await aPopAccount('large@x');
  const old = Object.fromEntries(Array.from({ length: 60 }, (_, index) => [`a${index}`, `old ${index}`]));
  const script = { ...listing(old), 'RETR 50': '-ERR damaged' };
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true, 5);
  const begun = Date.now();
  // Once letter 40 is asked for, the clock jumps by 400 seconds, past `LONG_MS`, and the mailbox
  // gets a new letter. The run logs in again and finds it. The clock then stands still, so there
  // is no third login.
  vi.spyOn(Date, 'now').mockImplementation(() => {
    const isLong = heard.includes('RETR 40');
    if (isLong) Object.assign(script, listing({ ...old, b: 'new' }), { 'RETR 50': '-ERR damaged' });
    return begun + (isLong ? 400_000 : 0);
  });
  // Of the 60 old letters, 5 were stored before and one is damaged, which leaves 54. With `new`,
  // which alone is announced, that makes 55.
  expect((await sync(false)).result).toMatchObject({ messagesRecieved: 55, recievedInfo: [{}] });
  expect(stored()).toHaveLength(60);
  // The second session skips the damaged letter, because the run has noted it in `inVain`.
  expect(heard.filter((line) => line === 'RETR 50')).toHaveLength(1);
});

it('has come to its end, and not failed, when the server lets it in no second time so soon', async () => {
  const { sync, set, stored } = await aPopAccount('delay@x');
  const script = listing(Object.fromEntries(Array.from({ length: 9 }, (_, id) => [id, `old ${id}`])));
  const { server: scripted, heard } = await serveScript('pop3', script);
  set({ imapPort: scripted.port });
  await sync(true, 1);
  const begun = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => {
    const isLong = heard.includes('RETR 5');
    // The login is refused just when the run wants to continue in a second session. As the first
    // one has done its part, this counts as the end of the sync and not as an error.
    if (isLong) script.PASS = '-ERR [LOGIN-DELAY] minimum time between mail checks violation';
    return begun + (isLong ? 400_000 : 0);
  });
  const { result } = await sync(false);
  expect(result).toMatchObject({ status: true, suberrors: [] });
  // Letter 9 was stored before, and the run has gone back from 8 until the clock jumped at 5.
  // Letters 4 to 1 are left for the next full sync.
  expect(stored().length).toBeGreaterThan(1);
  delete script.PASS;
  vi.restoreAllMocks();
  await sync(false);
  expect(stored()).toHaveLength(9);
});

it('stays connected to the server while the letters to be deleted there are given to another one', async () => {
  const { set, accountId } = await aPopAccount('long@x');
  const { server: scripted, heard } = await serveScript('pop3', listing({ a: 'first' }));
  set({ imapPort: scripted.port });
  // Other timers stay real, because the connection to the scripted server may need them.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const deletions = await PopDeletions.begin(accountId);
  vi.advanceTimersByTime(45_000);
  await deletions.end();
  vi.advanceTimersByTime(45_000);
  vi.useRealTimers();
  // The NOOPs keep the waiting session alive. QUIT comes last, although the clock went on for
  // another 45 seconds after `end`.
  expect(heard.slice(-3)).toEqual(['NOOP', 'NOOP', 'QUIT']);
});

it('tells no failure to a user who moves a letter once more while the first time waits for the mailbox', async () => {
  const { sync, deliver, onServer, idOf, accountId, inbox } = await aPopAccount('twice@x');
  await deliver('moved');
  await sync(true);
  const targetFolderId = dataBase.getFoldersForAccount(accountId).find(({ name }) => name === 'Trash')!.id;
  const messagesToMove = [{ id: idOf('moved'), accountId, folderId: inbox, messageId: null }];
  const move = () => movingMessagesToFolders({ accountId, messagesToMove, targetFolderId });
  // The second move finds the letter already in the folder where it should go, so there is nothing
  // to report. Had it gone elsewhere, the user would be told.
  expect(await Promise.all([move(), move()])).toMatchObject([{ suberrors: [] }, { suberrors: [] }]);
  expect(await onServer()).toEqual([]);
});

it('keeps a second run off the mailbox, of whatever kind', async () => {
  const { sync, deliver, accountId } = await aPopAccount('turns@x');
  await deliver(1);
  const runs = await Promise.all([sync(false), sync(true), sync(false)]);
  // The runs start together and the first one gets the account. The others do not wait for it but
  // return at once without letters, whether they are fast or full.
  expect(runs.map(({ result }) => result.messagesRecieved)).toEqual([1, 0, 0]);
  expect(runs[1]!.logInfo!.text).toContain('not performed');
  // The flag must be down again, or later syncs of the account would be turned away too.
  expect(syncFlags.getSyncFlag(accountId, 'initial')).toBe(false);
});
