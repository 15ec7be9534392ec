import type { PageSetup, Tell } from '../pageProtocol';
import type { Menus } from './makeMenus';

/** Suppresses what the browser would do with links, shortcuts, right clicks and dropped files. */
export function guardPage({ hidesOnClose }: PageSetup, menus: Menus, tell: Tell): void {
  window.print = () => {};
  window.open = (url) => {
    if (url) leave(new URL(url, document.baseURI).href);
    return null;
  };
  if (hidesOnClose) window.addEventListener('beforeunload', (event) => event.preventDefault());

  /** The page itself never navigates to another site. Such links are reported to the owner of the window. */
  function leave(url: string): void {
    if (new URL(url).origin !== location.origin) tell({ kind: 'link', url });
  }

  function followLink(event: MouseEvent): void {
    const anchor = event
      .composedPath()
      .find((node): node is HTMLAnchorElement => 'href' in node && typeof node.href === 'string');
    if (!anchor || event.defaultPrevented || event.button === 2) return;
    // Links within the page work as usual.
    if (anchor.getAttribute('href')?.startsWith('#')) return;
    event.preventDefault();
    if (URL.canParse(anchor.href)) leave(anchor.href);
  }

  // Browser shortcuts. Those in `always` are suppressed at once, those in `unlessUsed` only after the
  // page, such as an editor, could use them.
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
    // Uses the physical key, so that shortcuts also work with a Russian keyboard layout.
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
   * Prevents zooming with Ctrl and the wheel. The listener delays the start of each scrolling a little,
   * but adding it only while Ctrl is down would be too late on a busy page.
   */
  const holdZoom = (event: WheelEvent): void => {
    if (event.ctrlKey) event.preventDefault();
  };

  const takesText = (node: EventTarget | undefined): boolean =>
    node !== undefined &&
    (/^(input|textarea)$/.test((node as Element).localName ?? '') || (node as HTMLElement).isContentEditable);

  /** Prevents drops where the page does not accept them, or else the browser would open the dropped file or link. */
  function holdDrop(event: DragEvent): void {
    if (event.defaultPrevented) return;
    if (!event.dataTransfer?.types.includes('Files') && takesText(event.composedPath()[0])) return;
    event.preventDefault();
    // Refuses the drop only on "dragover". A page may accept it there, but not on "dragenter", and a quick drop would be lost.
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

  /** Frames with letters run no scripts, so the page adds its listeners to them. */
  const watched = new WeakSet<Document>();
  function watchFrame({ target }: Event): void {
    if (!(target instanceof HTMLIFrameElement) || !target.contentDocument || !target.contentWindow) return;
    if (watched.has(target.contentDocument)) return;
    watched.add(target.contentDocument);
    watch(target.contentWindow, target);
  }

  watch(window);
  document.addEventListener('load', watchFrame, true);
  // Also on "mouseover", because the user can click in a letter before its "load" event, which waits for all pictures.
  document.addEventListener('mouseover', watchFrame, true);
}
