import { spawn, spawnSync, type ChildProcess } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { testWorld } from '../../platform/crypto/test/openssl';
import { startFakeDesktop } from '../../platform/shell/testing/fakeDesktop';
import { startDisplay, type TestDisplay } from '../../platform/shell/testing/startDisplay';
import { aService } from '../../src/backend/webApi/service.fixture';
import { waitFor, Workstation } from './workstation';

let display: TestDisplay;
let panel: ChildProcess;
let station: Workstation;
beforeEach(async () => {
  display = await startDisplay();
  panel = spawn('trayer', ['--edge', 'bottom', '--align', 'left', '--widthtype', 'request'], {
    env: { ...process.env, ...display.env },
  });
  station = new Workstation({ display: display.env });
});
afterEach(async () => {
  await station.end();
  panel.kill();
  await display.stop();
});

/** Controls mouse, keyboard and windows as a user does. Returns the lines of the output. */
const xdotool = (...words: (string | number)[]): string[] => {
  const env = { ...process.env, ...display.env };
  // Ignore the exit code: a search that finds nothing fails.
  const { stdout } = spawnSync('xdotool', words.map(String), { encoding: 'utf8', env });
  return stdout.split('\n').filter(Boolean);
};
const sizeOf = (id: string): string => /\d+x\d+/.exec(xdotool('getwindowgeometry', id).join())?.[0] ?? '';

/** Sizes of the program's visible windows, such as "1280x800". */
const seen = (): string[] => xdotool('search', '--onlyvisible', '--class', 'quorvex').map(sizeOf);
const waitForWindows = (...sizes: string[]) =>
  waitFor(() => seen().join() === sizes.join(), `windows of the sizes ${sizes.join() || 'none'}`);

/** Closes the window of this size with Alt+F4. Waits until it has the focus, because only then does it receive keys. */
const close = async (size: string): Promise<void> => {
  await waitFor(
    () => sizeOf(xdotool('getactivewindow')[0] ?? '') === size,
    `the focus in the window of ${size}`,
  );
  xdotool('key', 'alt+F4');
};

/** Ids of the program's windows in the taskbar, which lists minimized windows but no hidden ones. */
const listed = (): string[] => {
  const env = { ...process.env, ...display.env };
  const { stdout } = spawnSync('xprop', ['-root', '_NET_CLIENT_LIST'], { encoding: 'utf8', env });
  const all = stdout.match(/0x\w+/g)?.map(Number);
  return xdotool('search', '--class', 'quorvex').filter((id) => all?.includes(Number(id)));
};

it('asks on the first start, hides in the tray, comes back as it was, and quits from there', async () => {
  const earlier = join(station.home, '.Ostrel', 'Quorvex ZODE');
  mkdirSync(earlier, { recursive: true });
  const profile = {
    name: 'Прежний',
    sign: {},
    tsp: {},
    ocsp: {},
    encrypt: { recipients: [] },
    operations: {},
  };
  writeFileSync(join(earlier, 'settings.json'), JSON.stringify({ settings: [profile] }));
  const page = await station.start();
  const preloader = await station.page('preloader.html');
  await preloader.getByText('Импортировать их в новую версию?').waitFor();
  await waitForWindows('480x550');
  await close('480x550');
  await waitForWindows('1280x800');
  // There is no tray icon yet. The program hides the window only when the icon appears, or else the user could not show it again.
  await close('1280x800');
  await waitForWindows();
  const tray = await waitFor(() => xdotool('search', '--onlyvisible', '--class', 'trayer')[0], 'the tray');
  await waitFor(() => sizeOf(tray) === '26x26', 'the icon');
  await waitFor(() => listed().length === 0, 'a taskbar without the window');
  station.launch();
  await waitForWindows('1280x800');
  await page.getByRole('button', { name: 'Меню' }).click();
  const menu = page.getByRole('button', { name: 'Выход' });
  await menu.waitFor();

  const [width, height] = sizeOf(tray).split('x').map(Number);
  const [main] = xdotool('search', '--onlyvisible', '--class', 'quorvex');
  const leftEdge = () => Number(/Position: (\d+)/.exec(xdotool('getwindowgeometry', main!).join())?.[1]);
  // Simulates a window on a monitor that is disconnected while the window is hidden.
  xdotool('windowmove', main!, 1500, 150);
  await waitFor(() => leftEdge() > 1000, 'the window at the edge');
  await close('1280x800');
  await waitForWindows();
  xdotool('mousemove', '--window', tray, width! >> 1, height! >> 1, 'click', 1);
  await waitForWindows('1280x800');
  await waitFor(() => leftEdge() === 160, 'the window in the middle');
  expect(await menu.isVisible()).toBe(true);

  const temp = join(station.home, 'tmp', 'Quorvex');
  expect(existsSync(temp)).toBe(true);
  xdotool('click', 3);
  // The window of the menu has the name of the program that draws it, gjs.
  await waitFor(() => xdotool('search', '--onlyvisible', '--name', '^gjs$')[0], 'the menu');
  xdotool('key', 'Down', 'key', 'Down', 'key', 'Return');
  await station.hasEnded();
  expect(readdirSync(join(station.home, 'tmp'))).toEqual([]);
});

/**
 * A web service that has the program show a certificate. `answered` waits for the program's final answer and returns the open
 * response, so that the test decides when the service accepts it.
 */
async function aSlowService() {
  const certificateBase64 = Buffer.from(testWorld().anna512.certificate).toString('base64');
  let last: ServerResponse | undefined;
  const { url } = await aService(({ params, id }, response) => {
    if (params) return void (last = response);
    return { id, result: { operation: 'information', props: { certificateBase64 } } };
  });
  return { link: `quorvex://certificates/${url}`, answered: () => waitFor(() => last, 'the answer') };
}

async function serve(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Сохранить' }).click();
  await page.getByRole('heading', { level: 1, name: 'Информация о сертификате' }).waitFor();
  await page.keyboard.press('Control+w');
}

it('stays when a web service has started it and its user goes on in it', async () => {
  const { link, answered } = await aSlowService();
  const page = await station.start([link]);
  await serve(page);
  const last = await answered();
  await page.getByRole('button', { name: 'Добавить почту' }).click();
  last.end('{}');
  // A program that was started by a service quits when the service has its answer, unless the user works in it.
  await page.waitForTimeout(1000);
  expect(seen()).toEqual(['1280x800']);
});

it('does not come back to a user who has left it for something else, for a service that is slow or done', async () => {
  const { link, answered } = await aSlowService();
  const page = await station.start();
  station.launch([link]);
  await serve(page);
  // The user can minimize the window only when it is visible.
  await waitForWindows('1280x800');
  await page.getByRole('button', { name: 'Свернуть окно' }).click();
  await waitForWindows();
  const last = await answered();
  const isGone = async (ms: number) => {
    await page.waitForTimeout(ms);
    expect(seen()).toEqual([]);
  };
  await isGone(6000);
  last.end('{}');
  await isGone(1000);
});

it('tells of new letters on the desktop while its window is hidden, and a click there shows it', async () => {
  const { link, answered } = await aSlowService();
  const page = await station.start([link]);
  await serve(page);
  const last = await answered();
  await close('1280x800');
  await waitForWindows();
  const desktop = startFakeDesktop({ ...process.env, ...display.env });
  let told = '';
  desktop.stdout.on('data', (text: Buffer) => (told += text.toString()));
  await waitFor(() => told.includes('Notifications'), 'the desktop');
  const letters = { recievedInfo: [{ subject: 'Счёт', from: 'Анна' }], profileChanges: [] };
  const data = { data: [letters], errorMsgs: [] } as never;
  await station.speakAsWorker({ type: 'commonPush', functionName: 'autoSyncMail', data });
  await waitFor(() => told.includes('"Новых писем: 1","Счёт - Анна"'), 'the notice');
  await waitForWindows('1280x800');
  // Only now does the service accept the answer. The window, which it had opened, must stay visible.
  last.end('{}');
  await page.waitForTimeout(1000);
  expect(seen()).toEqual(['1280x800']);
  desktop.kill();
});

it('takes the place of one that was started without a screen', async () => {
  const screen = { DISPLAY: '', WAYLAND_DISPLAY: '' };
  await station.end();
  station = new Workstation({ display: screen });
  await station.start();
  expect(station.output).toContain('Экран не найден: программа работает без окна');
  const unseen = station.process;
  const alike = station.launch();
  await waitFor(() => alike.exitCode !== null, 'the end of the second start');
  expect(station.output).toContain('Программа уже запущена, но без окна');
  expect(unseen.exitCode).toBeNull();

  Object.assign(screen, display.env);
  station.launch();
  await waitForWindows('1280x800');
  // On a busy machine, the old process may be killed because it takes too long to end. Then it has no exit code.
  expect(unseen.exitCode ?? unseen.signalCode).not.toBeNull();
});

it('says on the screen why it cannot start, until that is read', async () => {
  writeFileSync(join(station.home, '.Ostrel'), '');
  const program = station.launch();
  const message = () => xdotool('search', '--onlyvisible', '--name', 'Кворвекс ГОСТ')[0];
  const shown = await waitFor(message, 'the message');
  await waitFor(() => program.exitCode !== null, 'the end');
  expect(program.exitCode).toBe(1);
  xdotool('windowfocus', '--sync', shown, 'key', 'Return');
  await station.hasEnded();
});
