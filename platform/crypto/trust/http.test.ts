/*
 * Runs `sendRequest` against servers started by `serve`, to check that a POST survives a redirect
 * and that an error status rejects.
 */
import { afterEach, expect, it } from 'vitest';
import { closeServers, serve } from '../../http/test/servers';
import { sendRequest } from './http';

afterEach(closeServers);

it('posts a question with its type, also to where the service has moved', async () => {
  const url = await serve((request, response) => {
    // Clients may turn a POST into a GET after a 301. The echoed method, type and body show that
    // `repeatPost` prevents this.
    if (request.url === '/old') return response.writeHead(301, { location: '/new' }).end();
    const { method, headers } = request;
    return request.on('data', (data) => response.end(`${method} ${headers['content-type']} ${data}`));
  });
  const request = {
    url: `${url}/old`,
    body: Buffer.from('question'),
    contentType: 'application/ocsp-request',
  };
  expect(Buffer.from(await sendRequest(request)).toString()).toBe('POST application/ocsp-request question');
});

it('takes an error page for no answer', async () => {
  const url = await serve((_, response) => response.writeHead(503).end('later'));
  await expect(sendRequest({ url })).rejects.toThrow(/отвечает: 503/);
});
