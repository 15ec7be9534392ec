/*
 * Drives whole shells with real browsers and checks what passes between pages, windows, dialogs,
 * printouts and the program, also after crashes. The tests share two shells that are opened once:
 * `desk` records in `asked` what its pages and printouts request, and `other` records its dialogs
 * and kills the renderer of its own printing browser when a printout asks for a resource. State
 * therefore carries over from test to test: the printing tests empty `asked` before they compare
 * it, and the last test quits `other`, so tests that need that shell must come before it.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, readlinkSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { findPage } from './testing/connectToPages';
import { openTestShell, PNG, type TestShell } from './testing/openTestShell';
import { soon } from './testing/soon';
import type { Dialog, ResourceRequest } from './types';

/**
 * Lacks what `Shell` serves itself: GET requests for page files and the favicon are answered
 * before `findResource` is called.
 */
const asked: ResourceRequest[] = [];
const dialogs: Dialog[] = [];
let desk: TestShell;
/** A shell that answers dialogs. Its printouts crash when they load a picture. */
let other: TestShell;

// The variables must be set before the shells open, because the display is chosen once, when a
// shell is created.
beforeAll(async () => {
  vi.stubEnv('DISPLAY', '');
  vi.stubEnv('WAYLAND_DISPLAY', '');
  vi.stubEnv('LC_ALL', 'C');
  desk = await openTestShell({
    findResource: (request) => {
      asked.push(request);
      // A POST gets the picture as its answer too, so the upload test can recognise the reply by
      // its length. For other requests `undefined` means that there is no such resource, which a
      // page sees as status 404.
      const isKnown = request.url === 'cid:stamp@letter' || request.method === 'POST';
      return Promise.resolve(isKnown ? { type: 'image/png', body: PNG } : undefined);
    },
  });
  other = await openTestShell({
    testing: { answerDialog: (dialog) => (dialogs.push(dialog), ['/tmp/a.pdf']) },
    // Runs while the printout still waits for its picture, so its renderer is alive and can be
    // killed. The lock is a symbolic link whose target ends in the browser's process id:
    // `my-pc-4711` gives `4711`. The last hyphen counts, because host names may contain some. The
    // browser is spawned detached, so this id is also that of its process group.
    findResource: () => {
      const owner = readlinkSync(join(other.dataFolder, 'browser-printing', 'SingletonLock'));
      const group = owner.slice(owner.lastIndexOf('-') + 1);
      // `-ww` keeps long command lines from being cut before `--type=renderer`, and the empty
      // titles after `=` leave out the header row.
      const processes = execFileSync('ps', ['-ww', '-eo', 'pgid=,pid=,args='], { encoding: 'utf8' });
      for (const [, pid] of processes.matchAll(new RegExp(`^ *${group} +(\\d+) .*--type=renderer`, 'gm'))) {
        process.kill(Number(pid), 'SIGKILL');
      }
      return Promise.resolve(undefined);
    },
  });
});
afterAll(() => Promise.all([desk.close(), other.close()]));

test('messages pass both ways with their bytes, and only under allowed names', async () => {
  const { shellWindow, page } = await desk.open('');
  const heard: unknown[] = [];
  shellWindow.on('message', (message) => heard.push(message));
  // `quit` is not an allowed name: `send` returns false for it and `listen` returns undefined. The
  // name with `reply::7` in its middle passes as an ordinary one, so exactly two messages arrive.
  const sent = await page.evaluate(() => [
    window.link.send('text', { номер: 1, bytes: new Uint8Array([0, 255]) }),
    window.link.send('x reply::7 y'),
    window.link.send('quit'),
    window.link.listen('quit', () => {}) !== undefined,
  ]);
  expect(sent).toEqual([true, true, false, false]);
  await soon(() => expect(heard).toHaveLength(2));
  expect(heard).toEqual([
    { name: 'text', data: { номер: 1, bytes: new Uint8Array([0, 255]) } },
    { name: 'x reply::7 y', data: undefined },
  ]);

  // Bytes keep their type even deep inside arrays and objects, while a `Date` arrives as its ISO
  // string.
  shellWindow.send('text', { files: [{ body: Buffer.from([7, 8]) }], date: new Date(0) });
  await page.waitForFunction(() => window.heard.length === 1);
  const back = await page.evaluate(() => {
    const [{ files, date }] = window.heard as [{ files: [{ body: Uint8Array }]; date: string }];
    return [files[0].body instanceof Uint8Array, ...files[0].body, date];
  });
  expect(back).toEqual([true, 7, 8, '1970-01-01T00:00:00.000Z']);
});

test('messages are as long as they have to be', async () => {
  const { shellWindow, page } = await desk.open('');
  shellWindow.send('text', { text: `${'x'.repeat(110_000_000)}😀` });
  // On a busy machine that takes minutes.
  await page.waitForFunction(() => window.heard.length === 1, undefined, { timeout: 0 });
  const back = await page.evaluate(() => {
    const [{ text }] = window.heard as [{ text: string }];
    return [text.length, text.slice(-3)];
  });
  // The emoji takes two UTF-16 units, hence 110,000,000 + 2. The last three units show that the
  // pair was not torn apart on the way.
  expect(back).toEqual([110_000_002, 'x😀']);
});

test('a page loaded anew in the middle of a long message hears the next ones', async () => {
  const { shellWindow, page } = await desk.open('');
  // What remains of a long message: only its last chunk, or no chunk at all.
  await page.evaluate(`__shellEar.piece('ние"}'); __shellEar.message('text', undefined, 300_000)`);
  await page.evaluate(`__shellEar.message('text', undefined, 300_000)`);
  shellWindow.send('text', 'следующее');
  await page.waitForFunction(() => window.heard.length === 1);
  // Neither leftover may reach the listener or spoil what follows, so the list holds just the
  // message sent afterwards.
  expect(await page.evaluate(() => window.heard)).toEqual(['следующее']);
});

test('a page loaded anew hears what was sent meanwhile, also when it listens late', async () => {
  const { shellWindow, page } = await desk.open('<script src="late.js"></script>');
  const script = `window.late = new Promise((resolve) => window.link.listen('reply::late', resolve));`;
  // Written only after the first load, so the listener exists in the reloaded page but not in the
  // old one.
  writeFileSync(join(desk.dataFolder, '..', 'late.js'), script);
  // Not awaited yet: the message has to be sent while the old page is being replaced.
  const loaded = shellWindow.load(new URL(page.url()).pathname.slice(1));
  shellWindow.send('reply::late', 'в срок');
  await loaded;
  // The old page may still be there for a moment.
  const late = await page.waitForFunction('window.late');
  expect(await late.jsonValue()).toBe('в срок');
});

test('a page cannot leave, open windows or reach the network; links are only reported', async () => {
  const { shellWindow, page } = await desk.open(`
    <a id="site" href="https://example.com/a">1</a> <a id="mail" href="mailto:a@b.ru" target="_blank">2</a>
    <iframe sandbox="allow-same-origin" srcdoc="<a href='https://example.com/letter'>3</a>
      <img src='cid:stamp@letter'><script>parent.link.send('text', 'from a letter')</script>"></iframe>`);
  const links: string[] = [];
  const messages: unknown[] = [];
  shellWindow.on('link', ({ url }) => links.push(url));
  shellWindow.on('message', (message) => messages.push(message));
  const address = page.url();
  const letter = page.frameLocator('iframe');

  // The same link is clicked plainly and with Ctrl, which would open a tab, so its address is
  // expected twice below.
  await page.click('#site');
  await page.click('#site', { modifiers: ['Control'] });
  await page.click('#mail');
  await letter.getByText('3').click();
  await page.evaluate(() => void window.open('https://example.com/opened'));
  // The browser itself resolves `/../../etc/passwd` to `/etc/passwd`. In the last address `%2f`
  // does not count as a slash, so the dots stay encoded and the path reaches the shell as it is.
  // Both get an answer from the shell, while the foreign host gets none.
  const outside = await page.evaluate(async () => {
    const answers = [fetch('https://example.com/data'), fetch('/../../etc/passwd'), fetch('/%2e%2e%2fdata')];
    return Promise.all(
      answers.map((answer) =>
        answer.then(
          ({ status }) => status,
          () => 'refused',
        ),
      ),
    );
  });
  expect(outside).toEqual(['refused', 404, 404]);
  // A picture that failed to load would have a natural width of 0.
  expect(await letter.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1);

  await page.evaluate(() => void (location.href = 'https://example.com/away'));
  // Links are reported asynchronously. Once the last one is there, the whole list can be compared,
  // including its order.
  await soon(() => expect(links).toContain('https://example.com/away'));
  expect(links).toEqual([
    'https://example.com/a',
    'https://example.com/a',
    'mailto:a@b.ru',
    'https://example.com/letter',
    'https://example.com/opened',
    'https://example.com/away',
  ]);
  expect(page.url()).toBe(address);
  // The sandbox of the frame lacks `allow-scripts`, so the script in the letter never sends its
  // message.
  expect(messages).toEqual([]);
});

test('large bodies go to the own origin by fetch', async () => {
  const { page } = await desk.open('');
  const size = await page.evaluate(async () => {
    const answer = await fetch('/upload?name=1', { method: 'POST', body: new Uint8Array(3_000_000).fill(5) });
    return (await answer.arrayBuffer()).byteLength;
  });
  expect(size).toBe(PNG.length);
  // Other tests add to `asked` as well, so the upload is picked by its method. If it is missing,
  // the defaults make the comparison fail with a length of 0 instead of a type error.
  const { body = new Uint8Array() } = asked.find(({ method }) => method === 'POST') ?? {};
  expect([body.length, body[0], body.at(-1)]).toEqual([3_000_000, 5, 5]);
});

test('a page learns where a file that it was given lies', async () => {
  const { page } = await desk.open('<input type="file">');
  const file = join(desk.dataFolder, 'счёт №1.pdf');
  writeFileSync(file, '');
  // Chooses the file as a user does. Playwright's own method would pass a copy.
  const session = await page.context().newCDPSession(page);
  // `DOM.setFileInputFiles` needs a handle to the element, which this evaluation returns as
  // `objectId`.
  const { result } = await session.send('Runtime.evaluate', {
    expression: `document.querySelector('input')`,
  });
  await session.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId! });
  const paths = await page.evaluate(() => {
    const given = document.querySelector('input')!.files![0]!;
    return Promise.all([given, new File([], 'made here')].map((one) => window.link.filePath(one)));
  });
  expect(paths).toEqual([file, '']);
});

test('a menu gives the chosen entry, and edits where the selection is', async () => {
  const { shellWindow, page } = await desk.open('<input value="договор">');
  await page.click('input', { button: 'right' });
  await page.getByRole('menuitem', { name: 'Выделить всё' }).click();
  await soon(async () => {
    // The value has seven letters, so a selection of the whole text ends at 7.
    expect(await page.locator('input').evaluate((input: HTMLInputElement) => input.selectionEnd)).toBe(7);
  });
  const entries = [
    { id: 'main', label: 'Сделать главной' },
    { id: 'off', label: 'Закрыть', isDisabled: true },
  ];
  // Opening the second menu closes the first, whose promise then resolves with undefined, as if
  // nothing had been chosen.
  const first = shellWindow.popupMenu(entries);
  const second = shellWindow.popupMenu(entries);
  expect(await first).toBeUndefined();
  // `force` skips Playwright's wait for an enabled element. The click must choose nothing and
  // leave the menu open, or the next click would find no entry.
  await page.getByRole('menuitem', { name: 'Закрыть' }).click({ force: true });
  await page.getByRole('menuitem', { name: 'Сделать главной' }).click();
  expect(await second).toBe('main');
});

test('prints a page with its pictures and margins, but runs none of its scripts', async () => {
  const html = `<!doctype html><h1>Письмо</h1><img src="cid:stamp@letter">
    <script>document.body.textContent = 'подменено'</script>`;
  asked.length = 0;
  const bytes = await desk.shell.printToPdf({ html, header: 'Тема <b>&', footer: 'Распечатано' });
  const file = join(desk.dataFolder, 'a.pdf');
  writeFileSync(file, bytes);
  const text = execFileSync('pdftotext', [file, '-'], { encoding: 'utf8' });
  // The header appears literally, so it is treated as text and not as markup. Had the script run,
  // `подменено` would stand in place of the heading.
  expect(text.split(/\s*\n\s*/).filter(Boolean)).toEqual(['Тема <b>&', 'Письмо', 'Распечатано']);
  expect(execFileSync('pdfinfo', [file], { encoding: 'utf8' })).toMatch(/^Title: +Тема <b>&$/m);
  expect(asked.map(({ url }) => url)).toEqual(['cid:stamp@letter']);
});

// The second document hides paragraphs and leaves a comment open. If style or markup leaked out of
// it, `Первое` or `Третье` would be missing. Its own `Скрыто` stays hidden, and its fixed text
// keeps its place between the neighbours.
test('prints several pages below each other, and none of them changes another', async () => {
  const hostile =
    '<style>p { display: none }</style><p>Скрыто</p><i style="position: fixed; top: 0">Сверху</i><!--';
  // This document tries to cover the whole page, so it is cut off.
  const cover = '<style>:host { position: fixed !important; inset: 0 !important }</style>Обложка';
  // The lazy picture lies at the end and must be requested all the same before the page is
  // printed.
  const html = ['<p>Первое</p>', hostile, cover, '<p>Третье</p><img src="cid:stamp@letter" loading="lazy">'];
  asked.length = 0;
  const file = join(desk.dataFolder, 'b.pdf');
  writeFileSync(file, await desk.shell.printToPdf({ html }));
  const text = execFileSync('pdftotext', [file, '-'], { encoding: 'utf8' });
  expect(text.split(/\s*\n\s*/).filter(Boolean)).toEqual(['Первое', 'Сверху', 'Третье']);
  expect(asked.map(({ url }) => url)).toEqual(['cid:stamp@letter']);
});

test('prints a short page while a long one is under way', async () => {
  const done: string[] = [];
  const print = async (name: string, html: string) => {
    await desk.shell.printToPdf({ html });
    done.push(name);
  };
  // The long print is requested first, so this order comes about only if the short one need not
  // wait for it.
  await Promise.all([print('long', '<p>Строка</p>'.repeat(5000)), print('short', '<p>Строка</p>')]);
  expect(done).toEqual(['short', 'long']);
});

test.each(['Page.crash', 'Browser.crash'] as const)('after %s all windows are there again', async (crash) => {
  const opened = [await desk.open('снова'), await desk.open('и эта')];
  const events = opened.map(() => [] as string[]);
  for (const event of ['lost', 'loaded'] as const) {
    opened.forEach(({ shellWindow }, at) => shellWindow.on(event, () => events[at]!.push(event)));
  }
  await soon(() => expect(events).toEqual([['loaded'], ['loaded']]));
  // Empties the arrays in place, because the listeners keep writing to these same objects. Without
  // this, the first `loaded` would be counted as part of the recovery.
  events.forEach((list) => (list.length = 0));
  const { page } = opened[0]!;
  // The command kills the process that should answer it, so its failure is expected and ignored.
  await page
    .context()
    .newCDPSession(page)
    .then((session) => session.send(crash))
    .catch(() => {});
  // Crashing one page takes the other along, since the pages of all windows share a process. Both
  // runs use `desk`, which gives up at the fourth counted crash within a minute, so further crash
  // tests on it could reach that limit.
  await soon(() => expect(events).toEqual(opened.map(() => ['lost', 'loaded'])));
  // The earlier connection may have died with the browser, so the pages are looked up afresh by
  // their names.
  const browser = await desk.connect();
  for (const [at, text] of ['снова', 'и эта'].entries()) {
    const { shellWindow, page: lost } = opened[at]!;
    await soon(async () => expect(await shellWindow.state()).toMatchObject({ isVisible: true }));
    const again = await findPage(browser, new URL(lost.url()).pathname.slice(1));
    expect(await again.textContent('body')).toBe(text);
  }
});

test('a window whose page dies before it has begun opens all the same', async () => {
  const started = other.shell.openWindow({ page: 'icon.png', width: 800, height: 600 });
  // A headless browser also has a process for its own interface (`webui`).
  const isPage = (pid: string) => {
    // Most entries here can fail to be read: some are no processes, and a process may end between
    // listing and reading.
    try {
      // The arguments are separated by NUL characters, which `.` matches, so the lookahead for
      // `webui` covers all arguments after the type.
      const words = readFileSync(`/proc/${pid}/cmdline`, 'utf8');
      return words.includes(other.dataFolder) && /--type=renderer(?!.*webui)/.test(words);
    } catch {
      return false;
    }
  };
  let pid: string | undefined;
  // `wait(1)` resolves with undefined, so the loop goes on until a renderer shows up. The short
  // pause matters: the page must die before its window counts as open.
  while (!pid) pid = readdirSync('/proc').find(isPage) ?? (await wait(1));
  process.kill(Number(pid), 'SIGKILL');
  // For such an early crash the shell kills the browser and opens its windows again. If that
  // failed, this promise would stay pending and the test would time out.
  await new Promise<void>((resolve) => started.on('loaded', resolve));
});

test('without a display dialogs count as cancelled, unless a test answers them', async () => {
  expect(await desk.shell.chooseFiles({})).toEqual([]);
  expect(await other.shell.chooseSavePath({ title: 'Сохранить' })).toBe('/tmp/a.pdf');
  // The shell itself adds `kind`, according to the method that was called.
  expect(dialogs).toEqual([{ kind: 'save', title: 'Сохранить' }]);
});

test('a print whose page dies ends at once, and the browser keeps nothing of any print', async () => {
  // This printout has no picture, so it succeeds. The next one requests `cid:a`, which makes
  // `findResource` kill its renderer.
  await other.shell.printToPdf({ html: '<title>Salary</title>', header: 'Salary' });
  await expect(other.shell.printToPdf({ html: '<img src="cid:a">', header: 'Salary' })).rejects.toThrow(
    'Подготовка к печати прервалась',
  );
  // Both browsers must have ended before the search, as they may write to their profiles until
  // then.
  await other.shell.quit();
  const files = readdirSync(other.dataFolder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(other.dataFolder, name))
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile());
  // Finds the word in one-byte text and in UTF-16, where a zero byte stands between the letters.
  // Reading as `latin1` turns each byte into one character, so binary files can be searched too.
  expect(files.filter((file) => /S\0?a\0?l\0?a\0?r\0?y/.test(readFileSync(file, 'latin1')))).toEqual([]);
});
