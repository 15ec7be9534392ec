/*
 * Tests `exchange` against servers on loopback: Node.js servers with ordinary TLS or none, and an
 * `openssl s_server` process for the national suites. Certificates come from authorities made for
 * the test, and each call decides through `trustedRoots` whether it trusts them. `portOf` starts
 * the Node.js servers and registers them in `closers`, which run after all tests; the openssl
 * process is ended by its own group.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { createServer as createHttp, type RequestListener } from 'node:http';
import { createServer as createHttps } from 'node:https';
import type { AddressInfo, Server } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { TestAuthority, testFile, testFolder } from '../crypto/test/openssl';
import { exchange } from './httpExchange';

const closers: (() => void)[] = [];
afterAll(() => closers.forEach((close) => close()));

/**
 * Starts the server on a port that the system chooses. The port is known only once the server
 * listens, hence the promise.
 */
const portOf = (server: Server): Promise<number> =>
  new Promise((resolve) => {
    closers.push(() => server.close());
    server.listen(0, '127.0.0.1', () => resolve((server.address() as AddressInfo).port));
  });

/**
 * Returns the body of the request unchanged, with status 500 for "/bad" and 200 otherwise. "/away"
 * redirects from TLS to an address without it.
 */
const answer: RequestListener = (request, response) => {
  if (request.url === '/away') return response.writeHead(302, { location: 'http://127.0.0.1:1/open' }).end();
  const parts: Buffer[] = [];
  request
    .on('data', (part: Buffer) => parts.push(part))
    .on('end', () => response.writeHead(request.url === '/bad' ? 500 : 200).end(Buffer.concat(parts)));
};

/** A server that knows nothing of the national suites. */
function ordinaryServer() {
  const root = new TestAuthority({ subject: '/CN=Root', key: 'ec' });
  const host = root.issue({
    subject: '/CN=localhost',
    key: 'ec',
    extensions: ['subjectAltName = DNS:localhost'],
  });
  const files = { cert: readFileSync(host.certificateFile), key: readFileSync(host.keyFile) };
  const trustedRoots = [readFileSync(root.certificateFile, 'latin1')];
  return { host, trustedRoots, server: createHttps(files, answer) };
}

describe('ordinary TLS', () => {
  // The certificates are made while the tests are collected, but the server only listens from
  // `beforeAll` on, so `port` has no value before the tests run.
  const { host, trustedRoots, server } = ordinaryServer();
  let port: number;
  beforeAll(async () => {
    port = await portOf(server);
  });

  it('gives any status with its body and the certificates of the server', async () => {
    const url = `https://localhost:${port}`;
    const { statusCode, body, certificates } = await exchange({
      url: `${url}/bad`,
      method: 'POST',
      body: 'да',
      trustedRoots,
      withCertificates: true,
    });
    // An error status resolves like any other and keeps its body. The Cyrillic text takes two
    // bytes per letter, so it also shows that the body passes as UTF-8.
    expect([statusCode, Buffer.from(body).toString()]).toEqual([500, 'да']);
    // Without its BEGIN and END lines and white space, a PEM certificate is the base64 form of the
    // DER bytes that the authority issued.
    expect(Buffer.from(certificates[0]!.replace(/-----[^-]+-----|\s/g, ''), 'base64')).toEqual(
      Buffer.from(host.certificate),
    );
  });

  it('refuses a server that nobody vouches for, and a redirect to an open address', async () => {
    const url = `https://localhost:${port}/away`;
    await expect(exchange({ url })).rejects.toThrow(/certificate/);
    // The root is trusted here, so the certificate cannot be the reason for the rejection. The
    // message shows that the redirect is.
    await expect(exchange({ url, trustedRoots, followRedirects: true })).rejects.toThrow(/open one/);
  });
});

it('ends when the server is silent or answers with more than is wanted', async () => {
  // Only "/long" gets an answer, 5000 bytes against a limit of 1000. Any other path stays open
  // without a reply until the client's timeout of 200 ms.
  const port = await portOf(
    createHttp((request, response) => void (request.url === '/long' && response.end('x'.repeat(5000)))),
  );
  const url = `http://127.0.0.1:${port}`;
  await expect(exchange({ url, timeoutMs: 200 })).rejects.toThrow();
  await expect(exchange({ url: `${url}/long`, maxBytes: 1000 })).rejects.toThrow(/more than/);
});

it('follows a redirect without the body and what announced it', async () => {
  const heard: string[] = [];
  const port = await portOf(
    createHttp((request, response) => {
      heard.push(`${request.method} ${request.headers['content-length']}`);
      const status = request.url === '/end' ? 200 : 302;
      // The body has to be read, even if nobody needs it, because "end" does not come otherwise.
      request.resume().on('end', () => response.writeHead(status, { location: '/end' }).end());
    }),
  );
  const headers = { 'Content-Length': '2', 'Content-Type': 'application/json' };
  const request = { url: `http://127.0.0.1:${port}/`, method: 'POST', body: '{}', headers } as const;
  expect(await exchange({ ...request, followRedirects: true, timeoutMs: 5000 })).toMatchObject({
    statusCode: 200,
  });
  // The first request carries the two bytes of "{}". The 302 turns the POST into a GET, and a
  // length left over from the first request would announce a body that never comes.
  expect(heard).toEqual(['POST 2', 'GET undefined']);
});

describe('TLS with the national suites alone', () => {
  const root = new TestAuthority({ subject: '/CN=Корень' });
  const host = root.issue({ subject: '/CN=localhost', extensions: ['subjectAltName = DNS:localhost'] });
  const trustedRoots = [readFileSync(root.certificateFile, 'latin1')];
  // `s_server` gets its port as an argument, so it is derived from the process ID, which differs
  // between test processes running at once: 45123 gives 20000 + 5123 = 25123.
  const port = 20_000 + (process.pid % 20_000);
  let server: ChildProcess;

  beforeAll(async () => {
    testFile('hello.txt', 'привет');
    // With `-HTTP`, the server sends the requested file as it is, so the file itself must contain
    // the status line and the headers. Paths are relative to the working folder, which is why the
    // process starts in the test folder.
    const args = [
      's_server',
      '-accept',
      String(port),
      '-HTTP',
      '-cert',
      host.certificateFile,
      '-key',
      host.keyFile,
    ];
    // The settings apply to the openssl process alone; the environment of the test process stays
    // unchanged.
    const env = { ...process.env, OPENSSL_CONF: join(testFolder(), 'engine.cnf') };
    // Content-Length counts bytes: six Cyrillic letters of two bytes each make 12.
    testFile('answer.txt', 'HTTP/1.1 200 OK\r\nContent-Length: 12\r\n\r\nпривет');
    server = spawn('openssl', args, { cwd: testFolder(), env, stdio: ['ignore', 'pipe', 'ignore'] });
    // The first output serves as the sign that the server has started. This needs stdout as a
    // pipe.
    await new Promise((resolve) => server.stdout!.once('data', resolve));
  });
  afterAll(() => server.kill());

  it('speaks to a server that offers them and reads its certificates', async () => {
    const url = `https://localhost:${port}/answer.txt`;
    const { statusCode, body, certificates } = await exchange({
      url,
      strictZode: true,
      trustedRoots,
      withCertificates: true,
    });
    expect([statusCode, Buffer.from(body).toString()]).toEqual([200, 'привет']);
    expect(Buffer.from(certificates[0]!.replace(/-----[^-]+-----|\s/g, ''), 'base64')).toEqual(
      Buffer.from(host.certificate),
    );
  });

  it('refuses it when its authority is not trusted', async () => {
    // Same server and suites as in the test above, but without `trustedRoots`, so only the missing
    // trust can make the difference.
    await expect(exchange({ url: `https://localhost:${port}/`, strictZode: true })).rejects.toThrow(
      /certificate/,
    );
  });

  it('never falls back to other suites', async () => {
    const other = ordinaryServer();
    const url = `https://localhost:${await portOf(other.server)}/`;
    // The root of this server is trusted, so a rejection does not come from an unknown authority.
    // The server has an ordinary certificate, and the call must fail instead of using the suites
    // that go with it.
    await expect(exchange({ url, strictZode: true, trustedRoots: other.trustedRoots })).rejects.toThrow();
  });
});
