/*
 * Sends ratings to a local HTTP server and checks the form it receives and the result for
 * different statuses. The path chooses the status: `/taken` gives 200, any other 201.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, expect, it } from 'vitest';
import { sendAppEvaluation } from './appRating';

const heard: string[] = [];
const server = createServer(async (request, response) => {
  // Each request adds two entries, the authorization header and then the body, so indexes 0 and 1
  // belong to the first.
  heard.push(request.headers.authorization ?? '', await text(request));
  response.writeHead(request.url === '/taken' ? 200 : 201).end();
});
afterAll(() => server.close());

it('sends each field of a rating as a part of its own, and takes nothing but 200 for a success', async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const rating = { stars: 5, comment: 'Удобно', system: { type: 'Linux' } };
  expect(await sendAppEvaluation(rating, { url: `${url}/taken`, token: 'abc' })).toEqual({ success: true });
  expect(heard[0]).toBe('Bearer abc');
  for (const part of ['name="stars"\r\n\r\n5', 'Удобно', '{"type":"Linux"}'])
    expect(heard[1]).toContain(part);
  expect(await sendAppEvaluation(rating, { url, token: 'abc' })).toEqual({ success: false });
  // Without an address argument the build constants apply, and the failure must arrive as a
  // rejection, not as `success: false`.
  await expect(sendAppEvaluation(rating)).rejects.toMatchObject({
    title: 'Ошибка отправки оценки приложения',
  });
});
