import { openExternalLink } from '../../store/requests/openExternalLink';
import { requestMain } from '../../store/requests/requestMain';
import { noteCopied } from './copiedLetters';

export interface LetterActions {
  readonly onMailto: (link: string) => void;
}

const linkOf = (event: Event): Element | null => (event.target as Element).closest('a[href], area[href]');

/** Scrolls to the place if a link leads to the same letter, and opens all other links outside of the frame. */
function followLink(event: MouseEvent, { onMailto }: LetterActions): void {
  const address = linkOf(event)?.getAttribute('href')?.trim();
  if (!address || event.button === 2) return;
  event.preventDefault();
  if (address.startsWith('#')) {
    const page = (event.target as Element).ownerDocument;
    const name = CSS.escape(address.slice(1));
    page.querySelector(`[id="${name}"], [name="${name}"]`)?.scrollIntoView();
  } else if (/^mailto:/i.test(address)) onMailto(address);
  else if (/^https?:/i.test(address)) openExternalLink(address);
}

export function offerLetterMenu(event: Pick<Event, 'target' | 'preventDefault'>): void {
  event.preventDefault();
  const selection = (event.target as Element).ownerDocument.getSelection();
  requestMain('showMessageContextMenu', Boolean(selection?.toString())).catch((error: unknown) =>
    console.error(error),
  );
}

/** Events do not bubble out of an iframe, so a copy is dispatched on the iframe itself. */
function copyTo(frame: HTMLIFrameElement, event: KeyboardEvent | MouseEvent | DragEvent): void {
  const { ctrlKey, shiftKey, altKey, metaKey, detail } = event;
  const init = {
    ctrlKey,
    shiftKey,
    altKey,
    metaKey,
    detail,
    bubbles: true,
    cancelable: true,
    composed: true,
  };
  let copy: Event;
  if ('key' in event) {
    const { key, code, repeat } = event;
    copy = new KeyboardEvent(event.type, { ...init, key, code, repeat });
  } else {
    const { x, y } = frame.getBoundingClientRect();
    const { button, buttons } = event;
    const pointer = { ...init, button, buttons, clientX: event.clientX + x, clientY: event.clientY + y };
    copy =
      'dataTransfer' in event
        ? new DragEvent(event.type, { ...pointer, dataTransfer: event.dataTransfer })
        : new MouseEvent(event.type, pointer);
  }
  if (!frame.dispatchEvent(copy)) event.preventDefault();
}

const COPIED = ['keydown', 'mousedown', 'mouseup', 'click', 'dragenter', 'dragover', 'drop'] as const;

/**
 * Handles links, copying and right clicks in a letter, because scripts cannot run there. Also passes its keys, clicks and dragged
 * files on to the window. Stops when `signal` is aborted.
 */
export function watchLetter(
  frame: HTMLIFrameElement,
  page: Document,
  actions: LetterActions,
  signal: AbortSignal,
): void {
  for (const name of ['click', 'auxclick'] as const) {
    page.addEventListener(name, (event) => followLink(event, actions), { signal });
  }
  for (const name of ['copy', 'dragstart'] as const)
    page.addEventListener(name, () => noteCopied(page), { signal });
  page.addEventListener('contextmenu', offerLetterMenu, { signal });
  page.addEventListener('dragleave', (event) => !event.relatedTarget && copyTo(frame, event), { signal });
  for (const name of COPIED) page.addEventListener(name, (event) => copyTo(frame, event), { signal });
}
