import { spawn, type ChildProcess } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { connectToPages } from '../../platform/shell/testing/connectToPages';
import type { TestDisplay } from '../../platform/shell/testing/startDisplay';
import type { WorkerMessage } from '../../src/types/messages';

/** The project folder. `import.meta.dirname` would be wrong in benchmarks, which run as bundles in another folder. */
const ROOT = process.cwd();

export async function waitFor<T>(
  look: () => T | Promise<T>,
  what: string,
  patienceMs = 60_000,
): Promise<NonNullable<T>> {
  const end = Date.now() + patienceMs;
  for (;;) {
    const found = await look();
    if (found) return found;
    if (Date.now() > end) throw new Error(`Waited in vain for ${what}`);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

/** Waits for the code of most screens, which is loaded after the first one. A test is so fast that it would click before that. */
const waitForLazyParts = async (page: Page): Promise<void> => {
  const entry = await page.waitForFunction(
    () =>
      performance.getEntriesByType('resource').find(({ name }) => name.includes('/lazyComponents-'))?.name,
  );
  // A string, because the test runner would replace `import` in a function.
  await page.evaluate(`import(${JSON.stringify(await entry.jsonValue())}).then(() => {})`);
};

const UNSEEN: TestDisplay['env'] = { DISPLAY: '', WAYLAND_DISPLAY: '' };

/** Renders pages like the full browser and starts three times as fast, but has no windows and no clipboard. */
const HEADLESS_SHELL = '/usr/bin/chromium-headless-shell';

interface WorkstationOptions {
  /** Environment variables of the display that shows the windows. By default, the program runs without one. */
  readonly display?: TestDisplay['env'];
  /** Uses the full browser instead of the headless shell, for tests of the browser process or the clipboard. */
  readonly hasWholeBrowser?: boolean;
}

/** Runs the real program as a user starts it, with its own home folder. */
export class Workstation {
  readonly home = mkdtempSync(join(tmpdir(), 'workstation-'));
  readonly data = join(this.home, '.Ostrel', 'Quorvex ZODE 3');
  process!: ChildProcess;
  output = '';
  private readonly words = join(this.home, 'words.json');
  private browser?: Browser;

  private readonly display: TestDisplay['env'];
  private readonly browserSetting: NodeJS.ProcessEnv;

  constructor({ display, hasWholeBrowser = display !== undefined }: WorkstationOptions = {}) {
    this.display = display ?? UNSEEN;
    const isShellUsed = !hasWholeBrowser && existsSync(HEADLESS_SHELL);
    this.browserSetting = isShellUsed ? { QUORVEX_TEST_BROWSER: HEADLESS_SHELL } : {};
    for (const name of ['tmp', 'run', 'bin']) mkdirSync(join(this.home, name), { mode: 0o700 });
    // Replaces the desktop's `xdg-open` and records what the program opens.
    const note = `#!/bin/sh\necho "$1" >> '${join(this.home, 'opened')}'\n`;
    writeFileSync(join(this.home, 'bin', 'xdg-open'), note, { mode: 0o700 });
  }

  /** Environment variables with the program's folders and its display. */
  get env(): NodeJS.ProcessEnv {
    return {
      ...this.browserSetting,
      ...process.env,
      ...this.display,
      HOME: this.home,
      TMPDIR: join(this.home, 'tmp'),
      XDG_RUNTIME_DIR: join(this.home, 'run'),
      LANG: 'ru_RU.UTF-8',
      PATH: `${join(this.home, 'bin')}:${process.env.PATH}`,
    };
  }

  /** Starts the program. If it is already running, this is a second start, which passes its arguments to the first. */
  launch(args: readonly string[] = [], folder = this.home): ChildProcess {
    const env = {
      ...this.env,
      QUORVEX_TEST: '1',
      NODE_OPTIONS: `--require "${join(ROOT, 'test', 'flows', 'speakAsWorker.cjs')}"`,
      WORKER_WORDS: this.words,
    };
    const child = spawn(process.execPath, [join(ROOT, 'scripts', 'open.cjs'), ...args], { cwd: folder, env });
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text: string) => (this.output += text));
    }
    return child;
  }

  async start(args?: readonly string[], folder?: string): Promise<Page> {
    rmSync(join(this.data, 'browser', 'DevToolsActivePort'), { force: true });
    this.process = this.launch(args, folder);
    return this.page('index.html');
  }

  /** Sends SIGTERM to the program and its workers, as a system shutdown does, and starts the program again. */
  async restart(): Promise<Page> {
    for (const pid of [this.process.pid!, this.worker('Backend'), this.worker('Mailer')]) {
      try {
        process.kill(pid, 'SIGTERM');
      } catch {
        // The process has already ended.
      }
    }
    await this.hasEnded();
    return this.start();
  }

  /** Reloads the page of the main window, which reads accounts and address books only then. Much faster than `restart`. */
  async reload(): Promise<Page> {
    const page = await this.page('index.html');
    const loaded = page.waitForEvent('load');
    await page.evaluate(() => location.reload());
    await loaded;
    return this.page('index.html');
  }

  async hasEnded(): Promise<void> {
    await waitFor(() => this.processes().length === 0, 'the end of the program');
    await this.browser?.close().catch(() => {});
    this.browser = undefined;
  }

  /** The process id of the worker that was started last. */
  worker(name: 'Backend' | 'Mailer'): number {
    const starts = this.output.matchAll(new RegExp(`${name} process started with PID: (\\d+)`, 'g'));
    return Number([...starts].at(-1)?.[1]);
  }

  /** Process id of the browser that shows the windows; undefined while none is running. */
  browserId(): number | undefined {
    try {
      // The lock is a link to "HOST-PID".
      return Number(
        readlinkSync(join(this.data, 'browser', 'SingletonLock'))
          .split('-')
          .at(-1),
      );
    } catch {
      return undefined;
    }
  }

  /** Makes the backend worker send these messages to the main process. */
  async speakAsWorker(...messages: WorkerMessage[]): Promise<void> {
    writeFileSync(this.words, JSON.stringify(messages));
    let asked = 0;
    await waitFor(() => {
      // A worker that has just started does not handle the signal yet and is killed by it. Then ask its successor.
      if (Date.now() > asked + 2000) {
        asked = Date.now();
        try {
          process.kill(this.worker('Backend'), 'SIGUSR2');
        } catch {
          // The worker has ended, and the next one is not running yet.
        }
      }
      return !existsSync(this.words);
    }, 'the words of the worker');
  }

  /** Waits for the window that shows this HTML file, and returns its page. */
  async page(name: string): Promise<Page> {
    this.browser ??= await connectToPages(this.data);
    const page = await waitFor(() => this.pages().find((one) => one.url().includes(name)), name);
    // The page is loaded before the program has sent its data, so it is still empty at first.
    if (name === 'index.html') {
      await page.locator('#root > *').first().waitFor({ state: 'attached' });
      await waitForLazyParts(page);
    }
    return page;
  }

  /** Returns the new page after the old one has crashed and the program has opened it again. */
  async pageAgain(name: string): Promise<Page> {
    await this.browser?.close().catch(() => {});
    this.browser = undefined;
    return this.page(name);
  }

  pages(): Page[] {
    return this.browser?.contexts().flatMap((context) => context.pages()) ?? [];
  }

  /** Paths and links that the program has opened with `xdg-open`. */
  opened(): string[] {
    const file = join(this.home, 'opened');
    return existsSync(file) ? readFileSync(file, 'utf8').split('\n').filter(Boolean) : [];
  }

  /** Makes `xdg-open` fail, as if no program was installed that can open the file or link. */
  refuseToOpen(): void {
    writeFileSync(join(this.home, 'bin', 'xdg-open'), '#!/bin/sh\nexit 3\n');
  }

  forgetOpened(): void {
    rmSync(join(this.home, 'opened'), { force: true });
  }

  journal(): Record<string, string>[] {
    const folder = join(this.data, 'logs');
    if (!existsSync(folder)) return [];
    const text = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
    return text
      .join('')
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line) as Record<string, string>);
  }

  /** Process ids of the program and everything it has started. */
  processes(): number[] {
    return readdirSync('/proc')
      .filter((name) => /^\d+$/.test(name))
      .filter((pid) => {
        try {
          const isDead = readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ');
          const words = ['environ', 'cmdline']
            .map((name) => readFileSync(`/proc/${pid}/${name}`, 'utf8'))
            .join('\0');
          return !isDead && Number(pid) !== process.pid && words.includes(this.home);
        } catch {
          return false;
        }
      })
      .map(Number);
  }

  /** Kills the program and everything it has started, as a power failure would. */
  kill(): void {
    for (const pid of this.processes()) {
      try {
        process.kill(pid, 'SIGKILL');
      } catch {
        // The process ended after `processes` listed it.
      }
    }
  }

  async end(): Promise<void> {
    await this.browser?.close().catch(() => {});
    this.kill();
    await waitFor(() => this.processes().length === 0, 'the end of all processes');
    rmSync(this.home, { recursive: true, force: true, maxRetries: 5 });
  }
}
