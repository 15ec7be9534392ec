/** Test servers on loopback. `closeServers` stops them all. */
import { createServer as createHttp, type RequestListener, type Server } from 'node:http';
import { createServer as createHttps } from 'node:https';
import { connect, createServer as createTcp, type AddressInfo, type Server as TcpServer } from 'node:net';
import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';
import type { Holder } from '../../crypto/test/openssl';

const closers: (() => void)[] = [];

async function portOf(server: TcpServer): Promise<number> {
  const open = new Set<Socket>();
  server.on('connection', (socket: Socket) => {
    // A plain TCP socket without an `error` listener would throw when the client resets the
    // connection, and end the test run.
    open.add(socket.on('error', () => undefined).once('close', () => open.delete(socket)));
  });
  closers.push(() => {
    server.close();
    // `server.close()` only stops listening; connections that are kept alive or wait for an answer
    // stay open until they are destroyed.
    open.forEach((socket) => socket.destroy());
  });
  // Port 0 lets the system choose a free port, so test files can run side by side. The number is
  // known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

/**
 * `splice(0)` empties the list as it returns it, so no server is closed twice.
 */
export const closeServers = (): void => closers.splice(0).forEach((close) => close());

export const serve = async (answer: RequestListener): Promise<string> =>
  `http://127.0.0.1:${await portOf(createHttp(answer))}`;

/** The URL has the host `localhost`, whatever the certificate says. */
export async function serveSecure({ certificateFile, keyFile }: Holder, answer: RequestListener) {
  const files = { cert: readFileSync(certificateFile), key: readFileSync(keyFile) };
  return `https://localhost:${await portOf(createHttps(files, answer))}`;
}

/** Starts a plain TCP server. `speak` gets each connection. */
export const serveBytes = async (speak: (socket: Socket) => void): Promise<string> =>
  `http://127.0.0.1:${await portOf(createTcp(speak))}`;

/** Starts a proxy that requires this login and records the requests that it forwards. */
export async function serveProxy(login: string): Promise<{ address: string; passed: string[] }> {
  const passed: string[] = [];
  const allowed = `Basic ${Buffer.from(login).toString('base64')}`;
  const proxy: Server = createHttp((request, response) => {
    if (request.headers['proxy-authorization'] !== allowed) return response.writeHead(407).end();
    passed.push(`${request.method} ${request.url}`);
    return response.end('through the proxy');
  });
  // Node.js reports CONNECT by this event and not to the request listener, so the login has to be
  // checked here again. There is no response object either, and the status lines are written by
  // hand.
  proxy.on('connect', (request, socket) => {
    if (request.headers['proxy-authorization'] !== allowed) {
      return socket.end('HTTP/1.1 407 Login\r\n\r\n');
    }
    passed.push(`CONNECT ${request.url}`);
    const [host, port] = request.url!.split(':');
    const onward = connect(Number(port), host, () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      onward.pipe(socket).pipe(onward);
    });
    // If the target cannot be reached, `close` follows the ignored error, and the client sees a
    // broken connection instead of waiting.
    return onward.on('error', () => undefined).on('close', () => socket.destroy());
  });
  return { address: `127.0.0.1:${await portOf(proxy)}`, passed };
}
