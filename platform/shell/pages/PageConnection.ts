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
/** In letters. The browser ends at once when a command is longer than 100 MB, and takes longer for one of megabytes than for its pieces. */
const LONGEST_PIECE = 1 << 18;

const toText = (bytes: Uint8Array): string =>
  Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64');
const fromText = (text: string): Uint8Array => new Uint8Array(Buffer.from(text, 'base64'));

export interface PageEvents {
  /** The page can be spoken to; its own scripts have not run yet. */
  ready(screen: PageScreen): void;
  loaded(): void;
  message(name: string, data: unknown): void;
  /** An address that the page, or a frame in it, was about to go to. */
  link(url: string): void;
  /** Everything else that the page's own guard reports. */
  guard(message: Extract<FromPage, { kind: 'key' | 'grip' | 'toggleMaximize' }>): void;
  /** The user closes the window: the browser asks whether the page may be left, and waits for the answer. */
  closing(answer: (mayLeave: boolean) => Promise<void>): Promise<void>;
  /** The browser goes by a policy of this name, and does not show the page. */
  forbidden(policy: string): void;
  crashed(): void;
  gone(): void;
}

/** The line between this process and one page, from before its first script to its end. */
export class PageConnection {
  readonly #pipe: ProtocolPipe;
  readonly #session: string;
  readonly #frame: string;
  readonly #events: PageEvents;
  readonly #menus = new Map<number, (choice: string | undefined) => void>();
  #nextMenu = 1;
  /** What a script of the page has last asked for. */
  #navigation = NO_NAVIGATION;
  #isReady = false;
  /** Where the page's own scripts run, as against those of frames in it. */
  #context: number | undefined;

  /** The page is still held; `resume` lets it go. */
  constructor(pipe: ProtocolPipe, page: { session: string; target: string }, events: PageEvents) {
    this.#pipe = pipe;
    this.#session = page.session;
    // The browser gives a page and its top frame the same name.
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
      // For every error that a page makes, the browser would read the code again to find the lines it came through.
      this.#pipe.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }, to),
      this.#pipe.send('Runtime.addBinding', { name: VOICE }, to),
      this.#pipe.send('Page.addScriptToEvaluateOnNewDocument', { source }, to),
      // Pages are drawn for light windows alone; what they show in frames would follow the system.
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

  /** When the page's scripts have come to rest after loading: most draw only then what there is to see. */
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
        // Without a touch of the user's the browser would close the page unasked.
        pipe.send('Runtime.evaluate', { expression: '0', userGesture: true }, session).catch(() => {});
        // The page itself always answers: what has loaded without a word is the browser's own refusal.
        if (this.#isReady) events.loaded();
        else events.forbidden('URLBlocklist');
      },
      session,
    );
    pipe.on(
      'Page.frameRequestedNavigation',
      ({ frameId, reason, url }) => {
        if (frameId === frame) this.#navigation = { reason, at: Date.now() };
        // A frame inside the page leads somewhere only when somebody has clicked.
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

  /** Nothing more comes from the page. */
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

  /** A page cannot learn the path of a file that it was given; the browser knows it. */
  async #findPath(id: number): Promise<void> {
    let path = '';
    try {
      const expression = `${EAR}.file(${id})`;
      const { result } = await this.#pipe.send('Runtime.evaluate', { expression }, this.#session);
      const { objectId = '' } = result;
      ({ path } = await this.#pipe.send('DOM.getFileInfo', { objectId }, this.#session));
      await this.#pipe.send('Runtime.releaseObject', { objectId }, this.#session);
    } catch {
      // A file that the page has made itself is nowhere.
    }
    this.#tell('path', id, path);
  }

  /** As a key press with the editing command that the system's keys would bring along. */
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
    // The same question comes for a closed window and for a script that sends the page elsewhere.
    const { reason, at } = this.#navigation;
    this.#navigation = NO_NAVIGATION;
    if (Date.now() - at < QUESTION_FOLLOWS_WITHIN_MS) return answer(reason === 'reload');
    await this.#events.closing(answer);
  }
}
