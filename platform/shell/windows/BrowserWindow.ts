import { EventEmitter } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserProcess } from '../browser/BrowserProcess';
import { deferred } from '../deferred';
import { PageConnection } from '../pages/PageConnection';
import type { PageScreen } from '../pages/pageProtocol';
import { isNameAllowed } from '../pages/inPage/isNameAllowed';
import { forbiddenBy, ShellError } from '../ShellError';
import type { MenuEntry, NameRule, ShellWindow, WindowEvents, WindowOptions, WindowState } from '../types';
import type { BrowserWindowControl, NativeWindow, WindowSystem } from './nativeWindow';

const NOTHING: NameRule = { names: [] };
/** Events that are kept until the owner of the window adds a listener. */
const KEPT_EVENTS: readonly (keyof WindowEvents)[] = ['message', 'loaded', 'closed'];
const LOADING_LIMIT_MS = 30_000;
/** After this time, a window appears even if its page is still loading. */
const UNSEEN_LOADING_LIMIT_MS = 3000;
const UNSEEN_DRAWING_LIMIT_MS = 300;

export interface WindowHost {
  readonly origin: string;
  readonly system: WindowSystem;
  /** Whether the user can show a hidden window again. For this, the desktop must show the tray icon. */
  readonly canBringBack: () => Promise<boolean>;
  /** Called if the window has closed although it should only have been hidden. */
  readonly onLost: (window: BrowserWindow) => void;
  readonly onCrashed: (window: BrowserWindow) => void;
  readonly onClosed: (window: BrowserWindow) => void;
}

/** A window that survives crashes: its page and browser are replaced, but this object and its listeners stay. */
export class BrowserWindow implements ShellWindow {
  readonly isFrameless: boolean;
  readonly #host: WindowHost;
  readonly #options: WindowOptions;
  readonly #events = new EventEmitter();
  #page: string;
  #target: string | undefined;
  #browser: BrowserProcess | undefined;
  #connection: PageConnection | undefined;
  #native: NativeWindow | undefined;
  /** Resolves when the page has everything that must run before its own scripts. */
  #prepared: Promise<unknown> = Promise.resolve();
  #isReady = false;
  /** Whether the window should be visible. It appears when its page has something to show. */
  #isShown: boolean;
  /** Whether the window was minimized by its owner after the latest `show`. */
  #isMinimized = false;
  #opening: Promise<unknown> = Promise.resolve();
  #lastTurn: Promise<unknown> = Promise.resolve();
  #isClosing = false;
  #wasSeen = false;
  #isLoading = true;
  /** Events that had no listener yet. */
  #missed: { readonly event: keyof WindowEvents; readonly value: unknown }[] = [];
  #loadWaiters: (() => void)[] = [];
  /** Messages that wait until the page is ready. */
  #early: { readonly name: string; readonly data: unknown }[] = [];

  constructor(options: WindowOptions, host: WindowHost) {
    this.#options = options;
    this.#host = host;
    this.#page = options.page;
    this.#isShown = !options.isHidden;
    this.isFrameless = options.isFrameless === true && host.system.canDropFrames;
    this.#events.setMaxListeners(0);
  }

  on<K extends keyof WindowEvents>(event: K, listener: (value: WindowEvents[K]) => void): () => void {
    this.#events.on(event, listener);
    const missed = this.#missed.filter((one) => one.event === event);
    this.#missed = this.#missed.filter((one) => one.event !== event);
    for (const { value } of missed) listener(value as WindowEvents[K]);
    return () => this.#events.off(event, listener);
  }

  /** Makes the methods of the window wait until it is open. Then shows the window, unless it should stay hidden. */
  holdUntil(opening: Promise<void>): void {
    this.#opening = opening.then(
      () => this.#isShown && void this.show().catch(() => {}),
      () => {},
    );
  }

  /**
   * Opens the window in this browser, for the first time or again after a crash. Calls `onFound` when
   * the next window may be opened.
   */
  async open(browser: BrowserProcess, onFound: () => void): Promise<void> {
    if (this.#isClosing) return;
    const options = this.#options;
    const host = this.#host;
    this.#isLoading = true;
    this.#isReady = false;
    const shape = {
      ...options,
      isFrameless: this.isFrameless,
      isResizable: options.isResizable ?? true,
      isHidden: !this.#isShown,
    };
    const expected = host.system.expect(shape, this.#ownerFor(browser));
    try {
      const prepared = deferred();
      const page = await browser.openPage(this.url, ({ target }) => {
        this.#browser = browser;
        this.#target = target;
        this.#prepared = prepared.promise;
      });
      void expected.found.then(onFound);
      const screen = deferred<PageScreen>();
      const refused = deferred<never>();
      refused.promise.catch(() => {});
      const connection = new PageConnection(browser.pipe, page, {
        ready: (value) => {
          screen.resolve(value);
          this.#isReady = true;
          for (const { name, data } of this.#early.splice(0)) connection.send(name, data);
        },
        loaded: () => {
          this.#isLoading = false;
          for (const go of this.#loadWaiters.splice(0)) go();
          this.#emit('loaded');
        },
        message: (name, data) => {
          if (isNameAllowed(options.messages?.toMain ?? NOTHING, name)) this.#emit('message', { name, data });
        },
        link: (url) => {
          // A "file:" address usually comes from a file that was dropped on the page. Links to files are ignored, too.
          if (!url.startsWith(`${host.origin}/`) && !url.startsWith('file:')) this.#emit('link', { url });
        },
        guard: (message) => {
          if (message.kind === 'key') this.#emit('keyBlocked', { key: message.key });
          else if (message.kind === 'grip') this.#native?.follow(message.grip).catch(() => {});
          else this.toggleMaximize().catch(() => {});
        },
        closing: (answer) => this.#onClosing(answer),
        forbidden: (policy) => refused.reject(forbiddenBy(policy)),
        crashed: () => host.onCrashed(this),
        gone: () => this.#onGone(),
      });
      this.#connection = connection;
      await connection.resume(
        {
          toMain: options.messages?.toMain ?? NOTHING,
          toPage: options.messages?.toPage ?? NOTHING,
          isFrameless: shape.isFrameless,
          isResizable: shape.isResizable,
          hidesOnClose: options.hidesOnClose ?? false,
        },
        options.script,
      );
      prepared.resolve();
      if (browser.isUnseen) await connection.navigate(this.url);
      const lost = browser.ended.then((reason) => Promise.reject(new ShellError('failing', reason)));
      this.#native = await expected.arrived(await Promise.race([screen.promise, refused.promise, lost]));
    } catch (error) {
      expected.forget();
      throw error;
    }
  }

  get url(): string {
    return `${this.#host.origin}/${this.#page}`;
  }

  /** Whether the window has opened, so that `reload` can work. */
  get isOpen(): boolean {
    return this.#native !== undefined;
  }

  /** Whether this is the id of the page's top frame. */
  isIn(frame: string): boolean {
    return frame === this.#target;
  }

  /**
   * Whether the window may load this URL. The browser requests it while it is still creating the window,
   * so the answer waits until the scripts that must run before those of the page are installed.
   */
  async mayLoad(url: string, allowsReload: boolean): Promise<boolean> {
    await this.#prepared;
    return url === this.url && (this.#isLoading || allowsReload);
  }

  send(name: string, data?: unknown): void {
    if (!isNameAllowed(this.#options.messages?.toPage ?? NOTHING, name)) {
      console.error(`message "${name}" is not among those that may go to ${this.#page}`);
      return;
    }
    if (this.#isReady) this.#connection?.send(name, data);
    else this.#early.push({ name, data });
  }

  async load(page: string): Promise<void> {
    this.#page = page;
    this.#isLoading = true;
    this.#isReady = false;
    await this.#opening;
    const loaded = this.#whenLoaded(LOADING_LIMIT_MS);
    await this.#connection?.navigate(this.url);
    await loaded;
  }

  async show(): Promise<void> {
    this.#isShown = true;
    this.#isMinimized = false;
    await this.#opening;
    // The window should appear with its page, not empty.
    const isNew = this.#isLoading || !this.#wasSeen;
    if (this.#isLoading) await this.#whenLoaded(UNSEEN_LOADING_LIMIT_MS);
    if (isNew) await this.#connection?.atRest(UNSEEN_DRAWING_LIMIT_MS);
    await this.#inTurn(async (native) => {
      // The user may have hidden or minimized the window while its page was loading.
      if (!this.#isShown || this.#isMinimized) return;
      this.#wasSeen = true;
      await native.show();
    });
  }

  async hide(): Promise<void> {
    this.#isShown = false;
    await this.#opening;
    await this.#inTurn(async (native) => {
      if (!this.#isShown) await native.hide();
    });
  }

  async putAway(): Promise<void> {
    // Hides the window first, because the check for a tray icon may take a while.
    await this.hide();
    if (!(await this.#host.canBringBack()) && !this.#isShown) await this.minimize();
  }

  async minimize(): Promise<void> {
    this.#isShown = true;
    this.#isMinimized = true;
    await this.#opening;
    await this.#inTurn((native) => native.minimize());
  }

  async toggleMaximize(): Promise<void> {
    await this.#opening;
    await this.#inTurn((native) => native.toggleMaximize());
  }

  /**
   * Runs `show`, `hide` and the like one after another. If a window were shown while it is still being
   * hidden, it would stay hidden but count as visible.
   */
  #inTurn<T>(run: (native: NativeWindow) => Promise<T>): Promise<T | undefined> {
    const done = this.#lastTurn.then(() => this.#native && run(this.#native));
    this.#lastTurn = done.catch(() => {});
    return done;
  }

  async #whenLoaded(limitMs: number): Promise<void> {
    const limit = new AbortController();
    const loaded = new Promise<void>((resolve) => this.#loadWaiters.push(resolve));
    await Promise.race([loaded, wait(limitMs, undefined, limit).catch(() => {})]);
    limit.abort();
  }

  async state(): Promise<WindowState> {
    const unknown = { isVisible: this.#isShown, isMinimized: false, isMaximized: false };
    return (await this.#inTurn((native) => native.state()).catch(() => unknown)) ?? unknown;
  }

  async close(): Promise<void> {
    if (this.#isClosing) return;
    this.#isClosing = true;
    await this.#opening;
    const closed = new Promise<void>((resolve) => this.#events.once('closed', resolve));
    if (this.#target === undefined) return this.#onGone();
    await this.#inTurn((native) => native.hide()).catch(() => {});
    await this.#browser?.pipe
      .send('Target.closeTarget', { targetId: this.#target })
      .catch(() => this.#onGone());
    await closed;
  }

  async popupMenu(entries: readonly MenuEntry[]): Promise<string | undefined> {
    return this.#connection?.popupMenu(entries);
  }

  /** Loads the page again after a crash. The window itself is still there. */
  reload(reason: string): void {
    this.#missed = [];
    const loaded = this.load(this.#page);
    this.#emit('lost', { reason });
    loaded.catch(() => {});
  }

  /** Called when the browser has ended. `open` can then show the window in a new browser. */
  lose(reason: string): void {
    const hadPage = this.#connection !== undefined;
    this.#letGo();
    if (this.#isClosing) {
      this.#host.onClosed(this);
      this.#emit('closed');
    } else if (hadPage) this.#emit('lost', { reason });
  }

  /** Called before the browser closes on purpose: the window then neither reports a user's request to close nor opens again. */
  expectEnd(): void {
    this.#isClosing = true;
  }

  /** Called when the browser has closed because the program quits. */
  endWithBrowser(): void {
    this.#isClosing = true;
    this.#letGo();
    this.#emit('closed');
  }

  #letGo(): void {
    this.#missed = [];
    this.#connection?.end();
    this.#connection = undefined;
    this.#native = undefined;
    this.#target = undefined;
    this.#isReady = false;
    this.#isLoading = true;
  }

  #emit<K extends keyof WindowEvents>(
    event: K,
    ...value: WindowEvents[K] extends void ? [] : [WindowEvents[K]]
  ): void {
    if (this.#events.emit(event, ...value) || !KEPT_EVENTS.includes(event)) return;
    this.#missed.push({ event, value: value[0] });
  }

  async #onClosing(answer: (mayLeave: boolean) => Promise<void>): Promise<void> {
    if (this.#isClosing || this.#isLoading) return answer(true);
    // Hides the window first, because the browser greys out the page and shows its own question.
    await this.hide().catch(() => {});
    this.#emit('closeRequested');
    await answer(false);
    // Minimizes only after the answer, because the browser restores a minimized window to ask its question.
    if (!this.#isShown) await this.putAway().catch(() => {});
  }

  #onGone(): void {
    this.#letGo();
    if (!this.#isClosing) {
      this.#isShown = false;
      this.#emit('closeRequested');
    }
    if (this.#options.hidesOnClose && !this.#isClosing) {
      this.#emit('lost', { reason: 'the window was closed before its page could object' });
      this.#host.onLost(this);
      return;
    }
    this.#isClosing = true;
    this.#host.onClosed(this);
    this.#emit('closed');
  }

  #ownerFor(browser: BrowserProcess): BrowserWindowControl {
    const windowId = async (): Promise<number> => {
      const targetId = this.#target ?? '';
      return (await browser.pipe.send('Browser.getWindowForTarget', { targetId })).windowId;
    };
    return {
      pid: browser.pid,
      async setState(windowState) {
        await browser.pipe.send('Browser.setWindowBounds', {
          windowId: await windowId(),
          bounds: { windowState },
        });
      },
      async setSize(width, height) {
        await browser.pipe.send('Browser.setWindowBounds', {
          windowId: await windowId(),
          bounds: { width, height },
        });
      },
      getState: async () => {
        const targetId = this.#target ?? '';
        return (await browser.pipe.send('Browser.getWindowForTarget', { targetId })).bounds.windowState;
      },
    };
  }
}
