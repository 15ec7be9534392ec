import { EventEmitter } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserProcess } from '../browser/BrowserProcess';
import { deferred } from '../deferred';
import { PageConnection } from '../pages/PageConnection';
import type { PageScreen } from '../pages/pageProtocol';
import { isNameAllowed } from '../pages/inPage/isNameAllowed';
import { forbiddenBy, ShellError } from '../ShellError';
import type { MenuEntry, NameRule, ShellWindow, WindowEvents, WindowOptions, WindowState } from '../types';
import type { BrowserWindowOf, NativeWindow, WindowSystem } from './nativeWindow';

const NOTHING: NameRule = { names: [] };
/** They may come before the window's owner listens. */
const KEPT_EVENTS: readonly (keyof WindowEvents)[] = ['message', 'loaded', 'closed'];
const LOADING_LIMIT_MS = 30_000;
/** A page that takes longer is shown as far as it has come. */
const UNSEEN_LOADING_LIMIT_MS = 3000;
const UNSEEN_DRAWING_LIMIT_MS = 300;

export interface WindowHost {
  readonly origin: string;
  readonly system: WindowSystem;
  /** Whether the user has something on the screen that shows a hidden window again. */
  readonly canBringBack: () => Promise<boolean>;
  /** The window has closed although it should only have been hidden. */
  readonly onLost: (window: BrowserWindow) => void;
  readonly onCrashed: (window: BrowserWindow) => void;
  readonly onClosed: (window: BrowserWindow) => void;
}

/** A window as its owner knows it. The page in it, and the browser around it, may change under its hands. */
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
  /** What runs in the page before its own scripts is in place. */
  #prepared: Promise<unknown> = Promise.resolve();
  #isReady = false;
  /** Whether its owner wants it seen: it comes up as soon as there is something to see. */
  #isShown: boolean;
  /** Whether its owner has put it into the taskbar since he last wanted it seen. */
  #isMinimized = false;
  #opening: Promise<unknown> = Promise.resolve();
  #lastTurn: Promise<unknown> = Promise.resolve();
  #isClosing = false;
  #wasSeen = false;
  /** The page was asked for, and has not loaded yet. */
  #isLoading = true;
  /** What happened before its owner had a listener for it. */
  #missed: { readonly event: keyof WindowEvents; readonly value: unknown }[] = [];
  #loadWaiters: (() => void)[] = [];
  /** Messages for a page that cannot hear them yet. */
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

  /** Whatever is asked of the window before it is there waits for it. */
  holdUntil(opening: Promise<void>): void {
    this.#opening = opening.then(
      () => this.#isShown && void this.show().catch(() => {}),
      () => {},
    );
  }

  /**
   * Shows the window's page in this browser: the first time, and again when the page was lost. Calls `onFound` when the next
   * window may be opened.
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
          // A "file:" address is a file that was dropped on the page.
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

  /** Whether its page has once been there to load anew. */
  get isOpen(): boolean {
    return this.#native !== undefined;
  }

  /** Whether the frame of this name is the window's page. */
  isIn(frame: string): boolean {
    return frame === this.#target;
  }

  /** Answers only when the page is prepared: the browser asks for it while it is still making the window. */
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
    // Its first sight is the page, not an empty window.
    const isNew = this.#isLoading || !this.#wasSeen;
    if (this.#isLoading) await this.#whenLoaded(UNSEEN_LOADING_LIMIT_MS);
    if (isNew) await this.#connection?.atRest(UNSEEN_DRAWING_LIMIT_MS);
    await this.#inTurn(async (native) => {
      // Its page may have taken so long that the user has put it away meanwhile.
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
    // At once: whether there is a tray may take a while to tell.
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

  /** One after the other: a window shown while it is still being hidden would stay hidden, and count as seen. */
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

  /** The page has crashed; its window still stands. */
  reload(reason: string): void {
    this.#missed = [];
    const loaded = this.load(this.#page);
    this.#emit('lost', { reason });
    loaded.catch(() => {});
  }

  /** The browser that showed the page is gone; `open` gives the window a new one. */
  lose(reason: string): void {
    const hadPage = this.#connection !== undefined;
    this.#letGo();
    if (this.#isClosing) {
      this.#host.onClosed(this);
      this.#emit('closed');
    } else if (hadPage) this.#emit('lost', { reason });
  }

  /** The browser is about to close: nobody has closed this window, and it does not come back. */
  expectEnd(): void {
    this.#isClosing = true;
  }

  /** The whole shell quits. */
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
    // Unseen first: the browser greys the page out under a question of its own.
    await this.hide().catch(() => {});
    this.#emit('closeRequested');
    await answer(false);
    // Only now: to ask its question the browser would bring a minimized window up.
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

  #ownerFor(browser: BrowserProcess): BrowserWindowOf {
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
