/*
 * Drives the desktop services with real programs on a private X display. One services object and
 * one temporary folder are set up first and shared by all tests. Simulated keys and clicks answer
 * the dialogs and the tray, and the results are read from promises, callbacks, or files written by
 * the programs that were started. Because windows and programs react at their own pace, most steps
 * wait through repeated checks.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startFakeDesktop } from '../testing/fakeDesktop';
import { runXdotool } from '../testing/runXdotool';
import { PNG } from '../testing/openTestShell';
import { soon } from '../testing/soon';
import { startDisplay, type TestDisplay } from '../testing/startDisplay';
import { programEnv } from './programEnv';
import { startServices } from './startServices';
import type { SystemServices } from './systemServices';

let display: TestDisplay;
let services: SystemServices;
const children: ChildProcess[] = [];
const folder = mkdtempSync(join(tmpdir(), 'services-'));
const icon = join(folder, 'icon.png');

beforeAll(async () => {
  writeFileSync(icon, PNG);
  display = await startDisplay('900x700');
  // xdotool is run without an environment of its own, so it finds the test display only through
  // these stubs in process.env.
  for (const [name, value] of Object.entries(display.env)) vi.stubEnv(name, value);
  vi.stubEnv('LC_ALL', 'C');
  const options = { appName: 'Проба', appId: 'shell-test', dataFolder: folder, pageFolder: folder, icon };
  services = startServices(options, false);
});
afterAll(async () => {
  services.close();
  for (const child of children) child.kill();
  await display.stop();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * An xdotool failure, such as when no window has the focus, becomes an empty title, which matches
 * no dialog.
 */
const focusedTitle = (): string => {
  try {
    return runXdotool('getwindowfocus', 'getwindowname');
  } catch {
    return '';
  }
};

test('file dialogs begin where they are told, give the paths, and nothing when cancelled', async () => {
  mkdirSync(join(folder, 'inbox'));
  writeFileSync(join(folder, 'inbox', 'счёт.pdf'), '');
  // Keys go to whichever window has the focus, so the title is checked before any key is sent.
  const answerDialog = async (title: string, ...keys: string[]): Promise<void> => {
    await soon(() => expect(focusedTitle()).toBe(title));
    await wait(300);
    for (const key of keys) runXdotool('key', key);
  };

  const filters = [{ name: 'PDF', extensions: ['pdf'] }];
  // Not awaited here: the promise settles only after the dialog is answered, and the keys for that
  // are sent below.
  const file = services.askForPaths({
    kind: 'file',
    title: 'one',
    startPath: join(folder, 'inbox'),
    filters,
  });
  await answerDialog('one', 'Down', 'Return');
  expect(await file).toEqual([join(folder, 'inbox', 'счёт.pdf')]);

  // This file does not exist, but its parent does, so startPlace splits the path into the folder
  // "inbox" and the proposed name "акт.sig".
  const saved = services.askForPaths({
    kind: 'save',
    title: 'two',
    startPath: join(folder, 'inbox', 'акт.sig'),
  });
  await answerDialog('two', 'Return');
  expect(await saved).toEqual([join(folder, 'inbox', 'акт.sig')]);

  // Defaults: the program's name as the title, and the user's documents as the folder.
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  // userFolder reads this file from XDG_CONFIG_HOME, so the bare name "договор.sig" is proposed in
  // "inbox" and not in the working folder.
  writeFileSync(join(folder, 'user-dirs.dirs'), `XDG_DOCUMENTS_DIR="${join(folder, 'inbox')}"\n`);
  const named = services.askForPaths({ kind: 'save', startPath: 'договор.sig' });
  await answerDialog('Проба', 'Return');
  expect(await named).toEqual([join(folder, 'inbox', 'договор.sig')]);

  // Both calls start in the same tick. The first stores its request before its first await, so the
  // second finds an equal one within 500 ms and returns an empty list.
  const [cancelled, twice] = [1, 2].map(() =>
    services.askForPaths({ kind: 'folder', title: 'three', startPath: folder }),
  );
  expect(await twice).toEqual([]);
  await answerDialog('three', 'Escape');
  expect(await cancelled).toEqual([]);
});

test('the tray icon brings clicks and menu entries', async () => {
  const chosen: string[] = [];
  await services.setTray({
    icon,
    tooltip: 'Проба',
    entries: [
      { id: 'open', label: 'Открыть' },
      { id: 'quit', label: 'Выйти' },
    ],
    onChoose: (id) => chosen.push(id),
    onClick: () => chosen.push('click'),
  });
  // No program on this display hosts tray icons until trayer starts, so the icon is set but not
  // shown.
  expect(await services.isTrayShown()).toBe(false);
  children.push(
    spawn('trayer', ['--edge', 'top', '--align', 'left', '--height', '40', '--widthtype', 'request']),
  );
  await soon(async () => expect(await services.isTrayShown()).toBe(true));
  await wait(300);
  const [panel = ''] = runXdotool('search', '--onlyvisible', '--class', 'trayer').split('\n');
  // Takes the size from the output: "40x30" gives 40 and 30, and halving them puts the click at
  // 20, 15, the middle of the panel.
  const [width, height] =
    /\d+x\d+/.exec(runXdotool('getwindowgeometry', panel))?.[0].split('x').map(Number) ?? [];
  runXdotool('mousemove', '--window', panel, (width ?? 0) >> 1, (height ?? 0) >> 1, 'click', 1);
  await soon(() => expect(chosen).toEqual(['click']));
  // The pointer still rests on the icon, so the right click needs no new position.
  runXdotool('click', 3);
  // The title of the menu's window is the name of the helper program.
  await soon(() => runXdotool('search', '--onlyvisible', '--name', '^gjs$'));
  // The first Down selects "open" and the second "quit".
  runXdotool('key', 'Down', 'key', 'Down', 'key', 'Return');
  await soon(() => expect(chosen).toEqual(['click', 'quit']));
});

test('notices are shown as plain text and tell a click; files are pointed out in the file manager', async () => {
  const desktop = startFakeDesktop(programEnv());
  children.push(desktop);
  const told: unknown[] = [];
  createInterface({ input: desktop.stdout }).on('line', (line) => told.push(JSON.parse(line)));
  // The fake desktop prints one line for each of its two bus names once it owns it. Calls made
  // earlier might find no service.
  await soon(() => expect(told).toHaveLength(2));
  const clicked = new Promise<void>((resolve) => {
    void services.notify({ title: 'Новых писем: 1', text: 'Счёт <b>', onClick: resolve });
  });
  await clicked;
  await services.revealPath(icon);
  // Skips the two name lines. The fake desktop announces "body-markup", so the text must arrive
  // escaped to be shown literally.
  expect(told.slice(2)).toEqual([['Проба', 'Новых писем: 1', 'Счёт &lt;b&gt;'], [`file://${icon}`]]);
});

test('a link of the registered scheme starts the program with the link', async () => {
  const script = join(folder, 'program.cjs');
  const got = join(folder, 'got');
  writeFileSync(script, `require('fs').writeFileSync(${JSON.stringify(got)}, process.argv[2])`);
  const register = () => services.registerUrlScheme('shell-test', [process.execPath, script]);
  const { PATH } = process.env;
  // With only the test folder in PATH, xdg-mime cannot be found, and the error must name it.
  vi.stubEnv('PATH', folder);
  await expect(register()).rejects.toThrow('xdg-mime');
  vi.stubEnv('PATH', PATH);
  await register();
  // The "%20" and "&" would change if the link were decoded or passed through a shell unquoted.
  const url = 'shell-test://sign?file=a%20b&x=1';
  await once(spawn('xdg-open', [url]), 'exit');
  // The program may write after xdg-open has exited. Until the file exists, reading it throws and
  // the check is repeated.
  await soon(() => expect(readFileSync(got, 'utf8')).toBe(url));
});

test('only web and mail links are handed to the system, and only files that are there', async () => {
  await expect(services.openLink('file:///etc/passwd')).rejects.toThrow('file:');
  await expect(services.openLink('shell-test://sign')).rejects.toThrow('shell-test:');
  await expect(services.openPath(join(folder, 'missing.pdf'))).rejects.toThrow('missing.pdf');
});

test('who shows a file is not killed by his next warning when this process has ended', async () => {
  const note = join(folder, 'streams');
  // Stands in for xdg-open and notes where its own output streams lead. Writing to a pipe whose
  // reader has ended kills a program by SIGPIPE, so neither stream may be a pipe.
  const script = `#!/bin/sh\nreadlink /proc/$$/fd/1 /proc/$$/fd/2 > '${note}'\n`;
  writeFileSync(join(folder, 'xdg-open'), script, { mode: 0o700 });
  const { PATH } = process.env;
  vi.stubEnv('PATH', `${folder}:${PATH}`);
  await services.openPath(icon);
  vi.stubEnv('PATH', PATH);
  expect(readFileSync(note, 'utf8')).not.toContain('pipe');
});
