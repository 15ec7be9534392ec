/*
 * Runs `framedWindows` on an X11 display of its own and reads a pixel to learn which window is on
 * top. The mock makes the shell use `framedWindows` there, although `findDisplay` would try
 * `connectX11`.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openTestShell, type TestShell } from '../testing/openTestShell';
import { soon } from '../testing/soon';
import { startDisplay, type TestDisplay } from '../testing/startDisplay';
import { framedWindows } from './framedWindows';

// Tests the windows of other systems under X11, where the screen can be read.
vi.mock('./findDisplay', () => ({
  findDisplay: () => Promise.resolve({ display: 'x11', windows: framedWindows }),
}));

let display: TestDisplay;
let desk: TestShell;

beforeAll(async () => {
  display = await startDisplay('1200x800');
  // Must come before the shell opens, so that the shell starts with this display's variables.
  for (const [name, value] of Object.entries(display.env)) vi.stubEnv(name, value);
  desk = await openTestShell();
});
afterAll(async () => {
  await desk.close();
  await display.stop();
});

test('a hidden window does not cover the one that is shown meanwhile, and comes up when it is asked for', async () => {
  const red = 0xff0000;
  const blue = 0x0000ff;
  const middle = () => display.colorAt(400, 400);
  await desk.open('<style>body { background: #f00 }</style>');
  await soon(async () => expect(await middle()).toBe(red));
  const { shellWindow } = await desk.open('<style>body { background: #00f }</style>', { isHidden: true });
  await soon(async () => expect(await shellWindow.state()).toMatchObject({ isVisible: false }));
  // `isVisible` is false even before the native window has arrived, and the pixel is red already.
  // Without this pause, the next check could pass before the hidden window had a chance to cover
  // the red one.
  await wait(500);
  expect(await middle()).toBe(red);
  await shellWindow.show();
  await soon(async () => expect(await middle()).toBe(blue));
  expect(await shellWindow.state()).toMatchObject({ isVisible: true, isMinimized: false });
});
