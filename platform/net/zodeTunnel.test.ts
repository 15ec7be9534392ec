/*
 * Checks the openssl tunnel against real `openssl s_server` processes that use the national
 * suites. Certificates and served files are made once at load, and most tests start a server of
 * their own with one of the certificates. Requests go through `exchange` with `openZodeTunnel` as
 * its way to open TLS, while `examineZodeServer` is called directly. Two tests put a TCP relay
 * between client and server to break a transfer midway. The server processes live until the last
 * test has finished.
 */
import { spawn, spawnSync, type ChildProcess } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { connect, createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, afterEach, expect, it } from 'vitest';
import { TestAuthority, testFile, testFolder, type Holder } from '../crypto/test/openssl';
import { exchange, type HttpRequest } from '../http/exchange';
import { closeServers, serveBytes, serveSecure } from '../http/test/servers';
import { openZodeTunnel, examineZodeServer } from './zodeTunnel';

const pem = (holder: Holder): string => readFileSync(holder.certificateFile, 'latin1');
const NAMED = ['subjectAltName = DNS:localhost'];
const root = new TestAuthority({ subject: '/CN=Корень' });
const known = root.issue({ subject: '/CN=localhost', extensions: NAMED });
const trustedRoots = [pem(root)];
// With `-HTTP` openssl sends the file as it stands, so it holds the status line and headers too.
// The length counts bytes: six Cyrillic letters take two each in UTF-8, which makes 12.
testFile('whole.txt', 'HTTP/1.1 200 OK\r\nContent-Length: 12\r\n\r\nпривет');
// Without a Content-Length, only the end of the connection marks the end of the body. The tests of
// broken transfers depend on this.
testFile('endless.txt', `HTTP/1.1 200 OK\r\n\r\n${'a'.repeat(5_000_000)}`);

const servers: ChildProcess[] = [];
afterEach(closeServers);
afterAll(() => servers.forEach((server) => server.kill()));

/** Starts a server with the national suites, and records its output. */
async function serveZode({ certificateFile, keyFile }: Holder) {
  // Port 0 lets the system choose a free port, which the server then names in its ACCEPT line.
  const args = ['s_server', '-accept', '0', '-HTTP', '-cert', certificateFile, '-key', keyFile];
  const env = { ...process.env, OPENSSL_CONF: join(testFolder(), 'engine.cnf') };
  const server = spawn('openssl', args, { cwd: testFolder(), env, stdio: ['ignore', 'pipe', 'pipe'] });
  servers.push(server);
  let heard = '';
  server.stderr.on('data', (text) => (heard += text));
  const port = await new Promise<number>((resolve) =>
    server.stdout.on('data', (text) => {
      // The line may arrive in pieces, so the pattern is tried on everything heard so far. Later
      // matches call `resolve` again, which has no effect.
      heard += text;
      const [, own] = /ACCEPT .*:(\d+)\n/.exec(heard) ?? [];
      if (own) resolve(Number(own));
    }),
  );
  return { port, heard: () => heard };
}

/**
 * Fields of `request` replace the defaults, so a test that gives its own `url` passes 0 as a port
 * that is never used.
 */
const ask = (port: number, request: Partial<HttpRequest>) =>
  exchange({
    url: `https://localhost:${port}/whole.txt`,
    openTls: openZodeTunnel,
    timeoutMs: 20_000,
    ...request,
  });

it('speaks to a server that offers the national suites and has a trusted certificate', async () => {
  const { port } = await serveZode(known);
  const { statusCode, body } = await ask(port, { trustedRoots });
  expect([statusCode, Buffer.from(body).toString()]).toEqual([200, 'привет']);
  await expect(ask(port, {})).rejects.toMatchObject({ failure: 'certificate' });
  expect(await examineZodeServer({ host: 'localhost', port, trustedRoots })).toEqual({ chain: [pem(known)] });
});

// Each certificate breaks one rule of the usual check: no trusted issuer, a wrong host name, or an
// end of validity one second ago.
it.each<[string, Holder]>([
  ['signs itself', new TestAuthority({ subject: '/CN=сам' })],
  ['has another name', root.issue({ subject: '/CN=x', extensions: ['subjectAltName = DNS:elsewhere'] })],
  ['has expired', root.issue({ subject: '/CN=x', notAfter: new Date(Date.now() - 1000), extensions: NAMED })],
])('accepts a certificate that %s only when it is pinned, and shows it unasked', async (_, holder) => {
  const { port, heard } = await serveZode(holder);
  await expect(ask(port, { trustedRoots })).rejects.toMatchObject({ failure: 'certificate' });
  await expect(ask(port, { trustedRoots, pinned: pem(known) })).rejects.toThrow(/другой сертификат/);
  for (const roots of [trustedRoots, []]) {
    expect(await examineZodeServer({ host: 'localhost', port, trustedRoots: roots })).toMatchObject({
      chain: [pem(holder)],
      refusal: { code: expect.any(String) as string },
    });
  }
  // The server's output names the file once it is requested. Its absence here shows that neither
  // the refused attempts nor the examinations sent a request.
  expect(heard()).not.toContain('whole.txt');
  expect(await ask(port, { pinned: pem(holder) })).toMatchObject({ statusCode: 200 });
  expect(heard()).toContain('whole.txt');
});

it('takes no certificate that the pinned one has issued', async () => {
  const { port } = await serveZode(known);
  // The root issued the server's certificate, so openssl reports a depth above 0, and `accepted`
  // refuses the server although the chain itself verifies.
  await expect(ask(port, { pinned: pem(root) })).rejects.toThrow(/другой сертификат/);
});

it('does not take a connection that was cut for the end of an answer', async () => {
  const { port } = await serveZode(known);
  const relay = createServer((socket) => {
    const onward = connect(port, '127.0.0.1');
    let passed = 0;
    socket.on('error', () => undefined).pipe(onward.on('error', () => undefined));
    onward.on('data', (part) => {
      socket.write(part);
      // The relay passes on encrypted bytes and cannot produce the closing message of TLS. The
      // client therefore sees an orderly end of TCP in the middle of the answer.
      if ((passed += part.length) > 1_000_000) socket.end(() => onward.destroy());
    });
  });
  await new Promise<void>((resolve) => relay.listen(0, '127.0.0.1', resolve));
  const url = (to: number) => `https://localhost:${to}/endless.txt`;
  // Several requests at once, so that openssl ends before some answers are read completely.
  const answers = Array.from({ length: 6 }, () => ask(0, { trustedRoots, url: url(port) }));
  for (const { body } of await Promise.all(answers)) expect(body.length).toBe(5_000_000);
  await expect(ask(0, { trustedRoots, url: url((relay.address() as AddressInfo).port) })).rejects.toThrow();
  relay.close();
});

it('does not take what a crashed openssl has passed on for the whole answer', async () => {
  const { port } = await serveZode(known);
  const relay = createServer((socket) => {
    const onward = connect(port, '127.0.0.1');
    let passed = 0;
    socket.on('error', () => undefined).pipe(onward.on('error', () => undefined));
    onward.on('data', (part) => {
      socket.write(part);
      if ((passed += part.length) < 1_000_000) return;
      onward.pause();
      // Finds the `s_client` started by this very process. `Number` tolerates the newline after
      // one pid, but two matches would give NaN, so no other client may be running.
      const clients = spawnSync('pgrep', ['-P', String(process.pid), '-f', 's_client']).stdout.toString();
      setTimeout(() => process.kill(Number(clients), 'SIGKILL'), 200);
    });
  });
  await new Promise<void>((resolve) => relay.listen(0, '127.0.0.1', resolve));
  const url = `https://localhost:${(relay.address() as AddressInfo).port}/endless.txt`;
  await expect(ask(0, { trustedRoots, url })).rejects.toThrow('соединение прервано');
  relay.close();
});

it('never falls back to other suites, and waits for a silent server as long as it is told', async () => {
  const ordinary = new TestAuthority({ subject: '/CN=Root', key: 'ec' });
  const holder = ordinary.issue({ subject: '/CN=localhost', key: 'ec', extensions: NAMED });
  const url = await serveSecure(holder, (_, response) => response.end('never seen'));
  // The certificate is trusted here and pinned in the next line, so only the suites can be the
  // reason for the refusal.
  await expect(ask(0, { url, trustedRoots: [pem(ordinary)] })).rejects.toThrow(/не поддерживает/);
  await expect(ask(0, { url, pinned: pem(holder) })).rejects.toThrow(/не поддерживает/);
  const silent = (await serveBytes(() => undefined)).replace('http:', 'https:');
  await expect(ask(0, { url: silent, trustedRoots, connectMs: 300 })).rejects.toThrow(/не отвечает 0.3 с/);
});
