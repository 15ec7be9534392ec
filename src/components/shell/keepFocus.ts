import { goOnWriting } from '../../store/richText/openEditors';
import { controlsIn, isUsable } from '../common/keyboard/controlsIn';
import { UNREAD_MS } from '../common/dialogs/unread';
import { isBehindDialog } from '../common/keyboard/useShortcuts';

/** How long a pressed button may be switched off before the focus goes on: most come back when their work is done. */
const SHORT_WORK_MS = 300;
/** So long nobody has seen that a page is back. Whoever has sent a letter or deleted one goes on in the list at once. */
const UNSEEN_MS = 200;
/** Whoever writes without a pause has not seen yet that his field has gone, and another page has come by itself. */
const WRITING_MS = 1000;
const MODIFIERS = ['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'];
const WRITTEN_IN = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable=true]';
/** Once they have the focus, they open a list over what stands below them. */
const OPENING = 'input[role=combobox]';
const DIALOG = '.MuiModal-root';
/** Nothing beyond these stands "in the place" of what was in them. */
const AREAS = `main, header:has(#tabBar), [role=dialog], ${DIALOG}, body, body > *`;
/** They have the focus while no control has it. */
const HOLDERS = `body, main, ${DIALOG} > [tabindex="-1"]`;

/** Whether a key writes: a letter in any field, a new line where there may be several. */
const isWritten = ({ key, ctrlKey, metaKey, target }: KeyboardEvent): boolean =>
  !ctrlKey &&
  !metaKey &&
  (key.length === 1 || (key === 'Enter' && !(target as Element).matches('input'))) &&
  (target as Element).matches(WRITTEN_IN);

/** An element and what surrounds it, so that its place is still found when it has gone. */
interface Place {
  readonly element: HTMLElement;
  /** From the inside to the outside. */
  readonly around: readonly { readonly parent: Element; readonly before: Element | null }[];
}

/** Where the focus was last in each page. */
const places = new WeakMap<Element, Place>();
let last: Place | undefined;
let isByKeys = false;
let movedAt = -Infinity;
let writtenAt = -Infinity;
let stopWaiting = (): void => {};

function placeOf(element: HTMLElement): Place {
  const around: { parent: Element; before: Element | null }[] = [];
  let inner: Element = element;
  while (inner.parentElement && !inner.matches(AREAS)) {
    around.push({ parent: inner.parentElement, before: inner.previousElementSibling });
    inner = inner.parentElement;
  }
  return { element, around };
}

/** In a toolbar only one control is in reach of the Tab key. */
const isInReach = (control: HTMLElement): boolean =>
  control.tabIndex === 0 || control.closest('[role=toolbar]') !== null;

/** The first control that stands where the element stood, else the nearest one before it. */
function controlAt({ element, around }: Place): HTMLElement | undefined {
  for (const { parent, before } of around) {
    const controls = parent.isConnected
      ? controlsIn(parent).filter((control) => control !== element && isInReach(control))
      : [];
    const isBehind = (control: HTMLElement): boolean =>
      !before?.isConnected ||
      (!before.contains(control) &&
        (before.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0);
    const place = controls.findIndex(isBehind);
    const found = controls.at(place);
    // When the last of several chips before such a field goes, the chip before it is next.
    if (found) return (found.matches(OPENING) && controls[place - 1]) || found;
  }
  return undefined;
}

const shownPage = (): HTMLElement | undefined =>
  [...document.querySelectorAll('main')].find((page) => page.getClientRects().length > 0);

/** The page as a whole has the focus until a key leads into it. */
function holdIn(page: HTMLElement): void {
  // The page itself has the focus now: the place of the last control is of no more use.
  last = undefined;
  page.tabIndex = -1;
  page.focus({ preventScroll: true });
}

function remember(element: HTMLElement): void {
  if (element.matches(HOLDERS)) return;
  stopWaiting();
  last = placeOf(element);
  const page = element.closest('main');
  if (page) places.set(page, last);
}

/** Gives the focus back to an element that had it. */
function giveBack(element: HTMLElement): void {
  if (!element.isContentEditable || !goOnWriting(element)) element.focus({ preventScroll: true });
}

/** To where the focus was last in the page, or to what stands there now; to no control while the user writes. */
function returnTo(page: HTMLElement): void {
  const place = performance.now() - writtenAt < WRITING_MS ? undefined : places.get(page);
  const control = place && (isUsable(place.element) ? place.element : controlAt(place));
  if (control) giveBack(control);
  else holdIn(page);
}

const isFree = (): boolean => document.activeElement?.matches(HOLDERS) ?? true;

/** Drawn by then: whoever wants the focus has taken it. */
const mendSoon = (): number => requestAnimationFrame(() => requestAnimationFrame(mend));

/** While a form saves or a button works, it cannot have the focus; it gets it back, unless the user has gone on. */
function waitFor(place: Place): void {
  const { element } = place;
  const page = element.closest('main');
  if (page && isUsable(page)) holdIn(page);
  const observer = new MutationObserver(() => {
    const hasGone = !page && !element.isConnected;
    if (!hasGone && !isUsable(element)) return;
    stopWaiting();
    // The control was in a panel that has slid away.
    if (hasGone) mendSoon();
    else if (isFree()) giveBack(element);
  });
  const blocker = element.closest('[inert]') ?? element;
  observer.observe(blocker, { attributeFilter: ['inert', 'disabled'] });
  observer.observe(document.body, { childList: true });
  const timer = setTimeout(() => {
    if (blocker === element && isFree()) controlAt(place)?.focus();
  }, SHORT_WORK_MS);
  stopWaiting = () => {
    observer.disconnect();
    clearTimeout(timer);
  };
}

/** The focused element has gone, or cannot be used any more. */
function mend(): void {
  if (!last || !document.hasFocus() || !isFree()) return;
  const { element, around } = last;
  if (isBehindDialog() && !around.some(({ parent }) => parent.isConnected && parent.closest(DIALOG))) return;
  const page = shownPage();
  const isOfPage = page?.contains(element) ?? false;
  if (isUsable(element)) giveBack(element);
  else if (element.isConnected && element.getClientRects().length > 0) waitFor(last);
  else {
    const control = controlAt(last);
    if (control) {
      control.focus();
      movedAt = performance.now();
    } else if (page && !isBehindDialog()) (isOfPage ? holdIn : returnTo)(page);
  }
}

/** How often pages have come that the user has not asked for. */
const unasked = new WeakMap<Element, number>();

/** Pages that have been shown before. */
const shownBefore = new WeakSet<Element>();
/** What comes up in the moment of a click or key, that has brought. */
let isActing = false;

/** A click or Enter is still meant for the page before this one, whose buttons stood in the same place. */
function takeNoPress(page: HTMLElement, forMs: number): void {
  page.style.pointerEvents = 'none';
  setTimeout(() => (page.style.pointerEvents = ''), forMs);
}

/** A question that lies over such a page takes them. */
const isInUnseenPage = (element: Element): boolean => element.closest('main')?.style.pointerEvents === 'none';

/**
 * A page comes up. When the user has not asked for it, what he types meanwhile goes nowhere, until he leads the focus into it.
 * One that is back because the page over it has done its work, such as a letter that has gone out, has the focus again.
 */
export function comeUp(page: HTMLElement, timesUnasked: number): void {
  const isBack = shownBefore.has(page);
  shownBefore.add(page);
  const isUnasked = timesUnasked !== (unasked.get(page) ?? 0);
  if (isUnasked) takeNoPress(page, UNREAD_MS);
  else if (isBack && !isActing) takeNoPress(page, UNSEEN_MS);
  if (!isUnasked) return;
  unasked.set(page, timesUnasked);
  if (page.contains(document.activeElement)) {
    holdIn(page);
    // Input methods and pasted text would still find the caret in the field.
    document.getSelection()?.removeAllRanges();
  }
  places.delete(page);
}

/** A page has come into view: it has the focus where it was left, or where its screen has put it. */
export function enterPage(page: HTMLElement): void {
  const { activeElement } = document;
  const isAmongTabs = activeElement?.matches('#tabBar [aria-selected=true]:focus-visible') ?? false;
  const popUp = activeElement?.closest('[role=dialog], [role=menu]');
  if (popUp) void whenRemoved(popUp).then(() => isFree() && shownPage() === page && returnTo(page));
  else if (!isAmongTabs) returnTo(page);
}

/** A dialog or menu fades away. */
const whenRemoved = (element: Element): Promise<void> =>
  new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      if (element.isConnected) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(document.body, { childList: true });
  });

/**
 * Whoever works with the keyboard is never without a place: what takes the focused element away passes the focus on. With
 * the mouse nothing moves.
 */
export function keepFocus(): void {
  const listen = { capture: true };
  const act = (): void => {
    isActing = true;
    setTimeout(() => (isActing = false));
  };
  for (const type of ['click', 'auxclick', 'keydown']) window.addEventListener(type, act, listen);
  document.addEventListener('focusin', ({ target }) => remember(target as HTMLElement), listen);
  document.addEventListener(
    'focusout',
    ({ target, relatedTarget }) => {
      if (relatedTarget || !isByKeys) return;
      // The control may be removed next: this is the last moment in which its neighbours are known.
      if ((target as Element).isConnected) remember(target as HTMLElement);
      mendSoon();
    },
    listen,
  );
  window.addEventListener(
    'keydown',
    (event) => {
      if (MODIFIERS.includes(event.key)) return;
      isByKeys = true;
      writtenAt = isWritten(event) ? performance.now() : -Infinity;
      // The second half of a hasty press was not meant for what has come into this place.
      const target = event.target as Element;
      const isPress = ['Enter', ' '].includes(event.key) && !target.matches(WRITTEN_IN);
      if (isPress && (performance.now() - movedAt < SHORT_WORK_MS || isInUnseenPage(target))) {
        event.preventDefault();
        event.stopPropagation();
      } else movedAt = -Infinity;
    },
    listen,
  );
  let pressedIn: Element | null = null;
  document.addEventListener(
    'mousedown',
    (event) => {
      isByKeys = false;
      writtenAt = -Infinity;
      const area = (event.target as Element).closest(AREAS);
      // The second half of a double click was not meant for what the first one has brought here: that keeps the focus.
      if (event.detail > 1 && area !== pressedIn) event.preventDefault();
      pressedIn = area;
      // With it, the keys would not scroll what was clicked into.
      document.querySelector('main[tabindex]')?.removeAttribute('tabindex');
    },
    listen,
  );
}
