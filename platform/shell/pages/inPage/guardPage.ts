import type { PageSetup, Tell } from '../pageProtocol';
import type { Menus } from './makeMenus';

/** Holds what the browser would do by itself with links, keys, right clicks and dropped files. */
export function guardPage({ hidesOnClose }: PageSetup, menus: Menus, tell: Tell): void {
  window.print = () => {};
  window.open = (url) => {
    if (url) leave(new URL(url, document.baseURI).href);
    return null;
  };
  if (hidesOnClose) window.addEventListener('beforeunload', (event) => event.preventDefault());

  /** The page never goes away from itself: whoever owns the window decides what becomes of a link. */
  function leave(url: string): void {
    if (new URL(url).origin !== location.origin) tell({ kind: 'link', url });
  }

  function followLink(event: MouseEvent): void {
    const anchor = event
      .composedPath()
      .find((node): node is HTMLAnchorElement => 'href' in node && typeof node.href === 'string');
    if (!anchor || event.defaultPrevented || event.button === 2) return;
    // A jump to a heading of the same page is none of this.
    if (anchor.getAttribute('href')?.startsWith('#')) return;
    event.preventDefault();
    if (URL.canParse(anchor.href)) leave(anchor.href);
  }

  // Keys that are never the page's own, and those that an editor in the page may want first.
  const always = [
    /^((Ctrl|Shift)\+)*(F5|Browser[A-Z]\w+)$/,
    /^Ctrl\+(Shift\+)?([NPRTW]|[-+=_0])$/,
    /^(F12|Shift\+Escape|Ctrl\+(F4|[HJO]|Shift\+[CIJQ]))$/,
  ];
  const unlessUsed = [
    /^(F1|(Shift\+)?F3|F6|F7|F10|F11)$/,
    /^Ctrl\+([DEFGKLSU]|Shift\+([ABDGMOS]|Delete))$/,
    /^Alt\+(Home|Left|Right|[DEF]|Shift\+[ABINPT])$/,
  ];
  const isAmong = (keys: readonly RegExp[], name: string): boolean => keys.some((key) => key.test(name));

  function keyName(event: KeyboardEvent): string {
    // The physical key, so that a Russian layout makes no difference.
    const key = /^Key[A-Z]$/.test(event.code) ? event.code.slice(3) : event.key.replace(/^Arrow/, '');
    const control = event.ctrlKey || event.metaKey;
    return `${control ? 'Ctrl+' : ''}${event.altKey ? 'Alt+' : ''}${event.shiftKey ? 'Shift+' : ''}${key}`;
  }

  function holdKey(event: KeyboardEvent): void {
    if (menus.takeKey(event)) return;
    const name = keyName(event);
    if (!isAmong(always, name)) return;
    event.preventDefault();
    tell({ kind: 'key', key: name });
  }

  function holdUnusedKey(event: KeyboardEvent): void {
    if (isAmong(unlessUsed, keyName(event))) event.preventDefault();
  }

  /**
   * Listened to at all times: a page that is busy hears of the Ctrl key later than the browser of the wheel. For it the
   * browser waits once at the beginning of each scrolling.
   */
  const holdZoom = (event: WheelEvent): void => {
    if (event.ctrlKey) event.preventDefault();
  };

  const takesText = (node: EventTarget | undefined): boolean =>
    node !== undefined &&
    (/^(input|textarea)$/.test((node as Element).localName ?? '') || (node as HTMLElement).isContentEditable);

  /** A file or an address dropped where nobody takes it would open in the browser. */
  function holdDrop(event: DragEvent): void {
    if (event.defaultPrevented) return;
    if (!event.dataTransfer?.types.includes('Files') && takesText(event.composedPath()[0])) return;
    event.preventDefault();
    // A drop right after entering an element still reaches it, whether or not "dragover" has come by then.
    if (event.dataTransfer && event.type === 'dragover') event.dataTransfer.dropEffect = 'none';
  }

  function watch(view: Window, frame?: HTMLIFrameElement): void {
    const notePointer = (event: MouseEvent): void => {
      const corner = frame?.getBoundingClientRect();
      menus.pointer = { x: event.clientX + (corner?.x ?? 0), y: event.clientY + (corner?.y ?? 0) };
    };
    view.addEventListener('pointerdown', notePointer, true);
    view.addEventListener('contextmenu', notePointer, true);
    view.addEventListener('contextmenu', menus.offerEditing);
    view.addEventListener('wheel', holdZoom, { passive: false });
    view.addEventListener('keydown', holdKey, true);
    view.addEventListener('keydown', holdUnusedKey);
    for (const name of ['click', 'auxclick'] as const) view.addEventListener(name, followLink);
    for (const name of ['dragenter', 'dragover', 'drop'] as const) view.addEventListener(name, holdDrop);
  }

  /** Frames with letters run no scripts of their own: the page listens in them. */
  const watched = new WeakSet<Document>();
  function watchFrame({ target }: Event): void {
    if (!(target instanceof HTMLIFrameElement) || !target.contentDocument || !target.contentWindow) return;
    if (watched.has(target.contentDocument)) return;
    watched.add(target.contentDocument);
    watch(target.contentWindow, target);
  }

  watch(window);
  document.addEventListener('load', watchFrame, true);
  // A letter whose pictures are still on their way has not "loaded", but can be clicked.
  document.addEventListener('mouseover', watchFrame, true);
}
