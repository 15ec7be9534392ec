import { createServer, type RequestListener, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { connect, type AddressInfo } from 'node:net';
import { readFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { openssl, testFolder } from '../test/openssl';
import { sendRequest, type HttpRequest } from './http';

const servers: Server[] = [];
const port = (server: Server): number => (server.address() as AddressInfo).port;

async function listening(server: Server): Promise<Server> {
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return server;
}

async function serve(answer: RequestListener): Promise<string> {
  return `http://127.0.0.1:${port(await listening(createServer(answer)))}`;
}

/** A proxy that asks for a login and notes what it passed on. */
async function serveProxy(login: string): Promise<{ address: string; passed: string[] }> {
  const passed: string[] = [];
  const allowed = `Basic ${Buffer.from(login).toString('base64')}`;
  const proxy = createServer((request, response) => {
    if (request.headers['proxy-authorization'] !== allowed) return response.writeHead(407).end();
    passed.push(`${request.method} ${request.url}`);
    return response.end('through the proxy');
  });
  proxy.on('connect', (request, socket) => {
    if (request.headers['proxy-authorization'] !== allowed) {
      return socket.end('HTTP/1.1 407 Login\r\n\r\n');
    }
    passed.push(`CONNECT ${request.url}`);
    const [host, to] = request.url!.split(':');
    const onward = connect(Number(to), host, () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      onward.pipe(socket).pipe(onward);
    });
    return onward.on('error', () => undefined).on('close', () => socket.destroy());
  });
  return { address: `127.0.0.1:${port(await listening(proxy))}`, passed };
}

async function textOf(request: HttpRequest): Promise<string> {
  return Buffer.from(await sendRequest(request)).toString();
}

afterEach(async () => {
  for (const server of servers.splice(0)) {
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
  }
});

describe('requests to services', () => {
  it('posts a body with its type, also to where the service has moved', async () => {
    const url = await serve((request, response) => {
      if (request.url === '/old') return response.writeHead(301, { location: '/new?a=1' }).end();
      const { 'content-type': type, authorization } = request.headers;
      return request.on('data', (data) =>
        response.end(`${request.method} ${request.url} ${type} ${authorization} ${data}`),
      );
    });
    const request = { contentType: 'application/ocsp-request', login: { user: 'пётр', password: 'a:b' } };
    expect(await textOf({ ...request, url: `${url}/old`, body: Buffer.from('question') })).toBe(
      `POST /new?a=1 application/ocsp-request Basic ${Buffer.from('пётр:a:b').toString('base64')} question`,
    );
  });

  it('keeps a login from the host that a redirect names', async () => {
    const other = await serve((request, response) => response.end(String(request.headers.authorization)));
    const url = await serve((_, response) => response.writeHead(307, { location: other }).end());
    expect(await textOf({ url, login: { user: 'ivan', password: 'secret' } })).toBe('undefined');
  });

  it.each<[string, RequestListener, Partial<HttpRequest>, RegExp]>([
    ['an error page', (_, response) => response.writeHead(503).end('later'), {}, /отвечает: 503/],
    [
      'redirects without end',
      (_, response) => response.writeHead(302, { location: '/' }).end(),
      {},
      /без конца/,
    ],
    [
      'a redirect to a file',
      (_, response) => response.writeHead(302, { location: 'file:///etc/passwd' }).end(),
      {},
      /http или https/,
    ],
    ['silence', () => undefined, { timeoutMs: 100 }, /не отвечает 0.1 с/],
    ['an answer that never ends', (_, response) => response.write('a'), { timeoutMs: 100 }, /не отвечает/],
    [
      'too long an answer',
      (_, response) => response.end(Buffer.alloc(5000)),
      { maxBytes: 4000 },
      /больше 4000/,
    ],
    ['a broken connection', (request) => request.socket.destroy(), {}, /Нет связи/],
  ])('ends with an error at %s', async (_, answer, options, message) => {
    await expect(sendRequest({ url: await serve(answer), ...options })).rejects.toThrow(message);
  });

  it('goes through a proxy with its login, and says when the proxy refuses it', async () => {
    const { address, passed } = await serveProxy('ivan:secret');
    const request = { url: 'http://stamps.invalid/tsp?x=1', body: Buffer.from('a') };
    expect(await textOf({ ...request, proxy: { address, user: 'ivan', password: 'secret' } })).toBe(
      'through the proxy',
    );
    expect(passed).toEqual(['POST http://stamps.invalid/tsp?x=1']);
    const refused = sendRequest({ ...request, proxy: { address: `http://${address}`, user: 'ivan' } });
    await expect(refused).rejects.toThrow('Прокси-сервер отвечает: 407');
  });
});

describe('requests over https', () => {
  let files: { key: Buffer; cert: Buffer };

  beforeAll(() => {
    const made = ['-keyout', 'tls.key', '-out', 'tls.pem', '-addext', 'subjectAltName=IP:127.0.0.1'];
    openssl(['req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-subj', '/CN=local', ...made]);
    files = { key: readFileSync(`${testFolder()}/tls.key`), cert: readFileSync(`${testFolder()}/tls.pem`) };
  });
  afterAll(() => {
    delete process.env.NODE_TLS_REJECT_UNAUTHORIZED;
  });

  const serveSecure = async (answer: RequestListener): Promise<string> =>
    `https://127.0.0.1:${port(await listening(createSecureServer(files, answer)))}`;

  it('refuses a service that nobody vouches for', async () => {
    const url = await serveSecure((_, response) => response.end('never seen'));
    await expect(sendRequest({ url })).rejects.toThrow(/self-signed/);
    const { address } = await serveProxy(':');
    await expect(sendRequest({ url, proxy: { address, user: '', password: '' } })).rejects.toThrow(/407/);
  });

  it('opens a tunnel through the proxy and never follows a redirect out of the protection', async () => {
    process.env.NODE_TLS_REJECT_UNAUTHORIZED = '0';
    const open = await serve((_, response) => response.end('never seen'));
    const url = await serveSecure((request, response) =>
      request.url === '/' ? response.end('protected') : response.writeHead(302, { location: open }).end(),
    );
    const { address, passed } = await serveProxy('ivan:secret');
    const proxy = { address, user: 'ivan', password: 'secret' };
    expect(await textOf({ url, proxy })).toBe('protected');
    expect(passed).toEqual([`CONNECT ${new URL(url).host}`]);
    await expect(sendRequest({ url: `${url}/away`, proxy })).rejects.toThrow(/на открытый/);
  });
});
