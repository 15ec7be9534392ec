/*
 * Runs the real program and watches its processes, journal, files and exit codes while it is
 * started twice, paused, killed or given broken data. The first group keeps one `Workstation` for
 * its whole length, so its tests build on each other's files, journal lines and running processes.
 * The second group makes a new one for each test and prepares the obstacle before the launch. Both
 * use the shared `station`, and `station.process` must name the program that is running now, so
 * tests that launch a successor store it there.
 */
import { once } from 'node:events';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { aService } from '../../src/backend/webApi/service.fixture';
import { causeInWords } from '../../src/shared/text/causeInWords';
import { askMain, callWorker } from './requests';
import { seeNotice } from './seeNotice';
import { waitFor, Workstation } from './workstation';

let station: Workstation;

/** These tests share a home folder and the running program. Each test continues where the one before it has ended. */
describe('the program', () => {
  let page: Page;
  beforeAll(() => {
    station = new Workstation({ hasWholeBrowser: true });
  });
  afterAll(() => station.end());

  it('takes over what a second start was given, also while the page is loading', async () => {
    // The start is not awaited yet, so that the second one meets a program whose page is still
    // loading.
    const loading = station.start();
    // The `db` folder shows that the first program is at work. Without this wait, the second start
    // could come first and become the main one.
    await waitFor(() => existsSync(join(station.data, 'db')), 'the first start');
    const second = station.launch(['quorvex://diagnostics?id=1']);
    // Exit code 0 means that the second program has handed over its link and ended in order.
    expect(await new Promise((resolve) => second.once('exit', resolve))).toBe(0);
    page = await loading;
    // The program cannot carry out this link and notes that in the journal. The entry serves as
    // proof that the link has reached the first program.
    const commands = () =>
      station.journal().filter(({ title }) => title === 'Ошибка обработки входящего Url');
    await waitFor(() => commands().length > 0, 'the command');

    const folder = join(station.home, 'Договоры');
    mkdirSync(folder);
    writeFileSync(join(folder, 'счёт.pdf'), 'x');
    // Listen before the second start, or else the message could be missed.
    await page.evaluate(() => {
      // The promise is kept on `window` and not returned, because `evaluate` would wait for a
      // returned promise and the second start would never be reached.
      const opened = new Promise((resolve) => window.quorvex.getFromMain('filesOpened', resolve));
      Object.assign(window, { opened });
    });
    const opened = page.evaluate('opened');
    // The name is relative to the folder of this second start. The expected path is absolute, so
    // it must be resolved there and not against the folder of the running program.
    station.launch(['счёт.pdf'], folder);
    expect(await opened).toMatchObject({ uploadedProcessFiles: [{ path: join(folder, 'счёт.pdf') }] });
    // Still one entry: the link was handled once, and the file was not taken for a link.
    expect(commands()).toHaveLength(1);

    station.launch(['нет такого.pdf'], folder);
    // The two new events are the failed link from above and the missing file.
    await page.getByRole('button', { name: 'События: новых 2' }).waitFor();
  });

  it('keeps its data to the owner, and writes a line from each process', async () => {
    // Several processes write to the journal in their own time, so the test waits for five lines
    // and sorts them before comparing.
    const titles = await waitFor(() => {
      const lines = station.journal().map(({ title }) => title);
      return lines.length >= 5 ? lines : undefined;
    }, 'the journal lines');
    expect(titles.sort()).toEqual([
      `Не удалось получить свойства файла: ${join(station.home, 'Договоры', 'нет такого.pdf')}`,
      'Ошибка обработки входящего Url',
      'Программа запущена',
      'Процесс рассылок запущен',
      'Фоновый процесс запущен',
    ]);
    for (const name of ['', 'db', 'logs', 'Documents', 'provider']) {
      // The mask drops the bits for the file type: a folder with mode 0o40700 gives 0o700. The
      // empty name in the list stands for the data folder itself.
      expect(statSync(join(station.data, name)).mode & 0o777, name).toBe(0o700);
    }
    expect(statSync(join(station.data, 'secret.key')).mode & 0o777).toBe(0o600);
  });

  it('answers a call with an error when its worker is killed, and the next one works', async () => {
    const askWorker = () => callWorker(page, 'getDocumentsDirectory');
    const answer = join(station.data, 'Documents');
    expect(await askWorker()).toBe(answer);
    const pid = station.worker('Backend');
    // A paused worker cannot answer, so the call below is certain to be open when the worker is
    // killed.
    process.kill(pid, 'SIGSTOP');
    // In this Linux file the state follows the process name in brackets, and T means stopped. The
    // signal takes effect a moment after `kill` returns.
    await waitFor(
      () => readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') T '),
      'the worker to stand still',
    );
    // The expectation is attached before the kill, so the rejection already has a handler when it
    // comes.
    const refused = expect(askWorker()).rejects.toThrow('Операция прервана: фоновый процесс завершился');
    // The main process handles messages of a page in order. After this answer, it has passed the call above to the worker.
    await askMain(page, 'getOsType');
    // SIGKILL also ends a paused process, while SIGTERM would wait until it is continued.
    process.kill(pid, 'SIGKILL');
    await refused;
    expect(await askWorker()).toBe(answer);
    // Another process number shows that a new worker gave the last answer.
    expect(station.worker('Backend')).not.toBe(pid);
  });

  it('opens web links in the browser, mail links where letters can be written, and nothing else', async () => {
    await page.evaluate(() => {
      const links = ['file:///etc/passwd', 'ssh://example.org', 'quorvex://sign', 'mailto:a@example.org'];
      // The three links that must be refused are clicked before the two that must be opened.
      for (const href of [...links, 'https://example.org/a?b=c']) {
        const link = Object.assign(document.createElement('a'), { href });
        document.body.append(link);
        link.click();
      }
    });
    // Without a mail account, `mailto:` links are opened by the system's mail program.
    await waitFor(() => station.opened().length > 1, 'the browser and the mail program');
    expect(station.opened().sort()).toEqual(['https://example.org/a?b=c', 'mailto:a@example.org']);

    const title = 'Не удалось открыть ссылку';
    // No line with this title may exist yet, so the one found below belongs to the refusal that
    // follows.
    expect(station.journal().map((line) => line.title)).not.toContain(title);
    station.refuseToOpen();
    await expect(askMain(page, 'goToLink', 'https://example.org/')).rejects.toThrow(title);
    const failure = station.journal().find((line) => line.title === title)!;
    expect(causeInWords(failure)).toBe('В системе нет подходящей программы, или она не запустилась');
  });

  it('lets its page neither send nor hear a name that is not in the map, nor lead away', async () => {
    const heard: string[] = [];
    page.on('console', (message) => heard.push(message.text()));
    await page.evaluate(() => {
      window.quorvex.getFromMain('secrets', () => {});
      window.quorvex.sendToMain('secrets', 1);
      // `getOsType` is a real request, used above through `askMain`, but here both names are sent
      // bare. The check of `exitCode` at the end shows that the main process has survived them.
      for (const name of ['workerCall', 'getOsType']) window.quorvex.sendToMain(name);
      location.href = 'https://example.org/';
    });
    await waitFor(() => heard.includes('invalid channel: secrets'), 'the refusal');
    expect(page.url()).toContain('index.html');
    expect(station.process.exitCode).toBeNull();
  });

  it('waits while the program is quitting, and then runs by itself', async () => {
    // The program cannot quit while its worker is paused.
    process.kill(station.worker('Backend'), 'SIGSTOP');
    // `station.process` is replaced at the end of this test, so the old program needs a name of
    // its own.
    const first = station.process;
    first.kill('SIGTERM');
    const ended = new Promise((resolve) => first.once('exit', resolve));
    // This start meets a program that is already quitting. It must not hand over to it and exit,
    // but wait and take its place.
    const next = station.launch();
    expect(await ended).toBe(0);
    // The journal is kept across starts. Its first such line is from the earlier program, so a
    // second one proves the new start.
    await waitFor(
      () => station.journal().filter((line) => line.title === 'Программа запущена').length > 1,
      'it',
    );
    expect(next.exitCode).toBeNull();
    // The next test and the clean-up must act on the program that runs now.
    station.process = next;
  });

  it('leaves no process behind when it is killed', async () => {
    // Without running workers and a browser, there would be nothing that could be left behind.
    await waitFor(() => station.processes().length > 3, 'workers and browser');
    // SIGKILL gives the program no chance to clean up, so its children must notice its end by
    // themselves.
    station.process.kill('SIGKILL');
    await station.hasEnded();
  });

  it('ends when its browser dies again and again, but only after running work', async () => {
    await station.start();
    // Announces running work in the name of a worker. It holds the program open after the browser
    // is given up, until it is taken back below.
    await station.speakAsWorker({ type: 'mainRequest', functionName: 'addBusyProcess' });
    // Splitting gives one piece more than there are messages: two messages make three pieces,
    // hence the subtraction.
    const messages = () => station.output.split('Браузер, который показывает окно программы, не').length - 1;
    let killed: number | undefined;
    await waitFor(() => {
      // The number of a browser that was just killed may be seen again, so it is remembered and
      // not killed twice. Each new browser dies in turn until the program gives up and prints its
      // message.
      const pid = station.browserId();
      if (pid && pid !== killed) process.kill(pid, 'SIGKILL');
      killed = pid;
      return messages() > 0;
    }, 'the message');
    const service = await aService(() => ({}));
    // A second start now meets a program without a window. It must repeat the message and still
    // answer the service that gave the order.
    station.launch([`quorvex://signandencrypt/${service.url}/?id=7`]);
    await waitFor(() => messages() > 1, 'the message for a second start');
    await waitFor(() => service.heard.length > 0, 'the answer to its order');
    expect(station.process.exitCode).toBeNull();
    // Listens before the work is taken back, because the exit may follow at once.
    const end = once(station.process, 'exit');
    await station.speakAsWorker({ type: 'mainRequest', functionName: 'removeBusyProcess' });
    // Code 1 and no signal: the program ended by itself and reported a failure.
    expect(await end).toEqual([1, null]);
  });
});

describe('a start that meets an obstacle', () => {
  beforeEach(() => {
    station = new Workstation({ hasWholeBrowser: true });
  });
  afterEach(() => station.end());

  it('ends in order when it is told to before its windows are there', async () => {
    const service = await aService(() => ({}));
    // `launch` returns the process without waiting for a page, so the program can be stopped
    // before its windows exist.
    station.process = station.launch([`quorvex://signandencrypt/${service.url}/?id=7`]);
    const ended = new Promise((resolve) => station.process.once('exit', resolve));
    await waitFor(() => station.browserId(), 'the browser');
    station.process.kill('SIGTERM');
    expect(await ended).toBe(0);
    const params = { status: 'Canceled', Error: true, ErrorDescription: 'App closed' };
    // The service behind the link must hear that its order was cancelled, and hear it once: the
    // array must match in length too.
    expect(service.heard).toMatchObject([{ method: 'signAndEncrypt.parameters', id: '7', params }]);
  });

  it('says why when the data folder cannot be made', async () => {
    // A plain file under the name of the data folder makes creating that folder fail.
    writeFileSync(join(station.home, '.Ostrel'), '');
    const program = station.launch();
    expect(await new Promise((resolve) => program.once('exit', resolve))).toBe(1);
    expect(station.output).toMatch(/^Программа не запущена: .*\.Ostrel/);
  });

  it.each([
    ['is missing', undefined, 'Не найден браузер'],
    [
      'is held back by a policy',
      'remote debugging is disallowed by the system admin',
      'Политика организации',
    ],
  ])('says why when the browser %s', async (_, lastWords, title) => {
    const browser = join(station.home, 'browser');
    // After the reason come 3000 numbers, which is 13893 bytes. The program must find the reason
    // although it is far from the end of the output.
    const script = `#!/bin/sh\necho '${lastWords}' >&2\nseq 3000 >&2`;
    if (lastWords) writeFileSync(browser, script, { mode: 0o700 });
    // The program gets its environment at launch, so the variable is set just before and can be
    // removed right after, without touching other tests.
    vi.stubEnv('QUORVEX_TEST_BROWSER', browser);
    const service = await aService(() => ({}));
    const program = station.launch([`quorvex://signandencrypt/${service.url}/?id=7`]);
    vi.unstubAllEnvs();
    expect(await new Promise((resolve) => program.once('exit', resolve))).toBe(1);
    expect(station.output).toMatch(new RegExp(`^${title}`));
    expect(service.heard).toMatchObject([{ id: '7', params: { status: 'Canceled' } }]);
  });

  it('shows a database that cannot be opened, and sets it aside only when asked', async () => {
    const folder = join(station.data, 'db');
    mkdirSync(folder, { recursive: true });
    // This text is not a SQLite file, so opening it must fail. The copy below is damaged as well,
    // so restoring it leads back to the same question.
    writeFileSync(join(folder, 'quorvex_zode.db'), 'no database'.repeat(1000));
    const copy = 'quorvex_zode.version-3050500.db';
    writeFileSync(join(folder, copy), 'damaged too'.repeat(1000));
    station.process = station.launch();
    // Answers the trouble page once. Its closing shows that the program tries again, and if that
    // fails, a new page appears, which is why the page is looked up on each call.
    const ask = async (name: string, reason = 'База данных повреждена') => {
      const page = await station.page('trouble.html');
      await page.getByText(reason).waitFor();
      // The page may close before the click is acknowledged.
      await page
        .getByRole('button', { name })
        .click()
        .catch(() => {});
      await waitFor(() => page.isClosed(), 'the next try');
    };
    // Nothing has changed on the disk, so the next try must end at the same question.
    await ask('Повторить');
    // A folder in place of the temporary file makes copying fail, as a full disk would.
    const obstacle = join(folder, 'quorvex_zode.db.part');
    mkdirSync(obstacle);
    await ask('Вернуть копию');
    await (await station.page('trouble.html')).getByText('EISDIR').waitFor();
    // The failed copying must leave the damaged database and its copy in place, so that no choice
    // is lost.
    expect(readdirSync(folder)).toEqual(['quorvex_zode.db', 'quorvex_zode.db.part', copy]);
    rmdirSync(obstacle);
    // The page still shows the failure of the last try. With the obstacle gone, the copying
    // succeeds, and the copy proves to be damaged too.
    await ask('Вернуть копию', 'EISDIR');
    await ask('Отложить и начать заново');
    await station.page('index.html');
    // The dot at the end leaves out the database itself. Both damaged files must survive under new
    // names; 11 letters are the length of each text that was repeated in them.
    const aside = readdirSync(folder).filter((name) => name.startsWith('quorvex_zode.db.'));
    expect(aside.map((name) => readFileSync(join(folder, name), 'utf8').slice(0, 11))).toEqual([
      'no database',
      'damaged too',
    ]);

    // If the database disappears later, the program must ask before it creates a new one.
    await waitFor(() => existsSync(join(station.data, 'db.made')), 'the database to be known');
    station.process.kill('SIGTERM');
    await station.hasEnded();
    // SQLite keeps its side files under names such as `-wal` and `-journal`. After an orderly end,
    // none may remain.
    expect(readdirSync(folder).filter((name) => name.startsWith('quorvex_zode.db-'))).toEqual([]);
    for (const lost of [folder, join(station.data, 'provider')]) rmSync(lost, { recursive: true });
    // Chromium writes its debugging port to this file. The one left here names the port of the
    // browser that has ended.
    rmSync(join(station.data, 'browser', 'DevToolsActivePort'));
    station.process = station.launch();
    await ask('Начать заново', 'Файл базы данных пропал');
    const page = await station.page('index.html');
    await seeNotice(page, 'Папка с сертификатами и закрытыми ключами пропала');

    // The user restores a backup while the program runs: first by overwriting the open file, then by replacing it.
    const file = join(folder, 'quorvex_zode.db');
    const backup = join(folder, 'backup');
    // The program is stopped first, so that nothing writes to the database while it is copied.
    station.process.kill('SIGTERM');
    await station.hasEnded();
    copyFileSync(file, backup);
    const mixedUp = await station.start();
    await waitFor(() => readFileSync(`${file}-number`, 'utf8'), 'the number of the file');
    // Copying writes into the existing file, so the running program suddenly has other content
    // under its open handle.
    copyFileSync(backup, file);
    await mixedUp.getByText('верните файл из резервной копии ещё раз').waitFor();
    const exchanged = await station.restart();
    // Renaming puts another file under this name, while the program still holds the old one open.
    // Writing on would go to a file that no name leads to.
    renameSync(backup, file);
    await exchanged.getByText('до этого в новый файл ничего не записывается').waitFor();
  });
});
