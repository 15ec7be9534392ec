import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { BrowserProcess, type BrowserSettings } from './browser/BrowserProcess';
import { deferred } from './deferred';
import { answerRequests } from './pages/answerRequests';
import { findPageFile } from './pages/findPageFile';
import { PdfPrinter } from './PdfPrinter';
import { ShellError } from './ShellError';
import type { SystemServices } from './system/systemServices';
import type {
  DesktopShell,
  Dialog,
  FileDialog,
  Notice,
  Printout,
  Resource,
  ResourceRequest,
  ShellOptions,
  ShellWindow,
  Tray,
  WindowOptions,
} from './types';
import { BrowserWindow, type WindowHost } from './windows/BrowserWindow';
import type { WindowSystem } from './windows/nativeWindow';

/** After this many crashes within `LOSSES_WITHIN_MS`, the browser is not started again. */
const MOST_LOSSES = 4;
const LOSSES_WITHIN_MS = 60_000;
/** Crashes within this time count as one: all pages share a process, but a busy machine reports them one by one. */
const ONE_LOSS_MS = 1000;
/**
 * If opening a window fails, wait this long for the end of the browser, which would explain the failure: a crashed browser
 * closes its pipes a little before its process ends.
 */
const ENDS_WITHIN_MS = 500;
/** Time limit for asking once whether the tray icon is visible. */
const TRAY_ANSWERS_WITHIN_MS = 300;
/**
 * A missing tray icon may still appear within this time: programs add it after opening their window,
 * and panels show it with a delay.
 */
const TRAY_COMES_WITHIN_MS = 5000;
const TRAY_LOOK_MS = 100;

export interface ShellParts {
  readonly options: ShellOptions;
  readonly program: string;
  readonly display: BrowserSettings['display'];
  readonly windows: WindowSystem;
  readonly services: SystemServices;
}

export class Shell implements DesktopShell {
  readonly isHeadless: boolean;
  readonly #options: ShellOptions;
  readonly #settings: BrowserSettings;
  readonly #services: SystemServices;
  readonly #host: WindowHost;
  readonly #windows = new Set<BrowserWindow>();
  readonly #printer: PdfPrinter;
  readonly #failureListeners = new Set<(error: ShellError) => void>();
  #failure: ShellError | undefined;
  #browser: BrowserProcess | undefined;
  /**
   * Queue for opening windows, one at a time: the next window that appears is taken for the one that was
   * requested. The pages in the windows load in parallel.
   */
  #opening: Promise<unknown> = Promise.resolve();
  #losses: number[] = [];
  /** Until this time, as of `performance.now()`, a missing tray icon may still appear. */
  #trayDue: number | undefined;
  #isQuitting = false;

  constructor({ options, program, display, windows, services }: ShellParts) {
    this.isHeadless = display === 'headless';
    this.#options = options;
    this.#services = services;
    this.#settings = {
      program,
      display,
      profileFolder: join(options.dataFolder, 'browser'),
      windowClass: options.appId,
      isOneProcess: true,
      hasTestPort: options.testing !== undefined,
    };
    this.#host = {
      origin: `https://${options.appId}.internal`,
      system: windows,
      canBringBack: () => this.#canBringBack(),
      // Opens the window again. It stays hidden if the user can show it from the tray.
      onLost: (window) => {
        this.#openOrFail(window);
        void this.#canBringBack().then(async (canHide) => {
          if (!canHide) await window.show();
        });
      },
      onCrashed: (window) => {
        const reason = 'Страница окна перестала работать';
        if (!this.#countLoss()) this.#fail(new ShellError('failing', reason));
        else if (window.isOpen) window.reload(reason);
        // The page crashed before its window was open, and the window may never appear. Ending the browser
        // makes `#onBrowserEnded` open all windows again.
        else this.#browser?.kill();
      },
      onClosed: (window) => this.#windows.delete(window),
    };
    this.#printer = new PdfPrinter(
      {
        program,
        display: 'headless',
        profileFolder: join(options.dataFolder, 'browser-printing'),
        windowClass: options.appId,
      },
      (request) => this.#find(request),
    );
  }

  async start(): Promise<void> {
    const browser = await BrowserProcess.start(this.#settings);
    this.#browser = browser;
    answerRequests(browser.pipe, {
      mayOpen: ({ frameId, request }) => this.#mayOpen(frameId, request.url),
      find: (request) => this.#find(request),
    });
    void browser.ended.then((reason) => this.#onBrowserEnded(browser, reason));
  }

  openWindow(options: WindowOptions): ShellWindow {
    const window = new BrowserWindow(options, this.#host);
    this.#windows.add(window);
    this.#openOrFail(window);
    return window;
  }

  async chooseFiles(dialog: FileDialog): Promise<string[]> {
    return [...(await this.#ask({ ...dialog, kind: 'files' }))];
  }

  async chooseFile(dialog: FileDialog): Promise<string | undefined> {
    return (await this.#ask({ ...dialog, kind: 'file' }))[0];
  }

  async chooseFolder(dialog: FileDialog): Promise<string | undefined> {
    return (await this.#ask({ ...dialog, kind: 'folder' }))[0];
  }

  async chooseSavePath(dialog: FileDialog): Promise<string | undefined> {
    return (await this.#ask({ ...dialog, kind: 'save' }))[0];
  }

  async #ask(dialog: Dialog): Promise<readonly string[]> {
    const inTest = this.#options.testing?.answerDialog;
    return (inTest ? inTest(dialog) : await this.#services.askForPaths(dialog)) ?? [];
  }

  setTray(tray: Tray | undefined): Promise<void> {
    this.#trayDue = performance.now() + TRAY_COMES_WITHIN_MS;
    // No tray icon after a failure or while quitting: its menu would offer windows that cannot open any more.
    return this.#services.setTray(this.#isQuitting || this.#failure ? undefined : tray);
  }

  notify(notice: Notice): Promise<void> {
    return this.#services.notify(notice);
  }

  openPath(path: string): Promise<void> {
    return this.#services.openPath(path);
  }

  revealPath(path: string): Promise<void> {
    return this.#services.revealPath(path);
  }

  openLink(url: string): Promise<void> {
    return this.#services.openLink(url);
  }

  registerUrlScheme(scheme: string, command: readonly string[]): Promise<void> {
    return this.#services.registerUrlScheme(scheme, command);
  }

  printToPdf(printout: Printout): Promise<Uint8Array> {
    return this.#printer.print(printout);
  }

  onFailure(listener: (error: ShellError) => void): void {
    this.#failureListeners.add(listener);
    if (this.#failure) listener(this.#failure);
  }

  async quit(): Promise<void> {
    if (this.#isQuitting) return;
    this.#isQuitting = true;
    for (const window of this.#windows) window.expectEnd();
    await Promise.allSettled([
      this.#browser?.close(),
      this.#printer.close(),
      this.#services.setTray(undefined),
    ]);
    this.#services.close();
    this.#host.system.close();
    for (const window of this.#windows) window.endWithBrowser();
  }

  async #canBringBack(): Promise<boolean> {
    if (this.isHeadless) return true;
    this.#trayDue ??= performance.now() + TRAY_COMES_WITHIN_MS;
    for (;;) {
      const late = wait(TRAY_ANSWERS_WITHIN_MS, false, { ref: false });
      const isShown = await Promise.race([this.#services.isTrayShown(), late]);
      if (isShown || this.#isQuitting || performance.now() > this.#trayDue) return isShown;
      await wait(TRAY_LOOK_MS, undefined, { ref: false });
    }
  }

  #openOrFail(window: BrowserWindow): void {
    const browser = this.#browser;
    this.#open(window).catch(async (error: unknown) => {
      // If the browser has ended, `#onBrowserEnded` opens all windows again, so this is no failure.
      const hasEnded = await Promise.race([browser?.ended, wait(ENDS_WITHIN_MS)]);
      if (hasEnded === undefined) this.#fail(error);
    });
  }

  #open(window: BrowserWindow): Promise<void> {
    const found = deferred();
    const opened = this.#opening.then(async () => {
      if (!this.#browser || this.#isQuitting) throw new Error('the shell has quit');
      await window.open(this.#browser, found.resolve);
    });
    this.#opening = Promise.race([found.promise, opened.catch(() => {})]);
    window.holdUntil(opened);
    return opened;
  }

  /**
   * Whether this frame may load the document `url`. The top frame of a window may load only the window's page, and the frames
   * inside the page any document of the own origin.
   */
  #mayOpen(frame: string, url: string): boolean | Promise<boolean> {
    for (const window of this.#windows) {
      if (window.isIn(frame)) return window.mayLoad(url, this.#options.testing !== undefined);
    }
    return url.startsWith(`${this.#host.origin}/`);
  }

  async #find(request: ResourceRequest): Promise<Resource | undefined> {
    const { findResource, pageFolder, icon } = this.#options;
    if (request.method === 'GET' && request.url.startsWith(`${this.#host.origin}/`)) {
      const { pathname } = new URL(request.url);
      const file = await findPageFile(pageFolder, pathname);
      if (file) return file;
      // The taskbar shows the favicon of the page as the window's icon.
      if (pathname === '/favicon.ico') return { type: 'image/png', body: await readFile(icon) };
    }
    return findResource?.(request);
  }

  async #onBrowserEnded(browser: BrowserProcess, reason: string): Promise<void> {
    if (this.#isQuitting || browser !== this.#browser) return;
    for (const window of this.#windows) window.lose(reason);
    try {
      if (!this.#countLoss()) throw new ShellError('failing', reason);
      await this.start();
      for (const window of this.#windows) this.#openOrFail(window);
    } catch (error) {
      this.#fail(error);
    }
  }

  /** Counts a crash. Returns false if there were too many to start the browser again. */
  #countLoss(): boolean {
    const now = Date.now();
    this.#losses = this.#losses.filter((time) => now - time < LOSSES_WITHIN_MS);
    if (now - (this.#losses.at(-1) ?? 0) > ONE_LOSS_MS) this.#losses.push(now);
    return this.#losses.length < MOST_LOSSES;
  }

  /** Gives up all windows and calls the `onFailure` listeners, which decide how the program ends. */
  #fail(error: unknown): void {
    if (this.#isQuitting || this.#failure) return;
    this.#failure = error instanceof ShellError ? error : new ShellError('failing', String(error));
    const browser = this.#browser;
    this.#browser = undefined;
    for (const window of this.#windows) window.lose(this.#failure.message);
    void browser?.close();
    if (this.#failureListeners.size === 0) console.error(this.#failure.message);
    for (const listener of this.#failureListeners) listener(this.#failure);
  }
}
