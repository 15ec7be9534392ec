import { statSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { waitFor, Workstation } from './workstation';

let station: Workstation;
beforeEach(() => {
  station = new Workstation();
});
afterEach(() => station.end());

describe('the program', () => {
  it('starts on an empty home folder, keeps its data to the owner and writes a line from each process', async () => {
    await station.start();
    const titles = await waitFor(() => {
      const lines = station.journal().map(({ title }) => title);
      return lines.length >= 3 ? lines : undefined;
    }, 'three journal lines');
    expect(titles.sort()).toEqual([
      'Программа запущена',
      'Процесс рассылок запущен',
      'Фоновый процесс запущен',
    ]);
    for (const name of ['', 'db', 'logs', 'Documents', 'provider']) {
      expect(statSync(join(station.data, name)).mode & 0o777, name).toBe(0o700);
    }
    expect(statSync(join(station.data, 'secret.key')).mode & 0o777).toBe(0o600);
  });

  it('leaves no process behind when it is killed', async () => {
    await station.start();
    await waitFor(() => station.processes().length > 3, 'workers and browser');
    station.process.kill('SIGKILL');
    await waitFor(() => station.processes().length === 0, 'the end of everything it started', 1000);
  });

  it('takes over what a second start was given, also while the page is loading', async () => {
    const loading = station.start();
    await waitFor(() => existsSync(join(station.data, 'db')), 'the first start');
    const second = station.launch(['quorvex://diagnostics?id=1']);
    expect(await new Promise((resolve) => second.once('exit', resolve))).toBe(0);
    const page = await loading;
    const commands = () =>
      station.journal().filter(({ text }) => text === 'handleAPICalls: quorvex://diagnostics');
    await waitFor(() => commands().length > 0, 'the command');

    const folder = join(station.home, 'Договоры');
    mkdirSync(folder);
    writeFileSync(join(folder, 'счёт.pdf'), 'x');
    // The page listens before the second start is made.
    await page.evaluate(() => {
      const opened = new Promise((resolve) => window.quorvex.getFromMain('filesOpened', resolve));
      Object.assign(window, { opened });
    });
    const opened = page.evaluate('opened');
    station.launch(['счёт.pdf'], folder);
    expect(await opened).toMatchObject({ uploadedProcessFiles: [{ path: join(folder, 'счёт.pdf') }] });
    expect(commands()).toHaveLength(1);
  });
});

describe('a worker', () => {
  it('that is killed is started again; calls are answered before and after', async () => {
    const page = await station.start();
    const askWorker = () =>
      page.evaluate(
        (callId) =>
          new Promise((resolve) => {
            window.quorvex.getFromMain(`workerReply::getDocumentsDirectory${callId}`, resolve);
            window.quorvex.sendToMain('workerCall', { functionName: 'getDocumentsDirectory', callId });
          }),
        String(Math.random()),
      );
    const answer = { result: join(station.data, 'Documents') };
    expect(await askWorker()).toMatchObject(answer);
    const pid = station.worker('Backend');
    process.kill(pid, 'SIGKILL');
    await waitFor(() => station.worker('Backend') !== pid, 'a new worker');
    expect(await askWorker()).toMatchObject(answer);
  });
});

describe('a page', () => {
  it('can neither send nor hear a name that is not in the map, nor lead away', async () => {
    const page = await station.start();
    const heard: string[] = [];
    page.on('console', (message) => heard.push(message.text()));
    await page.evaluate(() => {
      window.quorvex.getFromMain('secrets', () => {});
      window.quorvex.sendToMain('secrets', 1);
      location.href = 'https://example.org/';
    });
    await waitFor(() => heard.includes('invalid channel: secrets'), 'the refusal');
    expect(page.url()).toContain('index.html');
  });
});
