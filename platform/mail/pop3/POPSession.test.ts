/*
 * Tests the POP3 session against two kinds of server. A real Dovecot, filled over IMAP, shows that
 * letters survive the way there and back and that deletion works across sessions. Scripted servers
 * give single wrong, missing or broken answers, and the tests check which error the caller gets.
 * Each session has to connect and log in before any other command, which loggedIn does.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { IMAPSession } from '../imap/IMAPSession';
import { Dovecot } from '../test/dovecot';
import { closeScripted, serveScript, type Script } from '../test/scriptedServer';
import { POPSession } from './POPSession';

// Runs after failed tests too, so no scripted server outlives its test. Dovecot is stopped by the
// test that starts it.
afterEach(closeScripted);

/** Only for servers that do not respond: on a busy machine, other servers may need longer. */
const IMPATIENT = { connectMs: 300, greetingMs: 300, silenceMs: 300, acceptanceMs: 300 };

async function loggedIn(session: POPSession): Promise<POPSession> {
  await session.connect();
  await session.login();
  return session;
}

it('lists letters, gives them byte for byte, and deletes when the session ends well', async () => {
  const dovecot = await Dovecot.start();
  const folder = mkdtempSync(join(tmpdir(), 'pop-'));
  // POP3 adds a dot to lines that begin with one.
  const small = 'Message-ID: <1@x>\r\n\r\n.\r\n..\r\n.a\r\nконец без конца строки';
  // About 1.9 million bytes, enough for the session to return a file instead of a buffer.
  const large = `Message-ID: <2@x>\r\n\r\n${'.строка\r\n..\r\n'.repeat(100_000)}`;
  writeFileSync(join(folder, 'large.eml'), large);
  const imap = new IMAPSession(dovecot.server('anna@x'));
  await imap.appendMessageAsync('INBOX', { content: Buffer.from(small) }, 0);
  await imap.appendMessageAsync('INBOX', { file: join(folder, 'large.eml') }, 0);

  const session = await loggedIn(new POPSession(dovecot.server('anna@x', 'pop3')));
  await session.noop();
  const [first, second] = await session.fetchMessages();
  expect([first!.index, second!.index, first!.UID === second!.UID]).toEqual([1, 2, false]);
  expect(String(await session.fetchHeader(2))).toContain('2@x');
  const fetched = [await session.fetchMessage(first!, folder), await session.fetchMessage(second!, folder)];
  // POP3 sends whole lines, so a letter whose last line has no end comes back with a line break
  // added.
  expect(fetched[0]).toEqual({ content: Buffer.from(`${small}\r\n`) });
  // Comparing to true keeps a failure from printing a diff of the whole letter.
  expect(readFileSync((fetched[1] as { file: string }).file, 'utf8') === large).toBe(true);
  // There is no ninth letter. The refusal must leave the session usable, since the same one
  // deletes a letter next.
  await expect(session.fetchMessage({ index: 9, size: 1 }, folder)).rejects.toMatchObject({
    failure: 'refused',
  });
  await session.deleteMessage(1);
  await session.disconnect();
  const next = await loggedIn(new POPSession(dovecot.server('anna@x', 'pop3')));
  // The second letter has moved up to index 1 but kept its UID, so only the UID identifies a
  // letter across sessions.
  expect(await next.fetchMessages()).toMatchObject([{ index: 1, UID: second!.UID }]);
  await next.disconnect();
  await imap.disconnectAsync();
  await dovecot.stop();
});

const list = (session: POPSession) => session.fetchMessages();
const read = (session: POPSession) => session.fetchMessage({ index: 1, size: 1 }, tmpdir());

// The script replaces the answers to single commands. The word "lock" alone decides nothing: a
// locked maildrop is busy, while a locked account is a failed login.
it.each<[string, Script, (session: POPSession) => Promise<unknown>, object]>([
  ['does not greet', { GREETING: 'SILENCE' }, list, { status: 1 }],
  ['is busy', { GREETING: '-ERR busy' }, list, { status: 1 }],
  ['does not answer a login', { PASS: 'SILENCE' }, list, { status: 1 }],
  ['refuses the login', { PASS: '-ERR wrong' }, list, { status: 5 }],
  ['lets nobody in without TLS', { USER: '-ERR use STLS first' }, list, { failure: 'needsTls' }],
  ['has the mailbox open elsewhere', { PASS: '-ERR [IN-USE] locked' }, list, { status: 1 }],
  ['says so without a code', { PASS: '-ERR Unable to lock maildrop' }, list, { failure: 'busy' }],
  ['has locked the account', { PASS: '-ERR Login failed, cannot enter: locked' }, list, { status: 5 }],
  ['lists fewer letters than it has', { STAT: '+OK 2 20' }, list, { failure: 'refused' }],
  ['stops in the middle of a letter', { RETR: '+OK\r\nSubject: only the beginning' }, read, { status: 1 }],
  ['ends every line but the last', { RETR: '+OK\r\nSubject: x\r\n.' }, read, {}],
])('a server that %s', async (_, script, work, failure) => {
  const { server } = await serveScript('pop3', script);
  // Cases with status 1 may have to wait for a server that says nothing, so they get the short
  // time limits; the others keep the defaults.
  const mayBeSilent = 'status' in failure && failure.status === 1;
  const done = loggedIn(new POPSession(server, mayBeSilent ? IMPATIENT : undefined)).then(work);
  // The empty object marks the case that must succeed: no line break follows the final dot, yet
  // the letter is complete.
  if ('status' in failure || 'failure' in failure) await expect(done).rejects.toMatchObject(failure);
  else expect(await done).toEqual({ content: Buffer.from('Subject: x\r\n') });
});

it('asks for TLS where it is wanted, and says that there is none', async () => {
  const { server, heard } = await serveScript('pop3', { STLS: '-ERR what' });
  const session = new POPSession({ ...server, connectionType: 'ConnectionTypeStartTLS' });
  await expect(loggedIn(session)).rejects.toMatchObject({ status: 2 });
  // Nothing was sent after the refused STLS, so neither the user name nor the password went out
  // unencrypted.
  expect(heard).toEqual(['STLS']);
});

it('says when the server has not confirmed what was to be deleted', async () => {
  const { server } = await serveScript('pop3', { QUIT: 'END' });
  const session = await loggedIn(new POPSession(server));
  await session.deleteMessage(1);
  // A POP3 server removes marked letters only at QUIT. deleteMessage has already succeeded by
  // then, so disconnect is the only place where the missing confirmation can be reported.
  await expect(session.disconnect()).rejects.toMatchObject({ status: 1 });
});
