import { connect, createServer } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';

/** Systems give the ports from 32768 on to outgoing connections: one of those could be taken before the server has it. */
const [FIRST, LAST] = [10_000, 32_000];

/** A port for a server that cannot choose one by itself. */
export const freePort = (): Promise<number> =>
  new Promise((resolve) => {
    const port = FIRST + Math.floor(Math.random() * (LAST - FIRST));
    const server = createServer().listen(port, '127.0.0.1', () => server.close(() => resolve(port)));
    server.once('error', () => resolve(freePort()));
  });

const accepts = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1');
    socket.once('connect', () => resolve(true)).once('error', () => resolve(false));
    socket.once('connect', () => socket.destroy());
  });

/** Waits until a server that is starting takes connections. */
export async function waitForPort(port: number): Promise<void> {
  // Starting takes a busy machine long.
  for (const end = Date.now() + 60_000; Date.now() < end; await delay(25)) if (await accepts(port)) return;
  throw new Error(`Nobody answers on port ${port}`);
}
