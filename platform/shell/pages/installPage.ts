/*
 * Connects a page with the process that owns its window, and replaces what the browser would do by
 * itself. Reports leave through `tell`, as JSON for the voice function. Calls come in through the
 * ear object, which passes messages to the listeners added with `link.listen`. The same closure
 * holds back links, shortcuts, drops and right clicks in the page and its frames, draws menus, and
 * gives a frameless window its places to grip. All this is hung up before "ready" is told and the
 * page script gets the link.
 */
import type { EditAction, MenuEntry, NameRule, PageLink } from '../types';
import type { isNameAllowed, packBytes, unpackBytes } from './messageText';

/**
 * Carries the names of the two window properties that join page and process, the rules for message
 * names in each direction, and the switches for the window's behavior.
 */
export interface PageSetup {
  /** The function through which the page speaks; it is taken away before the page's own scripts run. */
  readonly voice: string;
  /** The function that this process calls in the page. */
  readonly ear: string;
  /**
   * Checked by `link.send`, which returns false for a name outside the rule.
   */
  readonly toMain: NameRule;
  /**
   * Checked by `link.listen`, which then returns undefined instead of the function that ends the
   * listening.
   */
  readonly toPage: NameRule;
  readonly isFrameless: boolean;
  readonly isResizable: boolean;
  readonly hidesOnClose: boolean;
  readonly isDevelopment: boolean;
}

/** What of the window the pointer has taken hold of: "move", or the sides that follow it. */
export type Grip = 'move' | 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

/**
 * Told apart by `kind` and sent as JSON, which drops undefined fields: a menu closed without a
 * choice arrives with no `choice` at all.
 */
export type FromPage =
  | { readonly kind: 'ready'; readonly scale: number }
  | { readonly kind: 'message'; readonly name: string; readonly data?: unknown }
  | { readonly kind: 'link'; readonly url: string }
  | { readonly kind: 'key'; readonly key: string }
  | { readonly kind: 'grip'; readonly grip: Grip }
  | { readonly kind: 'toggleMaximize' }
  | { readonly kind: 'path'; readonly id: number }
  | { readonly kind: 'menu'; readonly id: number; readonly choice?: string }
  | { readonly kind: 'edit'; readonly action: EditAction };

/** What this process asks of the page, by the name of the function in the page. */
export interface PageEar {
  /**
   * Takes `data` with its bytes still packed as text. The page unpacks them before a listener sees
   * them.
   */
  message(name: string, data: unknown): void;
  /**
   * Answers the page's "path" report with the same id, and ends the wait for it.
   */
  path(id: number, path: string): void;
  /**
   * Finds the file behind an id while its path is still awaited, and undefined afterwards.
   */
  file(id: number): File | undefined;
  /**
   * Returns at once. The choice follows later in a "menu" report with the same id.
   */
  menu(id: number, entries: readonly MenuEntry[]): void;
}

/**
 * Passed in as an argument, because a function carried as text has no imports at run time. The
 * imports above are types only.
 */
interface Shared {
  readonly isNameAllowed: typeof isNameAllowed;
  readonly packBytes: typeof packBytes;
  readonly unpackBytes: typeof unpackBytes;
}

/**
 * Runs in every page before its own scripts, carried there as text: it uses nothing but its arguments and
 * what every page has.
 */
export function installPage(setup: PageSetup, shared: Shared, script: (link: PageLink) => void): void {
  const globals = window as unknown as Record<string, unknown>;
  const speak = globals[setup.voice] as (text: string) => void;
  // Runs before the check for frames, so the voice disappears from a frame's window as well. After
  // this, the page's scripts cannot find it by its name.
  delete globals[setup.voice];
  // Frames inside the page get nothing, not even the voice.
  if (window !== window.top) return;

  const tell = (message: FromPage): void => speak(JSON.stringify(message));

  // ---- messages
  const toText = (bytes: Uint8Array): string => {
    const quick = bytes as Uint8Array & { toBase64?(): string };
    if (quick.toBase64) return quick.toBase64();
    let text = '';
    // Each byte becomes an argument of `fromCharCode`, and too many arguments at once would
    // overflow the stack. So it goes in pieces of 32768: 70000 bytes take three rounds, the last
    // with 4464.
    for (let at = 0; at < bytes.length; at += 0x8000) {
      text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
    }
    return btoa(text);
  };
  // `atob` yields one character per byte, with codes from 0 to 255, so each code is the byte
  // itself.
  const fromText = (text: string): Uint8Array => Uint8Array.from(atob(text), (c) => c.charCodeAt(0));

  const listeners = new Map<string, Set<(data: unknown) => void>>();
  /** What came before the page's scripts had a chance to listen; given up once the page has loaded. */
  let early: { name: string; data: unknown }[] | undefined = [];
  // Files whose path has been asked for, by id. An entry lives until `ear.path` answers it.
  const files = new Map<number, { file: File; resolve: (path: string) => void }>();
  let nextFile = 1;

  const link: PageLink = {
    isFrameless: setup.isFrameless,
    send(name, data) {
      if (!shared.isNameAllowed(setup.toMain, name)) return false;
      tell({ kind: 'message', name, data: shared.packBytes(data, toText) });
      return true;
    },
    listen(name, listener) {
      if (!shared.isNameAllowed(setup.toPage, name)) return undefined;
      const all = listeners.get(name) ?? new Set();
      listeners.set(name, all.add(listener));
      // Hands over what was held for this name, in the order it came, and then forgets it. A
      // second listener for the same name does not get these messages again.
      for (const message of early?.filter((held) => held.name === name) ?? []) listener(message.data);
      early = early?.filter((held) => held.name !== name);
      return () => {
        all.delete(listener);
        // The comparison matters when this function is called twice: by then a newer `listen` may
        // have put another set under the name, and that one must stay.
        if (all.size === 0 && listeners.get(name) === all) listeners.delete(name);
      };
    },
    filePath(file) {
      return new Promise((resolve) => {
        // The entry and the report have to carry the same id, so the number goes up only while the
        // report is built: the first file is stored as 1 and told as 1, and leaves 2 for the next.
        files.set(nextFile, { file, resolve });
        tell({ kind: 'path', id: nextFile++ });
      });
    },
  };

  const ear: PageEar = {
    message(name, packed) {
      const data = shared.unpackBytes(packed, fromText);
      const all = listeners.get(name);
      // Goes through a copy, so a listener may remove itself or add others meanwhile. Those added
      // hear from the next message on. With no listener, a message is held while `early` exists
      // and dropped afterwards.
      if (all?.size) for (const listener of [...all]) listener(data);
      else early?.push({ name, data });
    },
    file: (id) => files.get(id)?.file,
    path(id, path) {
      // An id that is unknown or already answered does nothing.
      files.get(id)?.resolve(path);
      files.delete(id);
    },
    menu: (id, entries) => showMenu(entries, (choice) => tell({ kind: 'menu', id, choice })),
  };
  // A property defined this way can be neither overwritten nor deleted by the page's scripts, and
  // does not show up when they list the window's keys.
  Object.defineProperty(window, setup.ear, { value: ear });
  // The timeout lets the other "load" listeners run first, so one that calls `listen` there still
  // gets the held messages.
  window.addEventListener('load', () => setTimeout(() => (early = undefined), 0));

  // ---- what the browser would do by itself
  window.print = () => {};
  window.open = (url) => {
    // Resolves relative addresses against the page's base. The caller gets null, as for a blocked
    // popup.
    if (url) leave(new URL(url, document.baseURI).href);
    return null;
  };
  if (setup.hidesOnClose) window.addEventListener('beforeunload', (event) => event.preventDefault());

  /** The page never goes away from itself: whoever owns the window decides what becomes of a link. */
  function leave(url: string): void {
    // A link to the page's own origin is not reported, and since `followLink` has already
    // prevented the click, nothing happens. On an ordinary web origin, a "mailto:" link is
    // reported, as its origin is "null".
    if (new URL(url).origin !== location.origin) tell({ kind: 'link', url });
  }

  function followLink(event: MouseEvent): void {
    // Looks from the innermost node outwards. The test by property also works for nodes from a
    // frame, which are no instances of this window's classes, and it passes over SVG links, whose
    // `href` is an object.
    const anchor = event
      .composedPath()
      .find((node): node is HTMLAnchorElement => 'href' in node && typeof node.href === 'string');
    if (!anchor || event.defaultPrevented || event.button === 2) return;
    // A jump to a heading of the same page is none of this.
    if (anchor.getAttribute('href')?.startsWith('#')) return;
    event.preventDefault();
    if (URL.canParse(anchor.href)) leave(anchor.href);
  }

  /** Keys that are never the page's own, and those that an editor in the page may want first. */
  const always =
    /^(F5|Ctrl\+F5|F12|Ctrl\+(Shift\+)?[RPNTW]|Ctrl\+Shift\+[IJCQ]|Ctrl\+[OHJ]|Shift\+Escape|Shift\+F5)$/;
  const unlessUsed =
    /^(F1|F3|F6|F7|F10|F11|Ctrl\+[UEKDSFGL]|Ctrl\+Shift\+[SBODGMA]|Ctrl\+Shift\+Delete|Alt\+(Home|Left|Right|[DEF]))$/;
  // Matters in development only, where these keys reload the page instead of being reported. Each
  // must also be in `always`, because `holdKey` checks that first.
  const reload = /^(F5|(Ctrl|Shift)\+F5|Ctrl\+(Shift\+)?R)$/;
  const tools = /^(F12|Ctrl\+Shift\+[IJC])$/;

  function keyName(event: KeyboardEvent): string {
    // The physical key, so that a Russian layout makes no difference.
    const key = /^Key[A-Z]$/.test(event.code) ? event.code.slice(3) : event.key.replace(/^Arrow/, '');
    // The patterns above rely on this order of Ctrl, Alt and Shift. The Meta key counts as Ctrl.
    // Alt with the left arrow gives "Alt+Left".
    const control = event.ctrlKey || event.metaKey;
    return `${control ? 'Ctrl+' : ''}${event.altKey ? 'Alt+' : ''}${event.shiftKey ? 'Shift+' : ''}${key}`;
  }

  function holdKey(event: KeyboardEvent): void {
    // An open menu gets every key first, so no shortcut is reported while it shows.
    if (openMenu) return openMenu.key(event);
    const name = keyName(event);
    if (setup.isDevelopment && tools.test(name)) return;
    if (!always.test(name)) return;
    event.preventDefault();
    if (setup.isDevelopment && reload.test(name)) location.reload();
    else tell({ kind: 'key', key: name });
  }

  function holdUnusedKey(event: KeyboardEvent): void {
    if (unlessUsed.test(keyName(event))) event.preventDefault();
  }

  const isField = (node: EventTarget | undefined): boolean =>
    node !== undefined &&
    (/^(input|textarea)$/.test((node as Element).localName ?? '') || (node as HTMLElement).isContentEditable);

  /** A file or an address dropped where nobody takes it would open in the browser. */
  function holdDrop(event: DragEvent): void {
    if (event.defaultPrevented) return;
    // Text dragged into a field is left to the browser. Files are stopped even there.
    if (!event.dataTransfer?.types.includes('Files') && isField(event.composedPath()[0])) return;
    event.preventDefault();
    // A drop right after entering an element still reaches it, whether or not "dragover" has come by then.
    if (event.dataTransfer && event.type === 'dragover') event.dataTransfer.dropEffect = 'none';
  }

  // ---- frames: their scripts are off, so the page listens in them
  let pointer = { x: 0, y: 0 };
  // Holds documents and not frames, because a frame that loads anew has a new document without
  // listeners. Being weak, it does not keep old documents alive.
  const watched = new WeakSet<Document>();

  function watch(view: Window, frame?: HTMLIFrameElement): void {
    const notePointer = (event: MouseEvent): void => {
      const corner = frame?.getBoundingClientRect();
      // Moves a point from the frame's coordinates to the page's: (10, 20) in a frame whose corner
      // is at (100, 50) becomes (110, 70).
      pointer = { x: event.clientX + (corner?.x ?? 0), y: event.clientY + (corner?.y ?? 0) };
    };
    view.addEventListener('pointerdown', notePointer, true);
    // Captures, so the place is noted before `offerEditing` opens a menu there on the same event.
    view.addEventListener('contextmenu', notePointer, true);
    // The capturing listener comes before the page's own handlers. The next one runs when the
    // event has bubbled up to the window, after they had their turn.
    view.addEventListener('keydown', holdKey, true);
    view.addEventListener('keydown', holdUnusedKey);
    view.addEventListener('click', followLink);
    view.addEventListener('auxclick', followLink);
    view.addEventListener('dragenter', holdDrop);
    view.addEventListener('dragover', holdDrop);
    view.addEventListener('drop', holdDrop);
    view.addEventListener('contextmenu', offerEditing);
  }

  function watchFrame(event: Event): void {
    const frame = event.target;
    // A frame from another origin has no `contentDocument` to offer, and is left alone.
    if (!(frame instanceof HTMLIFrameElement) || !frame.contentDocument || !frame.contentWindow) return;
    if (watched.has(frame.contentDocument)) return;
    watched.add(frame.contentDocument);
    watch(frame.contentWindow, frame);
  }

  watch(window);
  // "load" does not bubble, so only capturing lets the document hear it from its frames.
  document.addEventListener('load', watchFrame, true);
  // A letter whose pictures are still on their way has not "loaded", but can be clicked.
  document.addEventListener('mouseover', watchFrame, true);

  // ---- menus
  let openMenu: { key(event: KeyboardEvent): void; close(choice?: string): void } | undefined;

  /** A layer over everything else that no style of the page reaches. */
  function layer(css: string): { host: HTMLElement; root: ShadowRoot } {
    const host = document.createElement('div');
    // `all: initial` has to stand first, or it would undo the declarations after it. The z-index
    // is the largest a browser takes.
    host.style.cssText = 'all: initial; position: fixed; inset: 0; z-index: 2147483647';
    const root = host.attachShadow({ mode: 'open' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(css);
    root.adoptedStyleSheets = [sheet];
    document.documentElement.append(host);
    return { host, root };
  }

  function showMenu(entries: readonly MenuEntry[], answer: (choice?: string) => void): void {
    openMenu?.close();
    const { host, root } = layer(`
      [role=menu] { position: fixed; min-width: 180px; padding: 4px 0; background: #fff; color: #222;
        font: 14px 'Inter Variable', system-ui, sans-serif; border: 1px solid #0002; border-radius: 6px;
        box-shadow: 0 4px 16px #0003; user-select: none; cursor: default }
      [role=menuitem] { display: flex; justify-content: space-between; gap: 32px; padding: 6px 16px }
      [role=menuitem].chosen { background: #0001 }
      [aria-disabled=true] { color: #0006 }
      kbd { font: inherit; color: #0008 }
    `);
    const menu = document.createElement('div');
    menu.setAttribute('role', 'menu');
    const items = entries.map((entry) => {
      const item = document.createElement('div');
      item.setAttribute('role', 'menuitem');
      item.setAttribute('aria-disabled', String(entry.isDisabled ?? false));
      item.append(entry.label);
      if (entry.shortcut)
        item.append(Object.assign(document.createElement('kbd'), { textContent: entry.shortcut }));
      item.addEventListener('pointerenter', () => choose(items.indexOf(item)));
      item.addEventListener('click', () => run(entry));
      return item;
    });
    menu.append(...items);
    root.append(menu);
    // Measured after the menu is in the document. In a window 800 wide, a menu 200 wide asked for
    // at x = 700 moves to 596, and at x = 50 it stays there.
    menu.style.left = `${Math.max(0, Math.min(pointer.x, innerWidth - menu.offsetWidth - 4))}px`;
    menu.style.top = `${Math.max(0, Math.min(pointer.y, innerHeight - menu.offsetHeight - 4))}px`;

    let chosen = -1;
    function choose(index: number): void {
      items[chosen]?.classList.remove('chosen');
      chosen = index;
      if (!entries[index]?.isDisabled) items[index]?.classList.add('chosen');
    }
    function run(entry: MenuEntry | undefined): void {
      if (!entry || entry.isDisabled) return;
      // Closing first takes the layer away and gives the answer before the edit is reported.
      close(entry.id);
      if (entry.edit) tell({ kind: 'edit', action: entry.edit });
    }
    function close(choice?: string): void {
      // A menu closes once. Later calls, such as from a "blur" listener left by an earlier menu,
      // find another menu or none and change nothing.
      if (openMenu !== opened) return;
      openMenu = undefined;
      host.remove();
      answer(choice);
    }
    const opened = {
      close,
      key(event: KeyboardEvent): void {
        event.preventDefault();
        event.stopPropagation();
        const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
        // Goes round at the ends: with 3 entries, down from 2 gives (2 + 1 + 3) % 3 = 0, and up
        // from 0 gives (0 - 1 + 3) % 3 = 2. Before any choice, down starts at the first entry and
        // up at the last.
        if (step) choose((Math.max(chosen, step > 0 ? -1 : 0) + step + items.length) % items.length);
        else if (event.key === 'Enter') run(entries[chosen]);
        else if (event.key === 'Escape') close();
      },
    };
    openMenu = opened;
    // The focus, and with it the selection that the menu is about, stays where it is.
    host.addEventListener('pointerdown', (event) => {
      event.preventDefault();
      if (!event.composedPath().includes(menu)) close();
    });
    host.addEventListener('mousedown', (event) => event.preventDefault());
    // A right click on the layer brings up neither the browser's menu nor a new one from
    // `offerEditing`.
    host.addEventListener('contextmenu', (event) => {
      event.preventDefault();
      event.stopPropagation();
    });
    window.addEventListener('blur', () => close(), { once: true });
  }

  /** The browser's own menu would offer to reload, to print and to look at the page's insides. */
  function offerEditing(event: MouseEvent): void {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const target = event.composedPath()[0] as HTMLElement;
    const field = /^(input|textarea)$/.test(target.localName ?? '')
      ? (target as HTMLInputElement)
      : undefined;
    const isEditable = field ? !field.readOnly && !field.disabled : target.isContentEditable;
    const selected = field
      ? field.selectionStart !== field.selectionEnd
      : Boolean(target.ownerDocument?.getSelection()?.toString());
    // With no field, nothing editable and nothing selected, no menu appears. The browser's own is
    // already prevented.
    if (!field && !isEditable && !selected) return;
    const isRussian = navigator.language.startsWith('ru');
    const entry = (
      edit: EditAction,
      russian: string,
      english: string,
      key: string,
      isOn: boolean,
    ): MenuEntry => ({
      id: edit,
      edit,
      label: isRussian ? russian : english,
      shortcut: `Ctrl+${key}`,
      isDisabled: !isOn,
    });
    const entries = [
      entry('cut', 'Вырезать', 'Cut', 'X', selected),
      entry('copy', 'Копировать', 'Copy', 'C', selected),
      entry('paste', 'Вставить', 'Paste', 'V', true),
      entry('selectAll', 'Выделить всё', 'Select all', 'A', true),
    ];
    // What remains for text that cannot be changed.
    const forReading = ['copy', 'selectAll'];
    showMenu(
      entries.filter(({ id }) => isEditable || forReading.includes(id)),
      () => {},
    );
  }

  // ---- a title bar and borders for a window without a frame
  function drawFrame(): void {
    const bar = '[data-window-drag]';
    const busy = 'a, button, input, select, textarea, [role=button], [role=tab], [data-window-no-drag]';
    // Whichever is nearest to the pressed element decides, so a control inside the title bar keeps
    // its clicks and does not move the window.
    const isBar = (event: MouseEvent): boolean =>
      event.button === 0 &&
      event.target instanceof Element &&
      event.target.closest(`${bar}, ${busy}`)?.matches(bar) === true;
    window.addEventListener('pointerdown', (event) => {
      if (isBar(event)) tell({ kind: 'grip', grip: 'move' });
    });
    if (!setup.isResizable) return;
    window.addEventListener('dblclick', (event) => {
      if (isBar(event)) tell({ kind: 'toggleMaximize' });
    });
    const { host, root } = layer(`
      :host { pointer-events: none }
      div { position: fixed; pointer-events: auto }
      .n, .s { left: 0; right: 0; height: 4px; cursor: ns-resize }
      .e, .w { top: 0; bottom: 0; width: 4px; cursor: ew-resize }
      .ne, .nw, .se, .sw { width: 10px; height: 10px }
      .n, .ne, .nw { top: 0 } .s, .se, .sw { bottom: 0 } .e, .ne, .se { right: 0 } .w, .nw, .sw { left: 0 }
      .ne, .sw { cursor: nesw-resize } .nw, .se { cursor: nwse-resize }
    `);
    host.style.pointerEvents = 'none';
    host.ariaHidden = 'true';
    // Corners are added after the sides and so lie on top where they overlap.
    for (const grip of ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const) {
      const border = Object.assign(document.createElement('div'), { className: grip });
      border.addEventListener('pointerdown', (event) => {
        event.stopPropagation();
        if (event.button === 0) tell({ kind: 'grip', grip });
      });
      root.append(border);
    }
    const fit = (): void => {
      // Judged by size: a window at least as large as the usable screen counts as maximized, and
      // its borders give way to the page's edge.
      const isMaximized = outerWidth >= screen.availWidth && outerHeight >= screen.availHeight;
      host.hidden = isMaximized;
      host.style.display = isMaximized ? 'none' : '';
    };
    window.addEventListener('resize', fit);
    fit();
  }
  // Waits until the document is parsed, because the layer is appended to its root element.
  if (setup.isFrameless) document.addEventListener('DOMContentLoaded', drawFrame);

  // From here the process may call the ear. Messages that come before the page listens wait in
  // `early`.
  tell({ kind: 'ready', scale: devicePixelRatio });
  script(link);
}
