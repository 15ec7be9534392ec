import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openssl, testWorld } from '../../platform/crypto/test/openssl';
import { aServerCertificate, aService, type Heard } from '../../src/backend/webApi/service.fixture';
import { getOwnCertificate } from './ownCertificate';
import { waitFor, Workstation } from './workstation';

const station = new Workstation();
let page: Page;
beforeAll(async () => {
  page = await station.start();
  await getOwnCertificate(station, page, 'Мария Ёлкина');
});
afterAll(() => station.end());

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

it('signs the files of a web service that the user allows, and gives them back to it alone', async () => {
  const service = await aService(({ method, url }: Heard, response) => {
    const home = `https://${response.req.headers.host}`;
    const files = ['один', 'два'].map((name) => ({ id: name, name: `${name}.txt`, url: `${home}/${name}` }));
    if (method === 'signAndEncrypt.parameters') {
      return { result: { operation: ['SIGN'], props: { extra: { signEncoding: true }, files } } };
    }
    response.end(method ? '{}' : decodeURIComponent(url));
    return undefined;
  });
  const results = () => service.heard.filter(({ params }) => params);
  const order = (id: string) => station.launch([`quorvex://signandencrypt/${service.url}/rpc?id=${id}`]);
  const sign = async () => {
    await page.getByText('два.txt').waitFor();
    await page.getByPlaceholder('Выбрать сертификаты').fill('Ёлкина');
    await page.getByRole('option').filter({ hasText: 'Ёлкина' }).click();
    await press('Выполнить');
    await press('Подтверждаю');
  };

  order('a42');
  await page.getByRole('dialog').getByText('запрашивает доступ к').waitFor();
  expect(service.heard).toEqual([]);
  await press('Сохранить');
  await sign();
  await waitFor(() => results().length > 0, 'the results');
  const [{ params }] = results() as [Heard];
  const entries = params.directResults as { id: string; out: string; signValid: boolean }[];
  expect(params).toMatchObject({ id: 'a42', status: 'Completed' });
  expect(entries.map(({ id, signValid }) => [id, signValid])).toEqual([
    ['один', true],
    ['два', true],
  ]);
  const { root, issuer } = testWorld();
  const chain = ['-CAfile', root.certificateFile, '-certfile', issuer.certificateFile, '-purpose', 'any'];
  for (const { id, out } of entries) {
    const path = join(station.home, `${id}.sig`);
    writeFileSync(path, Buffer.from(out, 'base64'));
    const signed = openssl(['cms', '-verify', '-binary', '-inform', 'DER', '-in', path, ...chain]);
    expect(signed.toString()).toBe(`/${id}`);
  }

  // The second order asks nothing; closing its tab tells the service.
  order('a43');
  await page.getByText('два.txt').waitFor();
  await press('Отменить');
  await waitFor(() => results().length > 1, 'the refusal');
  expect(results()[1]).toMatchObject({ id: 'a43', params: { ErrorDescription: 'Operation canceled' } });

  service.changeCertificate(aServerCertificate());
  const before = service.heard.length;
  order('a44');
  await page.getByRole('dialog').getByText('запрашивает доступ к').waitFor();
  expect(service.heard).toHaveLength(before);
  await press('Отменить');
  await waitFor(() => results().length > 2, 'the refusal');
  expect(results()[2]).toMatchObject({ id: 'a44', params: { ErrorDescription: 'Access denied' } });
});

it('answers for a worker that dies, and once when the program is closed', async () => {
  const service = await aService(() => ({}));
  station.launch([`quorvex://diagnostics/${service.url}/rpc?id=b1`]);
  await page.getByRole('dialog').getByText('запрашивает доступ к').waitFor();
  process.kill(station.worker('Backend'), 'SIGKILL');
  await waitFor(() => service.heard.length > 0, 'the answer');
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  station.launch([`quorvex://diagnostics/${service.url}/rpc?id=b2`]);
  await page.getByRole('dialog').getByText('запрашивает доступ к').waitFor();
  station.process.kill('SIGTERM');
  await station.hasEnded();
  expect(service.heard).toMatchObject(
    ['b1', 'b2'].map((id) => ({ id, params: { ErrorDescription: 'App closed' } })),
  );
});
