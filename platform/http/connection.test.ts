/*
 * Runs requests against TLS servers with freshly issued certificates, to check whom `exchange`,
 * `sendRequest` and `examineServer` accept by authority or by pin, also through proxies and across
 * redirects. `beforeAll` starts one server for each holder and keeps its URL in `urls`, where
 * `ask` finds it. These servers record the requests they get in the shared `heard`, so a test that
 * expects silence must empty it first.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { TestAuthority, type Holder } from '../crypto/test/openssl';
import { sendRequest } from '../crypto/trust/http';
import { examineServer } from './connection';
import { exchange, type HttpRequest } from './exchange';
import { closeServers, serve, serveBytes, serveProxy, serveSecure } from './test/servers';

const NAMED = ['subjectAltName = DNS:localhost'];
const pem = (holder: Holder): string => readFileSync(holder.certificateFile, 'latin1');
const issuedBy = (authority: TestAuthority, extensions: readonly string[] = NAMED, notAfter?: Date): Holder =>
  authority.issue({ subject: '/CN=Сервис', key: 'ec', extensions, notAfter });

const root = new TestAuthority({ subject: '/CN=Корень', key: 'ec' });
const middle = new TestAuthority({ subject: '/CN=Выпускающий', key: 'ec' }, root);
const known = issuedBy(root);
/**
 * Has the same issuer and name as `known`, so that only the certificate itself differs when this
 * one is pinned.
 */
const other = issuedBy(root);
const trustedRoots = [pem(root)];
const servers: [string, Holder][] = [
  ['signs itself', new TestAuthority({ subject: '/CN=сам', key: 'ec', extensions: NAMED })],
  ['an unknown authority vouches for', issuedBy(middle)],
  ['has another name', issuedBy(root, ['subjectAltName = DNS:elsewhere'])],
  ['has expired', issuedBy(root, NAMED, new Date(Date.now() - 1000))],
];

const heard: string[] = [];
const urls = new Map<Holder, string>();
beforeAll(async () => {
  for (const holder of [known, ...servers.map(([, one]) => one)]) {
    const url = await serveSecure(holder, (request, response) => {
      heard.push(`${request.method} ${request.url}`);
      // Without `resume`, the request body would stay unread, `end` would not fire and the client
      // would get no answer.
      request.resume().on('end', () => response.end('да'));
    });
    urls.set(holder, url);
  }
});
afterAll(closeServers);

const ask = async (holder: Holder, request: Partial<HttpRequest>): Promise<string> => {
  const { body } = await exchange({ url: urls.get(holder)!, ...request });
  return Buffer.from(body).toString();
};

describe.each(servers)('a server whose certificate %s', (_, holder) => {
  it('is refused, unless this very certificate is pinned', async () => {
    // `other` issued none of these certificates, so trusting it must not help.
    await expect(ask(holder, { trustedRoots: [pem(other)] })).rejects.toMatchObject({
      failure: 'certificate',
    });
    // The pin is enough without any trusted root, even if the name is wrong or the certificate has
    // expired.
    expect(await ask(holder, { pinned: pem(holder) })).toBe('да');
  });

  it('shows its certificates without being asked for anything', async () => {
    heard.length = 0;
    // The refusal is part of the result and not thrown, so the caller gets the chain even of a
    // server that fails the check.
    expect(await examineServer(urls.get(holder)!, { trustedRoots })).toMatchObject({
      chain: expect.arrayContaining([pem(holder)]) as string[],
      refusal: { failure: 'certificate' },
    });
    expect(heard).toEqual([]);
  });
});

it('a user trusts the authorities that are named', async () => {
  expect(await ask(known, { trustedRoots })).toBe('да');
  await expect(ask(known, {})).rejects.toThrow(/издатель сертификата сервера неизвестен/);
});

it('a server with another certificate than the pinned one hears nothing, though its authority is trusted', async () => {
  heard.length = 0;
  const request = { method: 'POST', body: 'тайна', trustedRoots, pinned: pem(other) };
  await expect(ask(known, request)).rejects.toMatchObject({ failure: 'certificate' });
  // Pinning the issuer does not cover the certificates it issued: the pin must be the server's own
  // certificate.
  await expect(ask(known, { ...request, pinned: pem(root) })).rejects.toMatchObject({
    failure: 'certificate',
  });
  expect(heard).toEqual([]);
});

it('a proxy opens the way to a protected server and sees no request', async () => {
  const { address, passed } = await serveProxy('ivan:secret');
  const proxy = { address, user: 'ivan', password: 'secret' };
  expect(await ask(known, { proxy, trustedRoots })).toBe('да');
  expect(await ask(known, { proxy, pinned: pem(known) })).toBe('да');
  const shown = await examineServer(urls.get(known)!, { proxy, trustedRoots });
  expect(shown).toEqual({ chain: [pem(known), pem(root)] });
  // Two calls of `ask` and one of `examineServer` make three tunnels. The proxy sees only host and
  // port, because the requests pass through it encrypted.
  expect(passed).toEqual(Array(3).fill(`CONNECT ${new URL(urls.get(known)!).host}`));
  await expect(ask(known, { proxy: { address }, trustedRoots })).rejects.toThrow(
    'Прокси-сервер отвечает: 407',
  );
});

it.each([
  [
    'NTLM\r\nProxy-Authenticate: Negotiate',
    'предлагает вход NTLM, Negotiate, а программа поддерживает только Basic',
  ],
  [
    'Digest realm="basic, office", nonce="1"',
    'предлагает вход Digest, а программа поддерживает только Basic',
  ],
  ['NTLM, Basic realm="office"', 'отвечает: 407 Login'],
])('a proxy whose ways to log in are %s is told from a wrong password', async (offers, text) => {
  // `offers` is put into the raw answer, so the line break in the first case starts a second
  // header, and both must be read. In the second case, "basic" is only part of a quoted realm and
  // must not count as an offer. In the third, Basic is offered, so the plain status is shown.
  const answer = `HTTP/1.1 407 Login\r\nProxy-Authenticate: ${offers}\r\nContent-Length: 0\r\n\r\n`;
  const address = await serveBytes((socket) => socket.once('data', () => socket.end(answer)));
  const proxy = { address, user: 'ivan', password: 'secret' };
  // The https URL needs a tunnel, while the http one goes to the proxy as an ordinary request.
  // Names under `.invalid` never resolve, so that answer can only come from the proxy.
  for (const url of [urls.get(known)!, 'http://stamps.invalid/'])
    await expect(sendRequest({ url, proxy, trustedRoots })).rejects.toThrow(`Прокси-сервер ${text}`);
});

it('a failure says whose it is: the proxy’s, or that of a server without TLS', async () => {
  const through = (address: string) => ask(known, { proxy: { address }, trustedRoots });
  await expect(through('localhost:1')).rejects.toThrow('Нет связи с прокси-сервером localhost:1: сервер не');
  await expect(through('proxy office')).rejects.toThrow('Неверный адрес прокси-сервера');
  // A server without TLS is addressed as https, so the handshake fails.
  const open = (await serve(() => {})).replace('http:', 'https:');
  await expect(exchange({ url: open })).rejects.toThrow(/проверьте порт и шифрование$/);
});

it('a redirect never leads out of the protection, and a pin holds for its own server alone', async () => {
  const open = await serve((_, response) => response.end('never seen'));
  const away = (location: string) =>
    serveSecure(known, (_, response) => response.writeHead(302, { location }).end());
  const request = { pinned: pem(known), followRedirects: true };
  await expect(exchange({ ...request, url: await away(open) })).rejects.toThrow(/на открытый/);
  const [, strange] = servers[0]!;
  // The first server matches the pin and redirects to one that signs itself. The expected reason
  // is the self-signed certificate, not a different pin, which shows that the second server gets
  // the ordinary check.
  const url = await away(urls.get(strange)!);
  await expect(exchange({ ...request, url })).rejects.toThrow(/самоподписанный/);
});
