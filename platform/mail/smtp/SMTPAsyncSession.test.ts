/*
 * Runs whole sessions against local servers and checks what arrives or how the send is rejected.
 * Two kinds of server are used: `startSmtp` collects the letters it accepts in `letters`, while
 * `serveScript` gives a fixed reply to a named command and keeps what the client said in `heard`.
 * A test builds a session for the server's settings, sends one small letter and compares the
 * outcome. Failures are recognised by the `status` or `failure` of the rejection, so both belong
 * to what callers can rely on.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { DEFAULT_MAIL_TIMEOUTS } from '../connection/MailServer';
import { closeScripted, serveScript, type Script } from '../test/scriptedServer';
import { startSmtp } from '../test/smtpServer';
import { SMTPAsyncSession } from './SMTPAsyncSession';

afterEach(closeScripted);

/** Only for servers that do not respond: on a busy machine, other servers may need longer. */
const IMPATIENT = { connectMs: 300, greetingMs: 300, silenceMs: 300, acceptanceMs: 300 };
/**
 * The line that begins with a dot must have the dot doubled on the way and restored by the server.
 * The Cyrillic words make 39 bytes out of 29 characters, so a size or copy counted in characters
 * would show.
 */
const LETTER = 'Subject: x\r\n\r\n.точка\r\nконец\r\n';
const content = Buffer.from(LETTER);

it('sends a letter byte for byte, from memory or from a file', async () => {
  const smtp = await startSmtp();
  const session = new SMTPAsyncSession(smtp.server('anna@x'));
  const file = join(mkdtempSync(join(tmpdir(), 'smtp-')), 'letter.eml');
  writeFileSync(file, content);
  await session.sendMessageOperation('anna@x', ['boris@x', 'вера@пример.рф'], { content }, false);
  // The same session can send again, because each call opens a connection of its own. Asking for a
  // delivery report must not change the letter.
  await session.sendMessageOperation('anna@x', ['boris@x'], { file }, true);
  expect(smtp.letters).toMatchObject([
    { from: 'anna@x', to: ['boris@x', 'вера@пример.рф'], source: content },
    { from: 'anna@x', to: ['boris@x'], source: content },
  ]);
  await smtp.stop();
});

it('sends without a login where the server knows none', async () => {
  // The greeting offers neither AUTH nor STARTTLS, so `connect` returns before the login. If it
  // tried one, the 503 would make the send fail.
  const { server, heard } = await serveScript('smtp', { EHLO: '250 localhost', AUTH: '503 5.5.1 no' });
  await new SMTPAsyncSession(server).sendMessageOperation('anna@x', ['boris@x'], { content }, false);
  // The lone dot ends the letter, so hearing it shows that the letter was sent to its end.
  expect(heard).toContain('.');
  expect(heard.join()).not.toContain('AUTH');
});

it('sends to all recipients or to none', async () => {
  const smtp = await startSmtp({ refused: 'nobody@x' });
  const session = new SMTPAsyncSession(smtp.server('anna@x'));
  const sent = session.sendMessageOperation('anna@x', ['boris@x', 'nobody@x'], { content }, false);
  await expect(sent).rejects.toMatchObject({ status: 30, message: expect.stringMatching(/nobody@x/) });
  // `boris@x` was accepted, but `bodyFor` throws before its first byte because `rejectedErrors` is
  // not empty.
  expect(smtp.letters).toEqual([]);
  await smtp.stop();
});

// The refusals reach the error by different ways: `bodyFor` throws them if somebody was accepted,
// the library reports them if nobody was, and after a hang-up `sendMessageOperation` takes them
// from the envelope.
it.each([
  ['also takes it for somebody', ['boris@x', 'later@x', 'nobody@x', 'gone@x']],
  ['takes it for nobody', ['nobody@x', 'later@x', 'gone@x']],
  ['hangs up before the last one', ['nobody@x', 'later@x', 'gone@x', 'last@x']],
])('names all recipients that a server refuses for good or for now when it %s', async (_, recipients) => {
  const { server } = await serveScript('smtp', {
    'RCPT TO:<later@x>': '452 4.2.2 mailbox full',
    'RCPT TO:<nobody@x>': '550 5.1.1 no such user',
    'RCPT TO:<gone@x>': '550 5.1.6 has moved',
    'RCPT TO:<last@x>': 'END',
  });
  const sent = new SMTPAsyncSession(server).sendMessageOperation('anna@x', recipients, { content }, false);
  await expect(sent).rejects.toMatchObject({
    failure: 'notSent',
    message: expect.stringMatching(/(?=.*later@x: 452)(?=.*nobody@x: 550)(?=.*gone@x: 550 5.1.6 has moved)/),
  });
});

it('says that there are too many recipients, not that the server takes the letter later', async () => {
  // Both replies are 452, and only 4.5.3 tells of too many recipients. It comes second, so the
  // first refusal must not decide.
  const { server } = await serveScript('smtp', {
    'RCPT TO:<a@x>': '452 4.2.2 mailbox full',
    'RCPT TO:<b@x>': '452 4.5.3 Error: too many recipients',
  });
  const sent = new SMTPAsyncSession(server).sendMessageOperation(
    'anna@x',
    ['a@x', 'b@x'],
    { content },
    false,
  );
  await expect(sent).rejects.toMatchObject({ failure: 'tooMany' });
});

// The reply code alone does not decide the status: 552 gives 27 after MAIL, 30 after RCPT and 26
// after the final dot. With `SIZE 10` the library itself refuses the 39 bytes.
it.each<[string, Script, number]>([
  ['does not greet', { GREETING: 'SILENCE' }, 1],
  ['does not answer a login', { AUTH: 'SILENCE' }, 1],
  ['refuses the login', { AUTH: '535 5.7.8 no' }, 5],
  ['wants TLS before the login', { AUTH: '538 5.7.11 Encryption required' }, 1],
  ['offers a login only after TLS', { EHLO: '250-localhost\r\n250 STARTTLS', AUTH: '503 5.5.1 no' }, 1],
  ['knows no logins and wants one', { EHLO: '250 localhost', MAIL: '530 5.7.0 who are you' }, 5],
  ['refuses the login after the older greeting', { EHLO: '502 what', AUTH: '535 5.7.8 no' }, 5],
  ['cannot check logins now', { AUTH: '454 4.7.0 later' }, 1],
  ['refuses the sender', { MAIL: '550 5.7.1 not yours' }, 30],
  ['refuses a large letter', { MAIL: '552 5.3.4 too large' }, 27],
  ['has no room for a recipient', { RCPT: '552 5.2.2 over quota' }, 30],
  ['takes only small letters', { EHLO: '250-localhost\r\n250-SIZE 10\r\n250 AUTH PLAIN' }, 27],
  ['refuses an attachment', { '.': '552 5.7.0 forbidden attachment' }, 26],
  ['refuses the letter', { '.': '554 5.7.1 spam' }, 30],
  ['lets nobody in', { GREETING: '554 no service here' }, 1],
  ['does not say that it has taken the letter', { '.': 'SILENCE' }, 1],
  ['breaks off', { DATA: 'END' }, 1],
])('tells of a server that %s', async (_, script, status) => {
  const { server } = await serveScript('smtp', script);
  // The silent servers are all among the rows with status 1. With the default timeouts these would
  // take much longer.
  const session = new SMTPAsyncSession(server, status === 1 ? IMPATIENT : undefined);
  const sent = session.sendMessageOperation('anna@x', ['boris@x'], { content }, false);
  await expect(sent).rejects.toMatchObject({ status });
});

it('says that a letter may have gone out when the server has got it and not confirmed it', async () => {
  const { server } = await serveScript('smtp', { '.': 'SILENCE' });
  // Only the wait after the final dot is short, so the timeout that strikes is the one set in
  // `onEnd`, when `isWhole` is already true.
  const session = new SMTPAsyncSession(server, { ...DEFAULT_MAIL_TIMEOUTS, acceptanceMs: 300 });
  const sent = session.sendMessageOperation('anna@x', ['boris@x'], { content }, false);
  await expect(sent).rejects.toMatchObject({
    failure: 'uncertain',
    message: expect.stringContaining('оно могло уйти'),
  });
});

it('asks for TLS where it is wanted, and says that there is none', async () => {
  const { server, heard } = await serveScript('smtp', { STARTTLS: '502 what' });
  const session = new SMTPAsyncSession({ ...server, connectionType: 'ConnectionTypeStartTLS' });
  const sent = session.sendMessageOperation('anna@x', ['boris@x'], { content }, false);
  await expect(sent).rejects.toMatchObject({ status: 2 });
  // The session must end at the refused STARTTLS, since a login after it would send the password
  // unencrypted.
  expect(heard.join()).not.toContain('AUTH');
});

it('says that a letter cannot be read', async () => {
  const { server } = await serveScript('smtp');
  // `sizeOf` fails before `connect` is called, so the status comes from the missing file and not
  // from the server.
  const sent = new SMTPAsyncSession(server).sendMessageOperation('a@x', ['b@x'], { file: '/none' }, false);
  await expect(sent).rejects.toMatchObject({ status: 14 });
});
