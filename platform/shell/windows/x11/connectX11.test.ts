/*
 * Starts an Xvfb server and checks that `connectX11` finds the window of a separate process by its
 * process id. That process sets the id late, and the server has reset after an earlier connection,
 * so stale atom numbers would show up as well.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectX11 } from './connectX11';

let server: ChildProcess;
let display: string;
beforeAll(async () => {
  // `-displayfd 3` lets Xvfb pick a free display and write its number to descriptor 3, the fourth
  // `stdio` entry, once it is ready: `99` and a newline become `:99`.
  server = spawn('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const [number] = (await once(server.stdio[3] as Readable, 'data')) as [Buffer];
  display = `:${number.toString().trim()}`;
});
afterAll(async () => {
  // Listens before the kill, so that the exit cannot be missed.
  const ended = once(server, 'exit');
  server.kill();
  await ended;
});

/** Creates a window, and sets its process id 200 ms later. */
const BROWSER = `
  require('x11').createClient({ display: process.argv[1] }, (_, { client, screen }) => {
    const window = client.AllocID();
    client.CreateWindow(window, screen[0].root, 0, 0, 800, 600);
    setTimeout(() => client.InternAtom(false, '_NET_WM_PID', (_, name) => {
      const pid = Buffer.alloc(4);
      pid.writeUInt32LE(process.pid);
      client.ChangeProperty(0, window, name, client.atoms.CARDINAL, 32, pid);
    }), 200);
  });`;

test('finds the window of a slow browser, also on a screen that has begun anew', async () => {
  // The X server resets when its last client disconnects.
  (await connectX11(display)).close();
  await wait(300);
  const system = await connectX11(display);
  const browser = spawn(process.execPath, ['-e', BROWSER, display], { stdio: 'inherit' });
  const shape = { width: 800, height: 600, isResizable: true, isFrameless: true, isHidden: false };
  const owner = { pid: browser.pid! } as Parameters<typeof system.expect>[1];
  // No `await` lies between `spawn` and `expect`, so the listener is in place before an event of
  // the new window can be handled. After giving up, `found` resolves with undefined.
  expect(await system.expect(shape, owner).found).toBeDefined();
  browser.kill();
  system.close();
});
