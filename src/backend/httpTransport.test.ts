import { readFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { configureProvider, pki, pkistore } from '../../platform/crypto';
import { TestAuthority } from '../../platform/crypto/test/openssl';
import { aProviderFolder } from '../../platform/crypto/test/providerFolder';
import { openDataFolder } from './dataFolder';

const root = new TestAuthority({ subject: '/CN=Удостоверяющий центр сервиса', key: 'ec' });
const host = root.issue({
  subject: '/CN=localhost',
  key: 'ec',
  extensions: ['subjectAltName = DNS:localhost'],
});
const files = { cert: readFileSync(host.certificateFile), key: readFileSync(host.keyFile) };
const server = createServer(files, (request, response) => {
  request.resume().on('end', () => response.writeHead(request.url === '/bad' ? 500 : 200).end('{"id":"1"}'));
});

let url: string;
let transport: typeof import('./httpTransport');
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  url = `https://localhost:${(server.address() as AddressInfo).port}`;
  await openDataFolder();
  transport = await import('./httpTransport');
  configureProvider(aProviderFolder());
});
afterAll(() => server.close());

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
  expect(await post('/bad')).toMatchObject({ success: false, statusCode: 500, data: { id: '1' } });
  expect(await transport.getAllServerCerts(url)).toEqual([
    expect.stringContaining('Cert:-----BEGIN CERTIFICATE-----'),
    expect.stringContaining('Cert:'),
  ]);
});

it('speaks no ordinary TLS while only the national suites are allowed', async () => {
  const { dataBase } = await import('./singletons');
  await dataBase.setGlobalOption('strictZodeForApi', true);
  await expect(transport.sendGETRequest(url, [])).rejects.toMatchObject({ title: 'Ошибка в GET запросе ' });
});
