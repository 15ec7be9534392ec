/*
 * Runs `exchange` against servers started inside each test, so real sockets carry what is checked.
 * HTTP-level servers cover methods, redirects and files, while raw byte servers produce answers
 * that a regular HTTP server would not send. Most cases compare either the echoed request or the
 * text of the rejection. Limits are cut to milliseconds where a test has to wait for them to
 * expire. The servers are shut down after each test, so no test can rely on one started earlier.
 */
import { existsSync, readFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import type { Socket } from 'node:net';
import { afterEach, describe, expect, it } from 'vitest';
import { testFile } from '../crypto/test/openssl';
import { exchange, type HttpAnswer, type HttpRequest } from './exchange';
import { FileInBase64, jsonWithFiles } from './jsonWithFiles';
import { closeServers, serve, serveBytes, serveProxy } from './test/servers';

afterEach(closeServers);

const textOf = ({ body }: HttpAnswer): string => Buffer.from(body).toString();

/** Answers with the method, path, some headers and the body of the request. */
const echo: RequestListener = (request, response) => {
  const parts: Buffer[] = [];
  const { authorization, cookie, depth } = request.headers;
  // Missing headers drop out instead of leaving gaps. The space before the body stays even if the
  // body is empty, which is why some expected texts end with a space.
  const about = [request.method, request.url, depth, authorization, cookie].filter(Boolean).join(' ');
  request
    .on('data', (part: Buffer) => parts.push(part))
    .on('end', () =>
      response.writeHead(request.url === '/bad' ? 500 : 207).end(`${about} ${parts.join('')}`),
    );
};

it.each(['PROPFIND', 'REPORT', 'PUT', 'DELETE', 'OPTIONS'])(
  'sends %s with headers and body',
  async (method) => {
    // The path makes `echo` answer 500, so each method also shows that an error status is returned
    // as an answer and does not reject.
    const url = `${await serve(echo)}/bad`;
    const answer = await exchange({ url, method, headers: { Depth: '1' }, body: 'да' });
    expect([answer.statusCode, textOf(answer)]).toEqual([500, `${method} /bad 1 да`]);
  },
);

describe('redirects', () => {
  // Non-ASCII letters check the UTF-8 encoding of the login, and the colon in the password checks
  // that it is passed on unchanged.
  const login = { user: 'пётр', password: 'a:b' };
  const basic = `Basic ${Buffer.from('пётр:a:b').toString('base64')}`;
  const post = { method: 'POST', login, body: 'тело' };

  // Each row gives the status of the redirect, the request, and what `/new` must hear. The login
  // survives in all rows because the server stays the same. For example, a POST answered with 302
  // arrives as a GET whose echo ends after the login and a space, as its body is gone.
  it.each<[string, number, Partial<HttpRequest>, string]>([
    ['a POST becomes a GET', 302, post, `GET /new ${basic} `],
    [
      'a service that moved gets the POST again',
      301,
      { ...post, repeatPost: true },
      `POST /new ${basic} тело`,
    ],
    ['the same is asked for again', 307, { ...post, method: 'PUT' }, `PUT /new ${basic} тело`],
    ['other methods stay', 301, { method: 'PROPFIND', login }, `PROPFIND /new ${basic} `],
  ])('%s', async (_, status, request, heard) => {
    const url = await serve((incoming, response) => {
      if (incoming.url === '/new') return echo(incoming, response);
      // Without `resume()` the request body would stay unread and `end` would never fire, so the
      // redirect would not be sent.
      return incoming.resume().on('end', () => response.writeHead(status, { location: '/new' }).end());
    });
    expect(textOf(await exchange({ ...request, url, followRedirects: true }))).toBe(heard);
  });

  it('carry neither login nor body to another server', async () => {
    const heard: string[] = [];
    const other = await serve((request, response) => {
      // `JSON.stringify` writes missing headers in an array as null, so `["GET",null,null]` means
      // that neither login nor cookie arrived.
      heard.push(JSON.stringify([request.method, request.headers.authorization, request.headers.cookie]));
      response.end();
    });
    const url = await serve((request, response) => {
      request.resume().on('end', () => response.writeHead(307, { location: other }).end());
    });
    const request = { url, login, headers: { Cookie: 'a=1' }, followRedirects: true };
    expect(await exchange(request)).toMatchObject({ statusCode: 200, url: `${other}/` });
    // 307 demands the same method and body again, so the exchange has to fail here instead of
    // following. `heard` still holds just the entry of the GET before it.
    await expect(exchange({ ...request, method: 'POST', body: 'тело' })).rejects.toThrow(/не отправлены/);
    expect(heard).toEqual(['["GET",null,null]']);
  });

  it('lead to no answer of a stranger where only the server itself counts, and never drop what it has to take', async () => {
    const other = await serve(echo);
    const url = await serve((request, response) => {
      if (request.url === '/new') return echo(request, response);
      const location = request.url === '/away' ? other : '/new';
      return request.resume().on('end', () => response.writeHead(302, { location }).end());
    });
    // `request` is spread last, so a case can override the POST defaults.
    const ask = (path: string, request: Partial<HttpRequest>) =>
      exchange({ ...post, url: `${url}${path}`, followRedirects: true, ...request });
    await expect(ask('/away', { onlyAtOrigin: true })).rejects.toThrow(/ответ оттуда не принимается/);
    expect(textOf(await ask('/', { onlyAtOrigin: true }))).toBe(`GET /new ${basic} `);
    // Following a 302 would turn this POST into a GET without its body, so the redirect itself is
    // the answer.
    expect(await ask('/', { keepsBody: true })).toMatchObject({ statusCode: 302 });
  });

  // In the first row every path redirects to `/`, so the exchange gives up after 11 requests: the
  // first one and 10 redirects.
  it.each([
    ['/', /без конца/],
    ['file:///etc/passwd', /http или https/],
  ])('to %s end with an error', async (location, message) => {
    const url = await serve((_, response) => response.writeHead(302, { location }).end());
    await expect(exchange({ url, followRedirects: true })).rejects.toThrow(message);
  });
});

describe('a server', () => {
  // Ends without the blank line, so each case decides whether the headers are ever complete.
  const head = 'HTTP/1.1 200 OK\r\n';
  const forEver = (socket: Socket, piece: string): void => {
    // The next piece waits until the last one is written, then for `setImmediate`, so that timers
    // and the client in the same process get their turn. The loop ends once the socket is
    // destroyed.
    const more = (): void => void (socket.destroyed || socket.write(piece, () => setImmediate(more)));
    more();
  };
  const once = (speak: (socket: Socket) => void) => (socket: Socket) =>
    void socket.once('data', () => speak(socket));

  // Repeated `100 Continue` answers must not count as progress, or the 50 ms of silence would
  // never be reached. The announced 9999999999 bytes exceed the default limit of 536870912, and as
  // no body follows, the length in the header alone must cause the error.
  it.each<[string, (socket: Socket) => void, Partial<HttpRequest>, RegExp]>([
    ['is silent after connecting', () => undefined, { silenceMs: 50 }, /не отвечает 0.05 с/],
    ['is silent after the headers', once((s) => s.write(`${head}\r\n`)), { silenceMs: 50 }, /не отвечает/],
    [
      'is silent in the middle of the body',
      once((s) => s.write(`${head}Content-Length: 9\r\n\r\nabc`)),
      { silenceMs: 50 },
      /не отвечает/,
    ],
    [
      'always has a little more to say',
      once((s) =>
        forEver(
          s.on('error', () => undefined),
          `HTTP/1.1 100 Continue\r\n\r\n`,
        ),
      ),
      { silenceMs: 50 },
      /не отвечает/,
    ],
    [
      'sends a body without end',
      once((s) => {
        // Without Content-Length the body lasts until the connection closes, so the limit can be
        // noticed only by counting: pieces of 1000 bytes pass 100000 with the 101st.
        s.write(`${head}\r\n`);
        forEver(s, 'a'.repeat(1000));
      }),
      { maxBytes: 100_000 },
      /больше 100000/,
    ],
    [
      'drips for longer than all may take',
      once((s) => {
        s.write(`${head}\r\n`);
        // A byte every 20 ms keeps the silence limit of 10 s from expiring, which leaves the total
        // limit of 200 ms to end the request.
        const timer = setInterval(() => s.write('a'), 20);
        s.once('close', () => clearInterval(timer));
      }),
      { timeoutMs: 200, silenceMs: 10_000 },
      /не ответил за 0.2 с/,
    ],
    ['announces too much', once((s) => s.write(`${head}Content-Length: 9999999999\r\n\r\n`)), {}, /больше/],
    ['sends headers without end', once((s) => forEver(s, `${head}X: ${'a'.repeat(9000)}`)), {}, /заголовки/],
    ['hangs up', (s) => s.end(), {}, /прервано/],
    ['resets the connection', once((s) => s.resetAndDestroy()), {}, /прервано/],
    [
      'resets in the middle of the body',
      once((s) => s.write(`${head}\r\nabc`, () => setTimeout(() => s.resetAndDestroy(), 20))),
      {},
      /прервано/,
    ],
    ['ends before its body does', once((s) => s.end(`${head}Content-Length: 9\r\n\r\nabc`)), {}, /прервано/],
    ['speaks another language', once((s) => s.end('220 mail ready\r\n')), {}, /Нет связи/],
  ])('that %s ends the request with an error', async (_, speak, request, message) => {
    await expect(exchange({ ...request, url: await serveBytes(speak) })).rejects.toThrow(message);
  });

  it('may take its time with a large body as long as something moves, and is not heard after the headers', async () => {
    const url = await serve((request, response) => {
      const started = performance.now();
      let length = 0;
      request.on('data', (part: Buffer) => {
        length += part.length;
        // For 3.5 s each part is followed by a pause of 6 ms, which stretches the upload beyond
        // the silence limit of 3 s. Sending must therefore restart that limit. Afterwards the rest
        // is read at full speed.
        if (performance.now() - started > 3500) return;
        request.pause();
        setTimeout(() => request.resume(), 6);
      });
      // The answer is never ended, so waiting for its body would run into the silence limit;
      // `headersOnly` has to return before that.
      request.on('end', () => response.writeHead(200, { 'x-length': length }).write('more will never come'));
    });
    const answer = await exchange({
      url,
      method: 'POST',
      body: Buffer.alloc(50_000_000),
      silenceMs: 3000,
      headersOnly: true,
    });
    expect(answer.headers).toContain('x-length: 50000000');
  });

  it('may refuse a body before it has taken it', async () => {
    // The handler ignores the request body. An error status counts at once, whereas a 2xx status
    // would have to wait until everything is sent.
    const url = await serve((_, response) => response.writeHead(413).end('слишком много'));
    const answer = await exchange({ url, method: 'POST', body: Buffer.alloc(50_000_000) });
    expect([answer.statusCode, textOf(answer)]).toEqual([413, 'слишком много']);
  });
});

describe('a server that accepts before it has taken the whole body', () => {
  const body = Buffer.alloc(10_000_000);
  // The body is `ok` whatever length is announced. With 50, the other 48 bytes never come, and
  // `statusOnly` turns the two seconds of silence into an empty body instead of an error.
  const accept = (length: number) => `HTTP/1.1 200 OK\r\ncontent-length: ${length}\r\n\r\nok`;

  it.each([2, 50])('gets the rest of it, also when it has sent 2 of %s bytes', async (promised) => {
    let length = 0;
    const url = await serveBytes((socket) => {
      socket.once('data', () => socket.write(accept(promised)));
      socket.on('data', (part) => (length += part.length));
    });
    const answer = await exchange({ url, method: 'POST', body, statusOnly: true });
    expect(answer.statusCode).toBe(200);
    // `length` includes the request headers, so a complete request exceeds the body's size.
    // Polling allows for parts that the server receives after the client is done.
    await expect.poll(() => length).toBeGreaterThan(body.length);
  });

  // `statusOnly` forgives failures while the answer is read, not while the request is sent: the
  // 200 is worth nothing if the body could not be delivered.
  it('has accepted nothing when it hangs up then', async () => {
    const url = await serveBytes(
      (socket) => void socket.once('data', () => socket.end(accept(2)).destroySoon()),
    );
    await expect(exchange({ url, method: 'POST', body, statusOnly: true })).rejects.toThrow(/Нет связи/);
  });
});

it('ends when its caller gives up', async () => {
  const url = await serve(() => undefined);
  await expect(exchange({ url, signal: AbortSignal.timeout(50) })).rejects.toThrow(/timeout/);
  await expect(exchange({ url, signal: AbortSignal.abort() })).rejects.toThrow(/abort/);
});

it('saves the body of an answer, but not the page of an error', async () => {
  const content = Buffer.alloc(500_000, 'содержимое');
  const url = await serve((request, response) =>
    response.writeHead(request.url === '/missing' ? 404 : 200).end(content),
  );
  // The path must not exist yet, because saving refuses to overwrite. The order below depends on
  // this: the 404 leaves no file, the next call creates it, and the last one fails because it is
  // there.
  const saveTo = `${testFile('there', '')}.new`;
  expect(await exchange({ url: `${url}/missing`, saveTo })).toMatchObject({ statusCode: 404 });
  expect(existsSync(saveTo)).toBe(false);
  expect((await exchange({ url, saveTo })).body).toHaveLength(0);
  expect(readFileSync(saveTo).equals(content)).toBe(true);
  await expect(exchange({ url, saveTo })).rejects.toThrow(/Не удалось записать файл/);
});

it('writes files into a JSON body piece by piece', async () => {
  const content = Buffer.alloc(500_000, 'содержимое');
  // The sizes 500000, 499999 and 0 leave remainders of 2, 1 and 0 when divided by 3, which covers
  // each kind of Base64 padding. The quote in `id` has to be escaped in the JSON.
  const files = [content, content.subarray(1), Buffer.alloc(0)].map((bytes, i) => ({
    id: `${i}"`,
    out: new FileInBase64(testFile(`out${i}`, bytes)),
  }));
  const url = await serve(echo);
  const answer = await exchange({ url, method: 'POST', body: await jsonWithFiles({ files, last: null }) });
  expect(JSON.parse(textOf(answer).slice('POST / '.length))).toEqual({
    files: [content, content.subarray(1), Buffer.alloc(0)].map((bytes, i) => ({
      id: `${i}"`,
      out: bytes.toString('base64'),
    })),
    last: null,
  });
});

it('goes through a proxy with its login, and says when the proxy refuses it', async () => {
  const { address, passed } = await serveProxy('ivan:secret');
  // Names under `.invalid` never resolve, so an answer can come only if the proxy receives the
  // full URL and the client does not look up the host itself.
  const request = { url: 'http://stamps.invalid/tsp?x=1', method: 'POST', body: 'a' };
  const answer = await exchange({ ...request, proxy: { address, user: 'ivan', password: 'secret' } });
  expect([textOf(answer), passed]).toEqual(['through the proxy', ['POST http://stamps.invalid/tsp?x=1']]);
  expect(await exchange({ ...request, proxy: { address: `http://${address}` } })).toMatchObject({
    statusCode: 407,
  });
  const silent = { address: await serveBytes(() => undefined) };
  await expect(exchange({ ...request, proxy: silent, silenceMs: 50 })).rejects.toThrow(
    /^stamps\.invalid через прокси-сервер 127\.0\.0\.1:\d+ не отвечает/,
  );
});
