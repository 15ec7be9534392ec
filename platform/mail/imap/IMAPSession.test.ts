/*
 * Tests `IMAPSession` against three kinds of server. Dovecot shows the effect on real mailboxes,
 * with all its extensions and with bare IMAP4rev1. Scripted servers give fixed replies, for
 * refusals, silence and broken connections, and record in `heard` the lines they receive.
 * `LabelService` covers servers with their own folder names. Many tests open a second session on
 * the same mailbox, which plays another program that changes letters in between.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { Dovecot } from '../test/dovecot';
import { withCrlf } from '../mime/crlf';
import { LabelService } from '../test/labelService';
import { closeScripted, serveScript, type Script } from '../test/scriptedServer';
import { decodeFolderPath, encodeFolderPath } from './folderPath';
import { IMAPSession } from './IMAPSession';
import type { FetchedLetter } from './types';

/**
 * Each flag is one bit, so they are combined with `|`: 1 and 64 together give 65.
 */
const [SEEN, FLAGGED, DELETED, FORWARDED] = [1, 4, 8, 64];
/**
 * The four line breaks are bare LF. The server stores them as CRLF, so a stored letter is four
 * bytes longer than this content.
 */
const letter = (id: string, text = 'Привет') => ({
  content: Buffer.from(`Message-ID: <${id}>\nSubject: x\n\n${text}\n`),
});

afterEach(closeScripted);

describe.each([
  ['with all extensions', undefined],
  ['of the oldest kind', 'IMAP4rev1'],
])('a server %s', (_, capabilities) => {
  let dovecot: Dovecot;
  // The tests of a group share one server, so each takes a user of its own. Its mailbox starts
  // empty, and the UIDs begin at 1.
  beforeAll(async () => void (dovecot = await Dovecot.start({ capabilities })));
  afterAll(() => dovecot.stop());

  it('keeps letters with their flags, finds them, moves and deletes one and no other', async () => {
    const session = new IMAPSession(dovecot.server('anna@x'));
    const other = new IMAPSession(dovecot.server('anna@x'));
    expect(await session.fetchAllFoldersAsync()).toEqual([
      { path: 'INBOX', flags: 16 },
      { path: 'Sent', flags: 32 },
      { path: 'Drafts', flags: 512 },
      { path: 'Trash', flags: 256 },
    ]);
    const folder = '&BCEERwQ1BEIEMA-';
    await session.createSpecialFolder(folder, 0);
    // `33@x` contains `3@x`, and an IMAP header search also matches parts of a text. The search
    // for `3@x` below must still give UID 3 alone.
    for (const id of ['1@x', '2@x', '3@x', '33@x']) {
      await session.appendMessageAsync(folder, letter(id), SEEN | FORWARDED | DELETED);
    }
    const { uidNext, keptFlags } = await session.folderStatusAsync(folder);
    // Four letters were added, so the next UID is 5. 511 has the nine lowest bits set, which means
    // that the folder keeps all those flags.
    expect([uidNext, keptFlags]).toEqual([5, 511]);
    // DELETED was passed to the append as well but is not stored. A letter with that mark could
    // vanish at the next expunge.
    expect(await session.fetchMessagesByUIDAsync(folder, 4, 9)).toEqual([
      { uid: 4, flags: SEEN | FORWARDED },
    ]);
    expect(await session.fetchMessagesByUIDAsync(folder, 5, 9)).toEqual([]);
    const found = await session.findMessagesAsync(folder, '3@x', 0);
    expect(found).toMatchObject([
      { uid: 3, messageId: '3@x', size: Buffer.byteLength(letter('3@x').content) + 4 },
    ]);

    // Letters that another session adds are found at once.
    await other.appendMessageAsync(folder, letter('5@x'), 0);
    expect(await session.findMessagesAsync(folder, '5@x', 0)).toMatchObject([{ uid: 5 }]);
    await other.deleteMessageAsync(folder, 5);

    // Another program has only flagged this letter as \Deleted, so it must stay.
    await other.storeFlagsByUIDAsync(folder, 1, 'StoreFlagsKindAdd', DELETED | FLAGGED);
    await session.deleteMessageAsync(folder, 2);
    // Deleting a letter that is already gone succeeds, so a deletion can be repeated. Reading or
    // flagging such a letter fails with `gone`, as checked below.
    await session.deleteMessageAsync(folder, 2);
    // The UID returned is the new one in `Trash`, where this is the first letter, and not the old
    // 3.
    expect(await session.moveMessagesAsync(folder, 3, 'Trash')).toMatchObject({ uid: 1 });
    expect(await session.fetchMessagesByUIDAsync(folder, 1, 9)).toEqual([
      { uid: 1, flags: SEEN | FORWARDED | DELETED | FLAGGED },
      { uid: 4, flags: SEEN | FORWARDED },
    ]);
    expect(await session.findMessagesAsync('Trash', '3@x', 0)).toMatchObject([
      { uid: 1, flags: SEEN | FORWARDED },
    ]);
    for (const gone of [
      session.storeFlagsByUIDAsync(folder, 2, 'StoreFlagsKindSet', SEEN),
      session.fetchMessageByUIDAsync(folder, 2),
    ])
      await expect(gone).rejects.toMatchObject({ failure: 'gone', status: 1 });
    await Promise.all([session.disconnectAsync(), other.disconnectAsync()]);
    // The server still runs, so this shows that a disconnected session does not connect again by
    // itself.
    await expect(session.folderStatusAsync(folder)).rejects.toMatchObject({ status: 1 });
  });

  it('finds letters that cannot be searched for by their Message-ID', async () => {
    const session = new IMAPSession(dovecot.server('vera@x'));
    // Non-ASCII letters, a space, a quote and an empty value. `a b@x` and `a"b@x` are equally
    // long, so their letters have the same size and only the Message-ID tells them apart.
    const ids = ['1@x', 'дом@x', 'a b@x', 'a"b@x', ''];
    for (const id of ids) await session.appendMessageAsync('INBOX', letter(id, `Привет ${id}`), 0);
    await session.folderStatusAsync('INBOX');
    const shown = await session.identifyManyAsync('INBOX', [1, 2, 3, 4, 5]);
    for (const { uid, messageId, size } of shown)
      expect(await session.findMessagesAsync('INBOX', messageId, size)).toMatchObject([{ uid }]);
    // Compared as sets, because the order of the results does not matter.
    expect(new Set(await session.findManyAsync('INBOX', shown))).toEqual(new Set(shown));
    await session.disconnectAsync();
  });

  it('deletes no other letter when two sessions delete in one folder at once', async () => {
    const [session, other] = [dovecot.server('gleb@x'), dovecot.server('gleb@x')].map(
      (server) => new IMAPSession(server),
    ) as [IMAPSession, IMAPSession];
    const uids = Array.from({ length: 21 }, (_, index) => index + 1);
    for (const uid of uids) await session.appendMessageAsync('INBOX', letter(`${uid}@x`), 0);
    // Letter 21 plays one that another program has marked but not yet removed.
    await session.storeFlagsByUIDAsync('INBOX', 21, 'StoreFlagsKindAdd', DELETED);
    // One session deletes the ten odd UIDs and the other the ten even ones. Without UIDPLUS, there
    // is only a plain EXPUNGE, which removes all marked letters of the folder, so the sessions
    // could remove letter 21 or disturb each other's marks.
    await Promise.all(
      uids.slice(0, 20).map((uid) => (uid % 2 ? session : other).deleteMessageAsync('INBOX', uid)),
    );
    await session.folderStatusAsync('INBOX');
    expect(await session.fetchMessagesByUIDAsync('INBOX', 1, 99)).toEqual([{ uid: 21, flags: DELETED }]);
    await Promise.all([session.disconnectAsync(), other.disconnectAsync()]);
  });

  it('gives many letters at once and large ones as files, with other commands in between', async () => {
    const session = new IMAPSession(dovecot.server('boris@x'));
    const folder = mkdtempSync(join(tmpdir(), 'large-'));
    // A line takes 13 bytes in UTF-8, so the text has 2,600,000 bytes, enough for the session to
    // deliver it as a file instead of a buffer.
    const large = letter('large@x', 'строка\n'.repeat(200_000));
    const file = join(folder, 'large.eml');
    writeFileSync(file, large.content);
    const uids: number[] = [];
    for (const source of [letter('1@x'), { file }, letter('2@x'), letter('3@x')])
      uids.push((await session.appendMessageAsync('INBOX', source, SEEN, new Date(0))).uid);
    expect(uids).toEqual([1, 2, 3, 4]);
    await session.folderStatusAsync('INBOX');
    // UID 3 is still asked for below. A letter that has disappeared is skipped and does not end
    // the loop.
    await session.deleteMessageAsync('INBOX', 3);
    const letters: FetchedLetter[] = [];
    for await (const fetched of session.fetchLetters('INBOX', [1, 2, 3, 4], folder)) {
      // This command runs while the loop is still fetching. If `fetchLetters` kept the session to
      // itself between two letters, the loop would wait forever.
      await session.storeFlagsByUIDAsync('INBOX', fetched.uid, 'StoreFlagsKindAdd', FLAGGED);
      letters.push(fetched);
    }
    expect(letters.map(({ uid }) => uid)).toEqual([1, 2, 4]);
    const [first, second] = letters;
    expect(first).toMatchObject({ content: Buffer.from(withCrlf(letter('1@x').content)) });
    expect(readFileSync((second as { file: string }).file).equals(withCrlf(large.content))).toBe(true);
    await session.disconnectAsync();
  });
});

it('tells what has changed since a MODSEQ, also a letter that was moved away', async () => {
  const dovecot = await Dovecot.start();
  const session = new IMAPSession(dovecot.server('anna@x'));
  for (const id of ['1@x', '2@x', '3@x']) await session.appendMessageAsync('INBOX', letter(id), 0);
  // Taken before the other session changes anything, so it marks the point from which changes are
  // reported.
  const { highestModSeqValue } = await session.folderStatusAsync('INBOX');
  expect([session.isQResyncEnabled, session.isDisconnected]).toEqual([true, false]);
  const other = new IMAPSession(dovecot.server('anna@x'));
  await other.storeFlagsByUIDAsync('INBOX', 1, 'StoreFlagsKindSet', SEEN);
  await other.moveMessagesAsync('INBOX', 2, 'Trash');
  await other.appendMessageAsync('INBOX', letter('4@x'), 0);
  await session.folderStatusAsync('INBOX');
  // Letter 3 has not changed and is missing here. Letter 2 was moved, which the source folder can
  // only report as vanished.
  expect(await session.syncMessagesByUIDAsync('INBOX', highestModSeqValue)).toEqual({
    modifiedOrAddedMessages: [
      { uid: 1, flags: SEEN },
      { uid: 4, flags: 0 },
    ],
    vanishedMessages: [2],
  });
  // From 0, all letters still in the folder are listed: 1, 3 and 4.
  const all = await session.syncMessagesByUIDAsync('INBOX', 0n);
  expect(all.modifiedOrAddedMessages).toHaveLength(3);
  await Promise.all([session.disconnectAsync(), other.disconnectAsync()]);
  await dovecot.stop();
});

it('gives a folder no command after it was numbered anew, until its state is asked for', async () => {
  const opened = (uidValidity: number) =>
    `* 1 EXISTS\r\n* OK [UIDVALIDITY ${uidValidity}] ok\r\n* OK [UIDNEXT 2] ok`;
  // The server reads this object for each command, so a changed entry applies from the next
  // command on.
  const script: Record<string, string> = { SELECT: opened(7) };
  const { server, heard } = await serveScript('imap', script);
  const session = new IMAPSession(server);
  await session.folderStatusAsync('INBOX');
  script.SELECT = opened(8);
  // Opening another folder makes the session leave `INBOX`. `mark` then has to select it again and
  // meets UIDVALIDITY 8 instead of the 7 it knows.
  await session.folderStatusAsync('Sent');
  const mark = () => session.storeFlagsByUIDAsync('INBOX', 1, 'StoreFlagsKindAdd', SEEN);
  await expect(mark()).rejects.toMatchObject({ failure: 'renumbered' });
  // The failure must come before any STORE is sent, because UID 1 may now belong to another
  // letter.
  expect(heard.join('\n')).not.toContain('STORE');
  // Asking for the state accepts the new number, and the caller learns that its stored UIDs are
  // invalid.
  expect(await session.folderStatusAsync('INBOX')).toMatchObject({ uidValidity: 8 });
});

it('takes what the server tells of other letters in between for no answer', async () => {
  // `{19}` is the byte count of the literal: 17 for the header line and two for its line break.
  const asked =
    '* 1 FETCH (UID 1 RFC822.SIZE 7 FLAGS () BODY[HEADER.FIELDS (MESSAGE-ID)] {19}\r\nMessage-ID: <1@x>\r\n)';
  // Servers may send such lines at any time. The first has no UID and concerns another letter; the
  // second repeats UID 1 with nothing but flags and must not replace the complete answer.
  const news = '* 2 FETCH (FLAGS (\\Seen))\r\n* 1 FETCH (UID 1 FLAGS (\\Seen))';
  const script = { 'UID FETCH': `${asked}\r\n${news}` };
  const { server } = await serveScript('imap', script);
  const session = new IMAPSession(server);
  expect(await session.identifyManyAsync('INBOX', [1])).toMatchObject([
    { uid: 1, messageId: '1@x', size: 7 },
  ]);
  script['UID FETCH'] = `* 1 FETCH (UID 1 RFC822.SIZE 7 BODY[] {7}\r\nLetter.)\r\n${news}`;
  const letters: FetchedLetter[] = [];
  for await (const fetched of session.fetchLetters('INBOX', [1], '')) letters.push(fetched);
  expect(letters).toEqual([{ uid: 1, content: Buffer.from('Letter.') }]);
});

it('asks for few letters at first, so that they appear soon over a slow connection', async () => {
  // Each letter claims 50,000 bytes, although its literal holds just one.
  const given = [1, 2, 3].map((uid) => `* ${uid} FETCH (UID ${uid} RFC822.SIZE 50000 BODY[] {1}\r\nx)`);
  const { server, heard } = await serveScript('imap', { 'UID FETCH': given.join('\r\n') });
  // The empty loop is needed: a generator does nothing until its values are requested.
  for await (const _ of new IMAPSession(server).fetchLetters('INBOX', [3, 2, 1], ''));
  // Only requests for a BODY count. There is one for each letter, in the order of the given UIDs,
  // so the first letter does not have to wait for the others.
  expect(heard.flatMap((line) => /UID FETCH (\S+) .*BODY/.exec(line)?.[1] ?? [])).toEqual(['3', '2', '1']);
});

// The three ways in which a deletion stops halfway: UID EXPUNGE is refused; without UIDPLUS, the
// search for letters that are already marked is refused; or that search finds 1 and 2, and then
// EXPUNGE is refused.
it.each([
  ['UIDPLUS', { 'UID EXPUNGE': 'NO not now' }],
  ['', { 'UID SEARCH': 'NO not now' }],
  ['', { EXPUNGE: 'NO not now', 'UID SEARCH': '* SEARCH 1 2' }],
])('leaves no marks behind, and none away, when a server does not delete: %s %o', async (extra, refusal) => {
  const CAPABILITY = `* CAPABILITY IMAP4rev1 ${extra}`.trim();
  const { server, heard } = await serveScript('imap', { CAPABILITY, ...refusal });
  const deleted = new IMAPSession(server).deleteMessageAsync('INBOX', 1);
  await expect(deleted).rejects.toMatchObject({ failure: 'refused' });
  // A later STORE for the same UID replaces the earlier sign, so the map ends with the last change
  // made to each letter.
  const marks = new Map<string, string>();
  for (const line of heard) {
    const [, uid, sign] = /STORE (\d) (.)/.exec(line) ?? [];
    if (uid) marks.set(uid, sign!);
  }
  // Letter 1 must lose the mark that the session gave it. Letter 2 was marked before, so its mark
  // is taken away to protect it from EXPUNGE and has to be put back at the end.
  expect(Object.fromEntries(marks)).toEqual('EXPUNGE' in refusal ? { 1: '-', 2: '+' } : { 1: '-' });
  // A plain EXPUNGE removes every marked letter, so it may be sent only after the search has shown
  // which others are marked. In the first two cases it must not serve as a substitute.
  expect(heard.some((line) => line.endsWith(' EXPUNGE'))).toBe('EXPUNGE' in refusal);
});

const log = (session: IMAPSession) => session.loginIfNeededAsync();
const status = (session: IMAPSession) => session.folderStatusAsync('INBOX');
const read = (session: IMAPSession) => session.fetchMessageByUIDAsync('INBOX', 1);
const find = (session: IMAPSession) => session.findMessagesAsync('INBOX', '1@x', 1);
/**
 * The literal announces 100 bytes, but far fewer follow, so the session keeps waiting for the rest
 * until its time limit ends the command.
 */
const SHORT = '* 1 FETCH (UID 1 BODY[] {100}\r\nSubject: only the beginning';
/** Only for servers that do not respond: on a busy machine, other servers may need longer. */
const IMPATIENT = { connectMs: 300, greetingMs: 300, silenceMs: 300, acceptanceMs: 300 };

// Each row has the end of the test name, the replies that differ from the normal script, the call
// to make and the expected fields of the error.
it.each<[string, Script, (session: IMAPSession) => Promise<unknown>, Record<string, unknown>]>([
  ['does not greet', { GREETING: 'SILENCE' }, log, { status: 1 }],
  ['does not answer a login', { LOGIN: 'SILENCE' }, log, { status: 1 }],
  ['does not open a folder', { SELECT: 'SILENCE' }, status, { status: 1 }],
  ['stops in the middle of a letter', { 'UID FETCH': SHORT }, read, { status: 1 }],
  ['breaks off in a letter', { 'UID FETCH': 'END' }, read, { status: 1 }],
  ['breaks off before a search', { NOOP: 'END' }, find, { failure: 'connection' }],
  ['refuses the login', { LOGIN: 'NO [AUTHENTICATIONFAILED] no' }, log, { status: 5 }],
  ['cannot check logins now', { LOGIN: 'NO [UNAVAILABLE] later' }, log, { failure: 'busy' }],
  [
    'has too many sessions',
    { LOGIN: 'NO [ALERT] Too many simultaneous connections' },
    log,
    { failure: 'busy' },
  ],
  ...['GREETING', 'LOGIN'].map((command): [string, Script, typeof log, Record<string, unknown>] => [
    `says so and hangs up, ${command}`,
    { [command]: '* BYE Too many connections' },
    log,
    { failure: 'busy', message: /localhost: Too many connections/ },
  ]),
  ['refuses for either reason', { LOGIN: 'NO invalid credentials or IMAP is disabled' }, log, { status: 5 }],
  [
    'lets nobody in without TLS',
    { CAPABILITY: '* CAPABILITY IMAP4rev1 STARTTLS LOGINDISABLED' },
    log,
    { failure: 'needsTls' },
  ],
  [
    'says that it wants TLS',
    { LOGIN: 'NO [PRIVACYREQUIRED] Plaintext authentication disallowed' },
    log,
    { failure: 'needsTls' },
  ],
  ['has IMAP switched off', { LOGIN: 'NO IMAP access is disabled for this mailbox' }, log, { status: 6 }],
  [
    'refuses a folder',
    { SELECT: 'NO [SERVERBUG] broken' },
    status,
    { failure: 'refused', message: /broken/ },
  ],
  ['gives no letter', { 'UID FETCH': 'NO damaged' }, read, { failure: 'refused' }],
  [
    'lists no inbox',
    { LIST: '* LIST () "/" Sent' },
    (session) => session.fetchAllFoldersAsync(),
    { failure: 'refused' },
  ],
  [
    'refuses a search',
    { 'UID SEARCH': 'BAD what' },
    (session) => session.findMessagesAsync('INBOX', '1@x', 0),
    { failure: 'refused' },
  ],
  [
    'refuses to move',
    { 'UID COPY': 'NO [OVERQUOTA] full' },
    (session) => session.moveMessagesAsync('INBOX', 1, 'Trash'),
    { failure: 'refused' },
  ],
  [
    'refuses to mark',
    { 'UID STORE': 'NO read-only' },
    (session) => session.deleteMessageAsync('INBOX', 1),
    { failure: 'refused' },
  ],
])('fails at once, and lets nothing hang, with a server that %s', async (_, script, work, failure) => {
  const { server } = await serveScript('imap', script);
  // Rows that expect status 1 get the short limits, since most of these servers fall silent. The
  // others answer, so they keep the default limits and do not fail by chance on a slow machine.
  const session = new IMAPSession(server, failure.status === 1 ? IMPATIENT : undefined);
  // `toMatchObject` would compare a regular expression with the message as a value, so the pattern
  // is checked separately by `toThrow`.
  const { message, ...rest } = failure;
  await expect(work(session)).rejects.toMatchObject(rest);
  // This runs the same call again on the same session, so a second attempt after a failure must
  // also end with the same message.
  if (message) await expect(work(session)).rejects.toThrow(message as RegExp);
  // Disconnecting has to finish without an error, even if the connection is already broken.
  await session.disconnectAsync();
});

// A name counts at the top level or below `INBOX`, but not in another folder: `Clients/Junk` gets
// 0. In the second row the server marks `Outgoing` as the folder for sent letters, so `Sent` gets
// 0. `Trash` is still recognized by its name, but `Archive` is not.
it.each([
  ['() Sent, () Trash, () Archive, () INBOX/Drafts, () Clients/Junk', [32, 256, 4096, 512, 0]],
  ['(\\Sent) Outgoing, () Sent, () Trash, () Archive', [32, 0, 256, 0]],
])('goes by the names of folders whose purpose the server does not mark: %s', async (folders, flags) => {
  // Only the first space is replaced, so `() Sent` becomes `* LIST () "/" Sent`. `INBOX` is added
  // because a list without it is refused.
  const LIST = ['() INBOX', ...folders.split(', ')].map((one) => `* LIST ${one.replace(' ', ' "/" ')}`);
  const CAPABILITY = '* CAPABILITY IMAP4rev1 SPECIAL-USE';
  const { server } = await serveScript('imap', { CAPABILITY, LIST: LIST.join('\r\n') });
  const listed = await new IMAPSession(server).fetchAllFoldersAsync();
  const byPath = new Map(listed.map((folder) => [folder.path, folder.flags]));
  expect(folders.split(', ').map((one) => byPath.get(one.split(' ')[1]!))).toEqual(flags);
});

it.each([true, false])(
  'calls folders what their server calls them, with names in UTF-8: %s',
  async (utf8) => {
    const service = await LabelService.start({ utf8 });
    const session = new IMAPSession(service.login);
    const paths = (await session.fetchAllFoldersAsync()).map(({ path }) => decodeFolderPath(path));
    expect(new Set(paths)).toEqual(new Set(service.folders.keys()));
    // Callers pass the encoded form whether or not the server uses UTF-8. The `&` matters because
    // it begins an encoded section in IMAP folder names and must itself be escaped.
    const [contracts, bills] = ['Договоры', 'Счета & акты'].map(encodeFolderPath) as [string, string];
    await session.createSpecialFolder(bills, 0);
    const { uid } = await session.appendMessageAsync(contracts, letter('1@x'), 0);
    expect(await session.moveMessagesAsync(contracts, uid, bills)).toMatchObject({ uidValidity: 1 });
    const file = join(mkdtempSync(join(tmpdir(), 'names-')), 'letter.eml');
    writeFileSync(file, letter('2@x').content);
    // A letter from a file is tried too, so that both kinds of source are known to reach the right
    // folder.
    await session.appendMessageAsync(contracts, { file }, 0);
    expect(service.placesOf('1@x')[0]).toContain('Счета & акты');
    expect(service.placesOf('2@x')[0]).toContain('Договоры');
    const listed = await session.fetchAllFoldersAsync();
    // The path is used exactly as the server listed it. Even this plain ASCII name contains `&`,
    // so encoding it twice or not at all would miss the folder.
    const research = listed.find(({ path }) => decodeFolderPath(path) === 'R&D')!.path;
    await session.appendMessageAsync(research, letter('3@x'), 0);
    await session.folderStatusAsync(research);
    expect(await session.findMessagesAsync(research, '3@x', 0)).toHaveLength(1);
    await session.disconnectAsync();
    service.stop();
  },
);

it('asks for TLS where it is wanted, and says that there is none', async () => {
  const { server, heard } = await serveScript('imap');
  const session = new IMAPSession({ ...server, connectionType: 'ConnectionTypeStartTLS' });
  // The scripted server does not offer STARTTLS. The session must give up with `noTls` instead of
  // logging in over the open connection.
  await expect(session.loginIfNeededAsync()).rejects.toMatchObject({ status: 2 });
  const direct = new IMAPSession({ ...server, connectionType: 'ConnectionTypeTLS' });
  // Here the session begins with a TLS handshake, which a plain server cannot answer, so the
  // message points the user to the port and the encryption setting.
  await expect(direct.loginIfNeededAsync()).rejects.toThrow(/проверьте порт и шифрование/);
  expect(heard.join()).not.toContain('secret');
});

it('asks for a folder with its purpose, and says when the server refuses', async () => {
  const script: Record<string, string> = { CAPABILITY: '* CAPABILITY IMAP4rev1 CREATE-SPECIAL-USE' };
  const { server, heard } = await serveScript('imap', script);
  const session = new IMAPSession(server);
  // 4096 is sent as the purpose `\Archive`, since the server announces CREATE-SPECIAL-USE.
  await session.createSpecialFolder('Archive', 4096);
  expect(session.capabilityCreateSpecialUse).toBe(true);
  expect(heard.filter((line) => line.includes('CREATE'))).toEqual([
    expect.stringMatching(/^\w+ CREATE Archive \(USE \(\\Archive\)\)$/),
  ]);
  script.CREATE = 'NO [USEATTR] not here';
  await expect(session.createSpecialFolder('Junk', 1024)).rejects.toMatchObject({ failure: 'refused' });
});
