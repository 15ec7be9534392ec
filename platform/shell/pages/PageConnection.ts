import type { ProtocolPipe } from '../browser/ProtocolPipe';
import type { EditAction, MenuEntry } from '../types';
import { packBytes, unpackBytes } from './inPage/packBytes';
import { pageSource } from './pageSource';
import type { FromPage, PageEar, PageScreen, PageSetup } from './pageProtocol';

const VOICE = '__shellVoice';
const EAR = '__shellEar';
const LIGHT = { name: 'prefers-color-scheme', value: 'light' };
const NO_NAVIGATION = { reason: '', at: 0 };
const QUESTION_FOLLOWS_WITHIN_MS = 500;
/** In characters. Commands over 100 MB crash the browser, and even a few megabytes are faster in chunks. */
const LONGEST_PIECE = 1 << 18;

const toText = (bytes: Uint8Array): string =>
  Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64');
const fromText = (text: string): Uint8Array => new Uint8Array(Buffer.from(text, 'base64'));

export interface PageEvents {
  /** The page can receive messages; its own scripts have not run yet. */
  ready(screen: PageScreen): void;
  loaded(): void;
  message(name: string, data: unknown): void;
  /** The page, or a frame in it, tried to open this address. */
  link(url: string): void;
  /** The user pressed a suppressed shortcut, dragged the title bar or a border, or double-clicked the title bar. */
  guard(message: Extract<FromPage, { kind: 'key' | 'grip' | 'toggleMaximize' }>): void;
  /** The user closes the window. The page stays until `answer` says whether it may end. */
  closing(answer: (mayLeave: boolean) => Promise<void>): Promise<void>;
  /** The browser does not show the page because of the policy with this name. */
  forbidden(policy: string): void;
  crashed(): void;
  gone(): void;
}

/** The connection to one page, from before its first script until it closes. */
export class PageConnection {
  readonly #pipe: ProtocolPipe;
  readonly #session: string;
  readonly #frame: string;
  readonly #events: PageEvents;
  readonly #menus = new Map<number, (choice: string | undefined) => void>();
  #nextMenu = 1;
  /** The latest navigation by a script of the page, so that `#answerDialog` does not mistake it for the closing of the window. */
  #navigation = NO_NAVIGATION;
  #isReady = false;
  /** Id of the context in which the page's own scripts run. Messages from other contexts, such as frames, are ignored. */
  #context: number | undefined;

  /** The page is still paused; `resume` starts it. */
  constructor(pipe: ProtocolPipe, page: { session: string; target: string }, events: PageEvents) {
    this.#pipe = pipe;
    this.#session = page.session;
    // The browser uses the same id for a page and its top frame.
    this.#frame = page.target;
    this.#events = events;
  }

  async resume(setup: Omit<PageSetup, 'voice' | 'ear'>, script = ''): Promise<void> {
    this.#listen();
    const source = pageSource({ ...setup, voice: VOICE, ear: EAR }, script);
    const to = this.#session;
    await Promise.all([
      this.#pipe.send('Page.enable', {}, to),
      this.#pipe.send('Runtime.enable', {}, to),
      // Without stack traces, the browser need not parse the page's source code for every error that is created.
      this.#pipe.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }, to),
      this.#pipe.send('Runtime.addBinding', { name: VOICE }, to),
      this.#pipe.send('Page.addScriptToEvaluateOnNewDocument', { source }, to),
      // The pages have only a light theme, but HTML in their frames would follow a dark system theme.
      this.#pipe.send('Emulation.setEmulatedMedia', { features: [LIGHT] }, to),
      this.#pipe.send('Runtime.runIfWaitingForDebugger', {}, to),
    ]);
  }

  send(name: string, data: unknown): void {
    const text = JSON.stringify(packBytes(data, toText)) ?? 'undefined';
    const isLong = text.length > LONGEST_PIECE;
    for (let at = 0; isLong && at < text.length; at += LONGEST_PIECE)
      this.#tell('piece', text.slice(at, at + LONGEST_PIECE));
    this.#run(`message(${JSON.stringify(name)},${isLong ? `undefined,${text.length}` : text})`);
  }

  async navigate(url: string): Promise<void> {
    await this.#pipe.send('Page.navigate', { url }, this.#session);
  }

  /**
   * Resolves when the page is idle, at the latest after `limitMs`. Most pages draw their content only after the "load" event, so
   * a window that is shown at once would be empty.
   */
  async atRest(limitMs: number): Promise<void> {
    const expression = `new Promise((resolve) => requestIdleCallback(() => resolve(), { timeout: ${limitMs} }))`;
    await this.#pipe
      .send('Runtime.evaluate', { expression, awaitPromise: true }, this.#session)
      .catch(() => {});
  }

  popupMenu(entries: readonly MenuEntry[]): Promise<string | undefined> {
    return new Promise((resolve) => {
      this.#menus.set(this.#nextMenu, resolve);
      this.#tell('menu', this.#nextMenu++, entries);
    });
  }

  #tell<K extends keyof PageEar>(name: K, ...args: Parameters<PageEar[K]>): void {
    const texts = args.map((arg) => JSON.stringify(arg) ?? 'undefined');
    this.#run(`${name}(${texts.join()})`);
  }

  #run(call: string): void {
    this.#pipe.send('Runtime.evaluate', { expression: `${EAR}.${call}` }, this.#session).catch(() => {});
  }

  #listen(): void {
    const pipe = this.#pipe;
    const session = this.#session;
    const frame = this.#frame;
    const events = this.#events;
    pipe.on(
      'Runtime.executionContextCreated',
      ({ context }) => {
        if (context.auxData?.isDefault && context.auxData.frameId === frame) this.#context = context.id;
      },
      session,
    );
    pipe.on(
      'Runtime.bindingCalled',
      ({ payload, executionContextId }) => {
        if (executionContextId === this.#context) this.#hear(JSON.parse(payload) as FromPage);
      },
      session,
    );
    pipe.on(
      'Runtime.exceptionThrown',
      ({ exceptionDetails: { text, exception } }) =>
        console.error(`error in a page: ${exception?.description ?? text}`),
      session,
    );
    pipe.on(
      'Page.loadEventFired',
      () => {
        // Simulates a user action. Before the first one, the browser ignores "beforeunload" listeners, so the page could not
        // keep its window from closing.
        pipe.send('Runtime.evaluate', { expression: '0', userGesture: true }, session).catch(() => {});
        // Every page reports "ready" before it has loaded. If this one did not, the browser shows its own error page.
        if (this.#isReady) events.loaded();
        else events.forbidden('URLBlocklist');
      },
      session,
    );
    pipe.on(
      'Page.frameRequestedNavigation',
      ({ frameId, reason, url }) => {
        if (frameId === frame) this.#navigation = { reason, at: Date.now() };
        // In frames, only clicks on links are reported, not what a frame loads by itself.
        if (frameId === frame ? reason !== 'reload' : reason === 'anchorClick') events.link(url);
      },
      session,
    );
    pipe.on('Page.javascriptDialogOpening', ({ type }) => void this.#answerDialog(type), session);
    pipe.on('Inspector.targetCrashed', () => events.crashed(), session);
    const offDetached = pipe.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId !== session) return;
      offDetached();
      this.end();
      events.gone();
    });
  }

  /** Removes the listeners and closes open menus without a choice, once the page is gone. */
  end(): void {
    this.#pipe.forget(this.#session);
    for (const answer of this.#menus.values()) answer(undefined);
    this.#menus.clear();
  }

  #hear(message: FromPage): void {
    switch (message.kind) {
      case 'ready':
        this.#isReady = true;
        return this.#events.ready(message.screen);
      case 'scriptsOff':
        return this.#events.forbidden('DefaultJavaScriptSetting');
      case 'message':
        return this.#events.message(message.name, unpackBytes(message.data, fromText));
      case 'link':
        return this.#events.link(message.url);
      case 'path':
        void this.#findPath(message.id);
        return;
      case 'menu':
        this.#menus.get(message.id)?.(message.choice);
        this.#menus.delete(message.id);
        return;
      case 'edit':
        this.#edit(message.action);
        return;
      default:
        this.#events.guard(message);
    }
  }

  /** A page cannot read the path of a chosen file, so the browser is asked for it. */
  async #findPath(id: number): Promise<void> {
    let path = '';
    try {
      const expression = `${EAR}.file(${id})`;
      const { result } = await this.#pipe.send('Runtime.evaluate', { expression }, this.#session);
      const { objectId = '' } = result;
      ({ path } = await this.#pipe.send('DOM.getFileInfo', { objectId }, this.#session));
      await this.#pipe.send('Runtime.releaseObject', { objectId }, this.#session);
    } catch {
      // A file created by a script has no path.
    }
    this.#tell('path', id, path);
  }

  /** Simulates a key press that carries the editing command, as a shortcut of the system would. */
  #edit(action: EditAction): void {
    const commands = [action];
    this.#pipe
      .send('Input.dispatchKeyEvent', { type: 'keyDown', key: '', commands }, this.#session)
      .then(() => this.#pipe.send('Input.dispatchKeyEvent', { type: 'keyUp', key: '' }, this.#session))
      .catch(() => {});
  }

  async #answerDialog(type: 'alert' | 'confirm' | 'prompt' | 'beforeunload'): Promise<void> {
    const answer = async (accept: boolean): Promise<void> => {
      await this.#pipe.send('Page.handleJavaScriptDialog', { accept }, this.#session).catch(() => {});
    };
    if (type !== 'beforeunload') return answer(type === 'alert');
    // "beforeunload" comes when the user closes the window, but also when a script navigates. A script may
    // only reload the page.
    const { reason, at } = this.#navigation;
    this.#navigation = NO_NAVIGATION;
    if (Date.now() - at < QUESTION_FOLLOWS_WITHIN_MS) return answer(reason === 'reload');
    await this.#events.closing(answer);
  }
}
