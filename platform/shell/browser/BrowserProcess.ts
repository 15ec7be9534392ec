import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Readable, Writable } from 'node:stream';
import { deferred } from '../deferred';
import { forbiddenBy, ShellError } from '../ShellError';
import { programEnv } from '../system/programEnv';
import { killLeftoverBrowser } from './killLeftoverBrowser';
import { passCommandLine } from './passCommandLine';
import { CRASHES, prepareProfile } from './prepareProfile';
import { ProtocolPipe } from './ProtocolPipe';

export interface BrowserSettings {
  readonly program: string;
  readonly profileFolder: string;
  readonly windowClass: string;
  readonly display: 'headless' | 'x11' | 'wayland' | 'system';
  /** Runs all pages in one process, so they crash together. Not set for printing, where pages render in parallel. */
  readonly isOneProcess?: boolean;
  /** Opens a debugging port on loopback, for tests. */
  readonly hasTestPort?: boolean;
}

const START_TRIES = 5;
/** From this try on, a browser left over from an earlier start is killed. Before, it gets time to end by itself. */
const PATIENT_TRIES = 2;
const START_LIMIT_MS = 20_000;
const GAP_BETWEEN_TRIES_MS = 300;
const TIME_TO_CLOSE_MS = 3000;
const OPENING_LIMIT_MS = 20_000;
const KEPT_OUTPUT = 2000;

/** What a browser writes to stderr before it ends because of a policy. */
const REFUSALS = [
  { says: /remote debugging is disallowed/i, policy: 'RemoteDebuggingAllowed' },
  { says: /headless mode is disallowed/i, policy: 'HeadlessMode' },
];

/**
 * `--test-type` hides the browser's warning about unusual switches, a bar above the page. As root,
 * the browser starts only without its sandbox.
 */
const ALWAYS = ['--test-type', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])];

/** Device files on Linux: of most graphics cards, of NVIDIA's own driver, and of Linux inside Windows. */
const GRAPHICS_CARDS = ['/dev/dri', '/dev/nvidiactl', '/dev/dxg'];

/** Without a graphics card, looking for ways to use one only slows down the start. */
function gpuSwitches(): string[] {
  return GRAPHICS_CARDS.some((path) => existsSync(path)) ? [] : ['--disable-gpu'];
}

function displaySwitches({ display, windowClass }: BrowserSettings): string[] {
  switch (display) {
    case 'headless':
      return ['--headless=new', '--disable-gpu'];
    case 'x11':
    case 'wayland':
      return [`--ozone-platform=${display}`, `--class=${windowClass}`, ...gpuSwitches()];
    case 'system':
      return [];
  }
}

/**
 * Features to turn off. Each of the last three would start a process that this program does not need: one in reserve
 * for the next site, and two for the suggestions of the address bar.
 */
const UNUSED_FEATURES = [
  'Translate',
  'MediaRouter',
  'GlobalMediaControls',
  'AutofillServerCommunication',
  'SpareRendererForSitePerProcess',
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
];

/** A new page. It is paused until the command `Runtime.runIfWaitingForDebugger`. */
export interface NewPage {
  readonly session: string;
  readonly target: string;
}

/**
 * A running browser with a profile of its own. If this process ends, the pipes to the browser close, and
 * the browser normally ends, too.
 */
export class BrowserProcess {
  readonly pid: number;
  readonly pipe: ProtocolPipe;
  /** Resolves with the reason when the process has ended. */
  readonly ended: Promise<string>;
  readonly #child: ChildProcess;
  readonly #settings: BrowserSettings;
  #awaitPage: ((page: NewPage) => void) | undefined;
  /**
   * Id of the browser context for the pages of a headless browser, which keeps their data out of the profile. Undefined for
   * windows, where the switch `--incognito` does that.
   */
  #context: string | undefined;
  #output = '';
  #refusal: (typeof REFUSALS)[number] | undefined;

  private constructor(settings: BrowserSettings) {
    this.#settings = settings;
    this.#child = spawn(
      settings.program,
      [
        '--remote-debugging-pipe',
        `--user-data-dir=${settings.profileFolder}`,
        '--no-startup-window',
        '--no-first-run',
        '--no-default-browser-check',
        '--no-pings',
        // Errors such as a full disk are reported by this program instead.
        '--noerrdialogs',
        '--disable-background-networking',
        '--disable-breakpad',
        '--disable-crash-reporter',
        '--disable-component-update',
        '--disable-default-apps',
        '--disable-domain-reliability',
        '--disable-extensions',
        '--disable-session-crashed-bubble',
        '--disable-sync',
        // Keeps everything typed or shown off the disk.
        '--incognito',
        // Keep hidden windows running at full speed.
        '--disable-background-timer-throttling',
        '--disable-backgrounding-occluded-windows',
        '--disable-renderer-backgrounding',
        `--disable-features=${UNUSED_FEATURES.join()}`,
        // Blocks all network access: pages get everything over the pipe.
        '--host-resolver-rules=MAP * ~NOTFOUND',
        // Runs the browser's network service without a separate process.
        '--enable-features=NetworkServiceInProcess2',
        ...(settings.isOneProcess ? ['--renderer-process-limit=1', '--process-per-site'] : []),
        '--password-store=basic',
        ...displaySwitches(settings),
        ...ALWAYS,
        ...(settings.hasTestPort ? ['--remote-debugging-port=0'] : []),
      ],
      // `detached` creates a process group: Ctrl+C in the terminal then ends only this process, which closes the browser itself.
      {
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        detached: process.platform !== 'win32',
        env: this.#env,
      },
    );
    this.pid = this.#child.pid ?? 0;
    this.pipe = new ProtocolPipe(this.#child.stdio[4] as Readable, this.#child.stdio[3] as Writable);
    this.#child.stderr?.on('data', (text: Buffer) => {
      this.#output += text.toString();
      // Search now, because later output may push this text out of `#output`.
      this.#refusal ??= REFUSALS.find(({ says }) => says.test(this.#output));
      this.#output = this.#output.slice(-KEPT_OUTPUT);
    });
    this.ended = new Promise((resolve) => {
      this.#child.on('error', (error) => resolve(error.message));
      this.#child.on('exit', (code, signal) => {
        resolve(`Браузер завершился (${signal ?? `код ${code}`})`);
      });
    });
  }

  get isUnseen(): boolean {
    return this.#settings.display === 'headless';
  }

  get #env(): NodeJS.ProcessEnv {
    return { ...programEnv(), BREAKPAD_DUMP_LOCATION: join(this.#settings.profileFolder, CRASHES) };
  }

  /**
   * Starts the browser. Tries again if that fails, because the profile may still be in use by a browser
   * that a killed process has left behind.
   */
  static async start(settings: BrowserSettings): Promise<BrowserProcess> {
    for (let tries = 1; ; tries++) {
      prepareProfile(settings.profileFolder);
      rmSync(join(settings.profileFolder, 'DevToolsActivePort'), { force: true });
      const browser = new BrowserProcess(settings);
      try {
        await browser.#prepare();
        return browser;
      } catch {
        const reason = await browser.ended;
        // The pause also gives the last error output time to arrive.
        await wait(GAP_BETWEEN_TRIES_MS);
        if (browser.#refusal) throw forbiddenBy(browser.#refusal.policy);
        if (tries === START_TRIES) {
          throw new ShellError('failing', `${reason}\n${browser.#output}`.trim());
        }
        if (tries >= PATIENT_TRIES) killLeftoverBrowser(settings.profileFolder);
      }
    }
  }

  /** Makes the browser pause every new page until it is resumed, and every request until it is answered. */
  async #prepare(): Promise<void> {
    const { pipe } = this;
    pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
      const { type, targetId } = targetInfo;
      const awaitPage = type === 'page' ? this.#awaitPage : undefined;
      this.#awaitPage = type === 'page' ? undefined : this.#awaitPage;
      if (awaitPage) awaitPage({ session: sessionId, target: targetId });
      // An unexpected window: a link or a script has got past `guardPage`.
      else if (type === 'page') pipe.send('Target.closeTarget', { targetId }).catch(() => {});
      else if (waitingForDebugger) {
        pipe.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {});
      }
    });
    const timer = setTimeout(() => this.kill(), START_LIMIT_MS);
    const [, , made] = await Promise.all([
      pipe.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      pipe.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
      this.isUnseen ? pipe.send('Target.createBrowserContext', {}) : undefined,
    ]);
    this.#context = made?.browserContextId;
    await pipe.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId: this.#context });
    clearTimeout(timer);
  }

  /**
   * Opens a page in its own window; calls must not overlap. `onNew` is called before the page sends its
   * first request. A headless browser opens an empty page, and the caller must then navigate it to `url`.
   * Otherwise, some headless browsers would run no commands in the page until its first request is answered.
   */
  async openPage(url: string, onNew: (page: NewPage) => void = () => {}): Promise<NewPage> {
    const opened = deferred<NewPage>();
    this.#awaitPage = (page) => {
      onNew(page);
      opened.resolve(page);
    };
    // Normally, the browser reports a new page before the page sends its first request. If the request comes
    // first, a policy forbids this program to control pages.
    let offLoading = (): void => {};
    const unreachable = new Promise<never>((_, reject) => {
      offLoading = this.pipe.on('Fetch.requestPaused', ({ request }) => {
        if (this.#awaitPage && request.url === url) reject(forbiddenBy('DeveloperToolsAvailability'));
      });
    });
    const called = this.isUnseen
      ? this.pipe.send('Target.createTarget', { url: 'about:blank', browserContextId: this.#context })
      : this.#callForWindow(url);
    const missing = called
      .then(() => wait(OPENING_LIMIT_MS, undefined, { ref: false }))
      .then(() => Promise.reject(new ShellError('failing', 'Браузер не открыл окно')));
    const lost = this.ended.then((reason) => Promise.reject(new ShellError('failing', reason)));
    return Promise.race([opened.promise, unreachable, missing, lost]).finally(offLoading);
  }

  /**
   * Opens a window without tabs and address bar. The browser does that only for a second start of its program.
   * `passCommandLine` imitates such a start. If that fails, the program is really started again.
   */
  async #callForWindow(url: string): Promise<void> {
    const { program, profileFolder } = this.#settings;
    const words = [
      `--user-data-dir=${profileFolder}`,
      `--app=${url}`,
      '--incognito',
      ...displaySwitches(this.#settings),
      ...ALWAYS,
    ];
    if (process.platform === 'linux' && (await passCommandLine(profileFolder, [program, ...words]))) return;
    const child = spawn(program, words, { stdio: 'ignore', env: this.#env });
    await new Promise<void>((resolve, reject) => {
      child.on('error', reject);
      child.on('exit', (code) => {
        if (code === 0) resolve();
        else reject(new Error(`the window could not be opened (code ${code})`));
      });
    });
  }

  kill(): void {
    this.#child.kill('SIGKILL');
  }

  async close(): Promise<void> {
    this.pipe.send('Browser.close', {}).catch(() => {});
    const timer = setTimeout(() => this.kill(), TIME_TO_CLOSE_MS);
    await this.ended;
    clearTimeout(timer);
  }
}
