/*
 * Sends requests through the transport to local TLS servers and checks how trust, status and body
 * reach the caller. The tests share one server and the stored settings, so their order matters.
 * The first test adds the root certificate that the size check in the second relies on. The last
 * one turns on strict mode and leaves it on, so a test of ordinary TLS has to come before it.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { configureProvider, pki, pkistore } from '../../platform/crypto';
import { TestAuthority } from '../../platform/crypto/test/openssl';
import { aProviderFolder } from '../../platform/crypto/test/providerFolder';
import { closeServers, serveSecure } from '../../platform/http/test/servers';
import { openDataFolder } from './dataFolder';
import * as transport from './httpTransport';
import { dataBase } from './singletons';

const root = new TestAuthority({ subject: '/CN=Удостоверяющий центр сервиса', key: 'ec' });
const host = root.issue({
  subject: '/CN=localhost',
  key: 'ec',
  extensions: ['subjectAltName = DNS:localhost'],
});

let url: string;
beforeAll(async () => {
  // The body is drained first, because 'end' does not fire while a request is unread. "/bad" gets
  // the same JSON as other paths, so only the status differs.
  url = await serveSecure(host, (request, response) => {
    request
      .resume()
      .on('end', () => response.writeHead(request.url === '/bad' ? 500 : 200).end('{"id":"1"}'));
  });
  await openDataFolder();
  configureProvider(aProviderFolder());
});
afterAll(closeServers);

it('trusts a service whose authority the user has put among the roots, and then gives any status', async () => {
  const post = (path: string) =>
    transport.sendPOSTRequest(`${url}${path}`, transport.getHeaderFields('{}'), '{}');
  await expect(post('/')).rejects.toMatchObject({ title: 'Ошибка в POST запросе ' });

  const store = new pkistore.PkiStore('store');
  store.addCert(
    new pkistore.StoreProvider().handle,
    'ROOT',
    pki.Certificate.import(Buffer.from(root.certificate)),
  );
  expect(await post('/')).toMatchObject({ success: true, statusCode: 200, data: { id: '1' } });
  // Status 500 resolves too: the body is still parsed into `data`, and only `success` turns false.
  expect(await post('/bad')).toMatchObject({ success: false, statusCode: 500, data: { id: '1' } });
});

it('shows the certificate of a service that nobody vouches for, which can then be pinned', async () => {
  const stranger = new TestAuthority({ subject: '/CN=Сервис', key: 'ec' });
  const strange = await serveSecure(stranger, (request, response) => request.pipe(response));
  const pinned = readFileSync(stranger.certificateFile, 'latin1');
  const reason = expect.stringContaining('не предназначен для серверов') as string;
  expect(await transport.getAllServerCerts(strange)).toEqual({ chain: [pinned], reason });
  // The server echoes the body, so the byte order mark comes back in the answer. Left in the text,
  // it would make `JSON.parse` throw, and `data` would be {}.
  const post = (options: object) => transport.sendPOSTRequest(strange, [], '\ufeff[1]', options);
  await expect(post({})).rejects.toMatchObject({ title: 'Ошибка в POST запросе ' });
  expect(await post({ pinned })).toMatchObject({ success: true, data: [1] });
  // The answer {"id":"1"} has 10 bytes, twice the limit.
  await expect(transport.sendGETRequest(url, [], { maxBytes: 5 })).rejects.toMatchObject({
    text: expect.stringContaining('больше 5 байт'),
  });
  await expect(transport.getAllServerCerts('http://127.0.0.1:1')).rejects.toMatchObject({
    title: 'Ошибка обработки сертификата для сервера http://127.0.0.1:1',
  });
});

it('speaks no ordinary TLS while only the national suites are allowed', async () => {
  await dataBase.setGlobalOption('strictZodeForApi', true);
  await expect(transport.sendGETRequest(url, [])).rejects.toMatchObject({ title: 'Ошибка в GET запросе ' });
  // Even in strict mode an "http:" address goes to `examineServer`, which refuses it.
  await expect(transport.getAllServerCerts(url.replace('https', 'http'))).rejects.toMatchObject({
    text: expect.stringContaining('не использует TLS') as string,
  });
});
