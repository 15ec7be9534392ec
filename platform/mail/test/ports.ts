import { connect, createServer } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';

/** Systems use the ports from 32768 on for outgoing connections, which could take a port before the server opens it. */
const [FIRST, LAST] = [10_000, 32_000];
/** Test files that run in parallel use separate ranges of ports. Each uses the ports of its range in turn. */
const SHARES = 16;
const SHARE = Math.floor((LAST - FIRST) / SHARES);
const start = FIRST + (Number(process.env.VITEST_POOL_ID ?? 0) % SHARES) * SHARE;
let drawn = Math.floor(Math.random() * SHARE);

/** Returns a free port, for servers that cannot choose one themselves. */
export const freePort = (): Promise<number> =>
  new Promise((resolve) => {
    const port = start + (drawn++ % SHARE);
    const server = createServer().listen(port, '127.0.0.1', () => server.close(() => resolve(port)));
    server.once('error', () => resolve(freePort()));
  });

const accepts = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1');
    socket.once('connect', () => resolve(true)).once('error', () => resolve(false));
    socket.once('connect', () => socket.destroy());
  });

/** Waits until a server accepts connections. */
export async function waitForPort(port: number): Promise<void> {
  // On a busy machine, a server may take long to start.
  for (const end = Date.now() + 60_000; Date.now() < end; await delay(25)) if (await accepts(port)) return;
  throw new Error(`Nobody answers on port ${port}`);
}
