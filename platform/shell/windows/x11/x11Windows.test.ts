/*
 * Drives real shell windows on a 1600x1000 test display and checks them from outside with xdotool
 * and xprop, and from inside through the page. The tests share one display and one shell, except
 * the last, which opens a shell of its own to quit it. A window left open would disturb the next
 * test, so the tests close theirs, and `openMain` first waits until none is visible. Window
 * managers act with a delay, which is why most checks are repeated through `soon`.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { runXdotool } from '../../testing/runXdotool';
import { openTestShell, type TestShell } from '../../testing/openTestShell';
import { soon } from '../../testing/soon';
import { startDisplay, type TestDisplay } from '../../testing/startDisplay';
import type { ShellWindow } from '../../types';

let display: TestDisplay;
let desk: TestShell;

beforeAll(async () => {
  display = await startDisplay('1600x1000');
  // Must come before the shell opens: programs started from here inherit these variables and so
  // reach the test display.
  for (const [name, value] of Object.entries(display.env)) vi.stubEnv(name, value);
  desk = await openTestShell();
});
afterAll(async () => {
  // The shell closes while its display still runs.
  await desk.close();
  await display.stop();
});

/**
 * Returns the ids of the visible windows, or an empty list if there are none. `spawnSync` does not
 * throw when xdotool exits with an error, so a search without a match needs no special case.
 */
function seenWindows(): string[] {
  for (;;) {
    const { stdout, stderr } = spawnSync('xdotool', ['search', '--onlyvisible', '--class', 'shell-test']);
    // xdotool fails if a window closes during its search.
    if (!String(stderr).includes('X Error')) return String(stdout).split('\n').filter(Boolean);
  }
}

/** Where the only window on the screen is: left, top, width, height. */
function place(): number[] {
  const [id = ''] = seenWindows();
  const text = runXdotool('getwindowgeometry', '--shell', id);
  // A line missing from the output gives NaN, which matches no expected place.
  return ['X', 'Y', 'WIDTH', 'HEIGHT'].map((name) =>
    Number(new RegExp(`^${name}=(.*)$`, 'm').exec(text)?.[1]),
  );
}

/**
 * Presses at `from`, visits the points of `path` and releases at the last one. The pauses let the
 * window manager and the page follow each step; the one at the end keeps a check that nothing
 * moved from passing too early.
 */
async function drag(from: [number, number], ...path: [number, number][]): Promise<void> {
  runXdotool('mousemove', ...from, 'mousedown', 1);
  for (const point of path) {
    await wait(150);
    runXdotool('mousemove', ...point);
  }
  await wait(150);
  runXdotool('mouseup', 1);
  await wait(150);
}

const SIZE = { width: 1200, height: 700, minWidth: 900, minHeight: 500 };
const MARKUP = `<style>body { margin: 0 }</style>
  <div data-window-drag style="height: 40px; background: #27548a"><button>Вкладка</button></div><input>`;

/**
 * Opens the window hidden and shows it afterwards, so that the tests begin with exactly one
 * visible window in its final place.
 */
async function openMain(): Promise<{ shellWindow: ShellWindow; page: Page }> {
  // The window of the previous test may still be closing.
  await soon(() => expect(seenWindows()).toEqual([]));
  const opened = await desk.open(MARKUP, { ...SIZE, isFrameless: true, isHidden: true, hidesOnClose: true });
  // A busy window manager hides the window a little later.
  await soon(() => expect(seenWindows()).toEqual([]));
  await opened.shellWindow.show();
  return opened;
}

test('a hidden window is first seen in its size, without a frame, in the middle, with the focus', async () => {
  const { shellWindow, page } = await openMain();
  // The middle of the screen: (1600 - 1200) / 2 = 200 and (1000 - 700) / 2 = 150.
  expect(place()).toEqual([200, 150, 1200, 700]);
  // The page fills the whole window: the browser shows no warning above it.
  expect(await page.evaluate(() => innerHeight)).toBe(700);
  const [id = ''] = seenWindows();
  expect(execFileSync('xprop', ['-id', id, '_NET_FRAME_EXTENTS'], { encoding: 'utf8' })).toContain(
    '0, 0, 0, 0',
  );
  await soon(() => expect(runXdotool('getwindowfocus')).toBe(id));
  await shellWindow.close();
  await soon(() => expect(seenWindows()).toEqual([]));
});

test('a window keeps to the screen, whatever size it asks for', async () => {
  // The height of 1200 exceeds the screen's 1000, so even the minimum height gives way. The width
  // fits and is centred: (1600 - 1280) / 2 = 160.
  const shape = { width: 1280, height: 1200, minWidth: 1280, minHeight: 1200 };
  const { shellWindow } = await desk.open(MARKUP, { ...shape, isFrameless: true });
  await soon(() => expect(place()).toEqual([160, 0, 1280, 1000]));
  await shellWindow.toggleMaximize();
  await soon(() => expect(place()).toEqual([0, 0, 1600, 1000]));
  await shellWindow.close();
});

test('without a tray, closing minimizes the window again and again, with what was typed', async () => {
  const { shellWindow, page } = await openMain();
  await page.fill('input', 'черновик');
  let closed = 0;
  shellWindow.on('closeRequested', () => closed++);
  for (let times = 1; times <= 3; times++) {
    // `--sync` waits until the window is active; otherwise alt+F4 could go nowhere. The id is
    // looked up anew in each round.
    runXdotool('windowactivate', '--sync', seenWindows()[0] ?? '', 'key', 'alt+F4');
    await soon(() => expect(closed).toBe(times));
    await soon(async () => expect(await shellWindow.state()).toMatchObject({ isMinimized: true }));
    await soon(() => expect(seenWindows()).toEqual([]));
    await shellWindow.show();
    await soon(() => expect(place()).toEqual([200, 150, 1200, 700]));
  }
  // The text is still there, so the page lived through all three rounds instead of being loaded
  // again.
  expect(await page.inputValue('input')).toBe('черновик');
  await shellWindow.close();
});

test('the title bar moves the window, its buttons do not, and the borders keep to the minimum size', async () => {
  const { shellWindow } = await openMain();
  // The title bar covers y from 150 to 190, so the press at 170 hits it. The window moves by the
  // whole way from the press to the last point, -60 and +30: from 200, 150 to 140, 180.
  await drag([700, 170], [710, 180], [640, 200]);
  await soon(() => expect(place()).toEqual([140, 180, 1200, 700]));
  // With the window at 140, 180, this press is 20 right and 12 down from its corner, on the
  // button, so the window must stay.
  await drag([160, 192], [260, 292]);
  await soon(() => expect(place()).toEqual([140, 180, 1200, 700]));
  // The right edge is at 140 + 1200 = 1340, and the press is 2 pixels inside it. Going to 300
  // would leave a width of 162, so the minimum of 900 holds.
  await drag([1338, 500], [1300, 500], [300, 500]);
  await soon(() => expect(place()).toEqual([140, 180, 900, 700]));
  // Pulls the top left corner by -52 and -62. The opposite corner stays at 1040, 880, so the size
  // grows to 900 + 52 = 952 and 700 + 62 = 762.
  await drag([142, 182], [100, 100], [90, 120]);
  await soon(() => expect(place()).toEqual([88, 118, 952, 762]));
  // The title bar now covers y from 118 to 158, so this double click lands on it, to the right of
  // the button.
  runXdotool('mousemove', 600, 140, 'click', '--repeat', 2, '--delay', 50, 1);
  await soon(async () => expect(await shellWindow.state()).toMatchObject({ isMaximized: true }));
  await shellWindow.close();
});

test('of showing, hiding and minimizing at once the last one holds', async () => {
  const { shellWindow } = await openMain();
  // Both calls start before either has finished. The result is checked without `soon`, so the
  // promises may resolve only when the window has reached its final state.
  await Promise.all([shellWindow.hide(), shellWindow.show()]);
  expect(seenWindows()).toHaveLength(1);
  await Promise.all([shellWindow.hide(), shellWindow.show(), shellWindow.hide()]);
  expect(seenWindows()).toEqual([]);
  await shellWindow.show();
  expect(seenWindows()).toHaveLength(1);
  await shellWindow.close();
  await soon(() => expect(seenWindows()).toEqual([]));

  // The first `show` waits for the page.
  const other = await desk.open(MARKUP, { ...SIZE, isHidden: true });
  // `minimize` is called while the first `show` may still be waiting, and must not be undone when
  // that wait ends.
  await Promise.all([other.shellWindow.show(), other.shellWindow.minimize()]);
  await soon(async () => expect(await other.shellWindow.state()).toMatchObject({ isMinimized: true }));
  await other.shellWindow.show();
  await soon(() => expect(seenWindows()).toHaveLength(1));
  await other.shellWindow.close();
});

test('maximized stays maximized after hiding, and minimized comes up again', async () => {
  const { shellWindow } = await openMain();
  await shellWindow.toggleMaximize();
  await soon(() => expect(place()).toEqual([0, 0, 1600, 1000]));
  await shellWindow.hide();
  // Compares the whole state: a hidden window does not count as minimized, and it remembers that
  // it was maximized.
  expect(await shellWindow.state()).toEqual({ isVisible: false, isMinimized: false, isMaximized: true });
  await shellWindow.show();
  await soon(() => expect(place()).toEqual([0, 0, 1600, 1000]));
  await shellWindow.minimize();
  await soon(async () => expect(await shellWindow.state()).toMatchObject({ isMinimized: true }));
  await shellWindow.show();
  await soon(async () => expect(await shellWindow.state()).toMatchObject({ isMinimized: false }));
  await shellWindow.close();
});

test('reload, printing, new windows, zoom and developer tools are kept from keys and wheel', async () => {
  const { shellWindow, page } = await openMain();
  await page.fill('input', 'черновик');
  const blocked: string[] = [];
  shellWindow.on('keyBlocked', ({ key }) => blocked.push(key));
  const keys = [
    'F5',
    'ctrl+r',
    'ctrl+shift+r',
    'ctrl+p',
    'ctrl+n',
    'ctrl+t',
    'ctrl+w',
    'F12',
    'ctrl+shift+i',
    'ctrl+F4',
    'ctrl+plus',
    'ctrl+minus',
    'XF86Reload',
  ];
  runXdotool('windowactivate', '--sync', seenWindows()[0] ?? '');
  for (const key of keys) runXdotool('key', key);
  // One report per key is expected, so a key that got through to the browser leaves the count
  // short.
  await soon(() => expect(blocked).toHaveLength(keys.length));
  // A busy page gets the events of keys and wheel late.
  const work = page.evaluate(() => {
    // Blocks the page's thread for 500 ms. The promise is not awaited yet, so that the wheel turns
    // in the meantime.
    const end = Date.now() + 500;
    while (Date.now() < end);
  });
  await wait(100);
  // Button 4 is the wheel turned up, which zooms in while ctrl is held. Ctrl is already released
  // when the busy page gets to handle the event.
  runXdotool('mousemove', 700, 400, 'keydown', 'ctrl', 'click', 4, 'keyup', 'ctrl');
  await work;
  await wait(300);
  const ratio = await page.evaluate(() => devicePixelRatio);
  const shown = seenWindows();
  const typed = await page.inputValue('input');
  // Closes the window before the checks, so that a retry of this test starts without it.
  await shellWindow.close();
  // A ratio of 1 shows that neither keys nor wheel zoomed, one window that none was opened or
  // closed, and the kept text that nothing reloaded the page.
  expect(ratio).toBe(1);
  expect(shown).toHaveLength(1);
  expect(typed).toBe('черновик');
});

test('nothing that was typed is left on the disk', async () => {
  const other = await openTestShell();
  const { page } = await other.open('<input name="subject"><textarea></textarea>');
  // The three texts share the ending `-secret`, so one search finds each of them, whether it came
  // from a field or from the page's storage.
  await page.fill('input', 'input-secret');
  await page.fill('textarea', 'area-secret');
  await page.evaluate(() => localStorage.setItem('draft', 'stored-secret'));
  // Quits before reading, so that what the browser writes on its way out is searched too.
  await other.shell.quit();
  const files = readdirSync(other.dataFolder, { recursive: true, withFileTypes: true });
  const telling = files.filter((file) => {
    if (!file.isFile()) return false;
    const bytes = readFileSync(join(file.parentPath, file.name));
    // The browser stores some texts as UTF-16.
    return ['latin1', 'utf16le'].some((encoding) => bytes.includes('-secret', 0, encoding as BufferEncoding));
  });
  // Guards against a false success: in an empty or wrong folder, the search would find nothing
  // either.
  expect(files.length).toBeGreaterThan(10);
  expect(telling.map(({ name }) => name)).toEqual([]);
  await other.close();
});
