/*
 * Sends a large letter through IMAP, POP3 and SMTP sessions over real TLS, once with ordinary
 * cipher suites and once with the national ones, each with direct TLS and with STARTTLS. Dovecot
 * serves the reading protocols in both modes. For SMTP with the national suites, `protectSmtp`
 * puts an openssl process in front of a plain server. Certificates come from a root made for each
 * mode, so the tests can also show what happens when that root is not trusted. The last test
 * checks that `strictZode` never falls back to other suites or to an open connection.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { connect, createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { TestAuthority, testFolder, type Holder } from '../../crypto/test/openssl';
import { IMAPSession } from '../imap/IMAPSession';
import { POPSession } from '../pop3/POPSession';
import { SMTPAsyncSession } from '../smtp/SMTPAsyncSession';
import { Dovecot } from '../test/dovecot';
import { freePort, waitForPort } from '../test/ports';
import { startSmtp } from '../test/smtpServer';
import type { MailServer } from './MailServer';

const NAMED = ['subjectAltName = DNS:localhost'];
/**
 * Each line has 72 bytes with its line break, so 15,000 of them make 1,080,000 bytes. That takes
 * many TLS records and does not fit into a single chunk of a stream.
 */
const content = Buffer.from(`Subject: x\r\n\r\n${`${'0123456789'.repeat(7)}\r\n`.repeat(15_000)}`);
const engineSettings = join(testFolder(), 'engine.cnf');

const children: ChildProcess[] = [];
afterAll(() => children.forEach((child) => child.kill()));

/** Runs openssl with the ZODE cipher suites in front of a plain SMTP server; returns its port. */
async function protectSmtp({ certificateFile, keyFile }: Holder, plainPort: number, usesStartTls: boolean) {
  const port = await freePort();
  const keys = ['-cert', certificateFile, '-key', keyFile];
  const args = ['s_server', '-quiet', '-accept', String(port), ...keys];
  const openssl = spawn('openssl', args, { env: { ...process.env, OPENSSL_CONF: engineSettings } });
  children.push(openssl);
  await waitForPort(port);
  // There is one connection to the plain server, opened before any client arrives, so each call of
  // `protectSmtp` can serve one mail session only.
  const plain = connect(plainPort, '127.0.0.1').on('error', () => {});
  // With `-quiet`, openssl writes what it has decrypted to its output and encrypts what it reads
  // from its input, so the two pipes join the TLS client to the plain server.
  openssl.stdout.pipe(plain);
  if (!usesStartTls) {
    plain.pipe(openssl.stdin);
    return port;
  }
  // After STARTTLS, the server sends no second greeting.
  await once(plain, 'data');
  // Piping starts only after the greeting has been consumed. Otherwise it would arrive inside TLS
  // as an unexpected reply, since `front` has already greeted the client.
  plain.pipe(openssl.stdin);
  // Speaks the unencrypted beginning of SMTP: it greets, answers each command with the offer of
  // STARTTLS, and after STARTTLS only passes bytes on to openssl.
  const front = createServer((socket) => {
    socket.on('error', () => {}).write('220 ready\r\n');
    socket.on('data', function hear(said) {
      if (!said.toString().startsWith('STARTTLS'))
        return void socket.write('250-localhost\r\n250 STARTTLS\r\n');
      // The listener has to go before the pipe starts, or else it would answer the TLS handshake
      // as if it were a command.
      socket.off('data', hear).write('220 go on\r\n');
      return void socket.pipe(connect(port, '127.0.0.1').on('error', () => {})).pipe(socket);
    });
  });
  await new Promise<void>((resolve) => front.listen(0, '127.0.0.1', resolve));
  // Nothing closes this server, so it must not keep the process running.
  front.unref();
  return (front.address() as AddressInfo).port;
}

describe.each([
  ['ordinary TLS', false],
  ['TLS with the national suites', true],
])('%s', (_, strictZode) => {
  const key = strictZode ? 'zode256' : 'ec';
  const root = new TestAuthority({ subject: '/CN=Корень', key });
  const holder = root.issue({ subject: '/CN=localhost', key, extensions: NAMED });
  const trustedRoots = [readFileSync(root.certificateFile, 'latin1')];

  it.each(['ConnectionTypeTLS', 'ConnectionTypeStartTLS'] as const)(
    'carries large letters, %s',
    async (connectionType) => {
      const changes: Partial<MailServer> = { connectionType, strictZode, trustedRoots };
      const dovecot = await Dovecot.start({
        tls: holder,
        engineSettings: strictZode ? engineSettings : undefined,
      });
      const imap = new IMAPSession(dovecot.server('anna@x', 'imap', changes));
      // IMAP and POP3 both read back the letter stored here, so any byte lost or changed on the
      // way shows up in the comparisons.
      await imap.appendMessageAsync('INBOX', { content }, 0);
      expect(content.equals(await imap.fetchMessageByUIDAsync('INBOX', 1))).toBe(true);
      await imap.disconnectAsync();
      const pop = new POPSession(dovecot.server('anna@x', 'pop3', changes));
      await pop.connect();
      await pop.login();
      expect(
        content.equals(((await pop.fetchMessage({ index: 1, size: 1 }, '')) as { content: Buffer }).content),
      ).toBe(true);
      await pop.disconnect();

      // Without a trusted root, the certificate is accepted only if it is not checked.
      const unknown = { ...changes, trustedRoots: [] };
      // An untrusted certificate counts as a failed connection with status 1, not as missing TLS
      // with status 2, and the message has to name the certificate.
      const refused = new IMAPSession(dovecot.server('anna@x', 'imap', unknown)).loginIfNeededAsync();
      await expect(refused).rejects.toMatchObject({
        status: 1,
        message: expect.stringContaining('сертификат'),
      });
      const careless = new IMAPSession(
        dovecot.server('anna@x', 'imap', { ...unknown, checkCertificateEnabled: false }),
      );
      // Only the check is switched off here, so success shows that the refusal above was due to
      // the certificate alone.
      await careless.loginIfNeededAsync();
      await careless.disconnectAsync();
      await dovecot.stop();

      const usesStartTls = connectionType === 'ConnectionTypeStartTLS';
      // In the strict mode this server stays plain, because openssl in front of it does the
      // encryption. Otherwise it handles TLS itself.
      const smtp = await startSmtp(strictZode ? {} : { tls: holder, isDirect: !usesStartTls });
      const { port } = smtp.server('');
      const server = smtp.server('anna@x', {
        ...changes,
        port: strictZode ? await protectSmtp(holder, port, usesStartTls) : port,
      });
      await new SMTPAsyncSession(server).sendMessageOperation('anna@x', ['boris@x'], { content }, false);
      expect(smtp.letters.map(({ source }) => source.equals(content))).toEqual([true]);
      await smtp.stop();
    },
  );
});

it('makes no other connection where only the national suites are allowed', async () => {
  const ordinary = new TestAuthority({ subject: '/CN=Root', key: 'ec' });
  const tls = ordinary.issue({ subject: '/CN=localhost', key: 'ec', extensions: NAMED });
  const dovecot = await Dovecot.start({ tls });
  // The root is trusted, so the certificate is no reason to fail; what is missing is a common
  // cipher suite.
  const strict = { strictZode: true, trustedRoots: [readFileSync(ordinary.certificateFile, 'latin1')] };
  // With TLS, the handshake fails as a broken connection, status 1. A clear connection is ruled
  // out by the settings, which is `noTls`, status 2.
  for (const [connectionType, status] of [
    ['ConnectionTypeTLS', 1],
    ['ConnectionTypeClear', 2],
  ] as const) {
    const session = new IMAPSession(dovecot.server('anna@x', 'imap', { ...strict, connectionType }));
    await expect(session.loginIfNeededAsync()).rejects.toMatchObject({ status });
  }
  await dovecot.stop();
});
