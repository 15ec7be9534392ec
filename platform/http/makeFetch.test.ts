/*
 * Runs `makeFetch` against real HTTP servers on loopback that record or echo what they receive.
 * One test follows the login through redirects between two servers, and the other checks how
 * answers, limits and aborts reach the caller of `fetch`. Each test starts its own servers, and
 * `afterEach` closes them.
 */
import { afterEach, expect, it } from 'vitest';
import { makeFetch } from './makeFetch';
import { closeServers, serve } from './test/servers';

afterEach(closeServers);

const LOGIN = { user: 'пётр', password: 'пароль' };
const BASIC = `Basic ${Buffer.from('пётр:пароль').toString('base64')}`;

it('tells the login to the account’s own server only, also when the library takes it along', async () => {
  const heard: (string | undefined)[] = [];
  const other = await serve((request, response) => {
    heard.push(request.headers.authorization);
    response.end();
  });
  const url = await serve((request, response) => {
    heard.push(request.headers.authorization);
    response.writeHead(301, { location: `${other}/dav/` }).end();
  });
  const fetch = makeFetch({ url, login: LOGIN });
  const request = { method: 'PROPFIND', headers: { authorization: 'from the library' } };
  const moved = await fetch(`${url}/.well-known/carddav`, { ...request, redirect: 'manual' });
  expect([moved.status, moved.headers.get('location')]).toEqual([301, `${other}/dav/`]);
  await fetch(`${other}/dav/`, request);
  expect((await fetch(url, request)).url).toBe(`${other}/dav/`);
  await expect(fetch(url, { redirect: 'error' })).rejects.toThrow(/перенаправляет/);
  // In order: the home server for the manual redirect, the other server asked directly, home and
  // then the other for the followed redirect, and home for `redirect: 'error'`, which must stop
  // there. At home, `LOGIN` replaces the library's header; elsewhere, even that header is dropped.
  expect(heard).toEqual([BASIC, undefined, BASIC, undefined, BASIC]);
});

it('gives the answer as a web response, with or without a body, and keeps the limits', async () => {
  const url = await serve((request, response) => {
    if (request.method === 'DELETE') return response.writeHead(204).end();
    if (request.url === '/silent') return undefined;
    return request.pipe(response.writeHead(207, { etag: '"1"' }));
  });
  const fetch = makeFetch({ url, maxBytes: 20 });
  const answer = await fetch(new URL(url), { method: 'PUT', body: 'BEGIN:VCARD' });
  expect([answer.ok, answer.status, answer.headers.get('etag'), await answer.text()]).toEqual([
    true,
    207,
    '"1"',
    'BEGIN:VCARD',
  ]);
  expect((await fetch(url, { method: 'DELETE' })).status).toBe(204);
  // The server echoes the body, so 21 bytes come back, one more than `maxBytes` allows.
  await expect(fetch(url, { method: 'PUT', body: 'a'.repeat(21) })).rejects.toThrow(/больше 20/);
  await expect(makeFetch({ url, silenceMs: 50 })(`${url}/silent`)).rejects.toThrow(/не отвечает/);
  await expect(fetch(`${url}/silent`, { signal: AbortSignal.abort() })).rejects.toThrow(/abort/);
});
