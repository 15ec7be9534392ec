import { focusEditorOf } from '../../store/richText/openEditors';
import { controlsIn, isFocusable } from '../common/keyboard/controlsIn';
import { EARLY_CLICK_MS } from '../common/dialogs/earlyClicks';
import { isBehindDialog } from '../common/keyboard/useShortcuts';

/** For this long after a control has got the focus of a removed one, it ignores Enter and Space. */
const QUICK_PRESS_MS = 300;
/**
 * How long a page ignores clicks if it reappears because another tab has closed by itself. They may be meant for that tab. Short,
 * because users go on in the list right after sending or deleting a letter.
 */
const UNSEEN_MS = 200;
/** For this long after a typed key, a page that appears by itself must not focus a control: the user may still be typing. */
const WRITING_MS = 1000;
const MODIFIERS = ['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'];
const WRITTEN_IN = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable=true]';
/** Fields that open a list as soon as they get the focus. */
const OPENING = 'input[role=combobox]';
/** The edge of a side panel. It never gets the focus of a removed control, because the arrow keys would resize the panel. */
const PANEL_EDGE = '[role=separator]';
const DIALOG = '.MuiModal-root';
/** When a control is removed, its neighbour is only searched for within the closest of these elements. */
const AREAS = `main, header:has(#tabBar), [role=dialog], ${DIALOG}, body, body > *`;
/** Elements that have the focus while no control has it. */
const HOLDERS = `body, main, ${DIALOG} > [tabindex="-1"]`;

/** Whether the key types text: a character in any field, or Enter in a multi-line one. */
const isWritten = ({ key, ctrlKey, metaKey, target }: KeyboardEvent): boolean =>
  !ctrlKey &&
  !metaKey &&
  (key.length === 1 || (key === 'Enter' && !(target as Element).matches('input'))) &&
  (target as Element).matches(WRITTEN_IN);

/** An element with its ancestors, so that its neighbours can be found after it is removed. */
interface Place {
  readonly element: HTMLElement;
  /** Innermost parent first. `before` is the previous sibling at that level. */
  readonly around: readonly { readonly parent: Element; readonly before: Element | null }[];
}

/** The last focused element of each page. */
const places = new WeakMap<Element, Place>();
let last: Place | undefined;
let isByKeys = false;
let movedAt = -Infinity;
let writtenAt = -Infinity;

function placeOf(element: HTMLElement): Place {
  const around: { parent: Element; before: Element | null }[] = [];
  let inner: Element = element;
  while (inner.parentElement && !inner.matches(AREAS)) {
    around.push({ parent: inner.parentElement, before: inner.previousElementSibling });
    inner = inner.parentElement;
  }
  return { element, around };
}

/**
 * Whether the keyboard reaches the control. In a toolbar only one control has `tabIndex` 0, but the arrow keys reach the others.
 */
const isInReach = (control: HTMLElement): boolean =>
  control.tabIndex === 0 || control.closest('[role=toolbar]') !== null;

/** Returns the first control after the element, or else the nearest one before it. Skips edges of panels. */
function controlAt({ element, around }: Place): HTMLElement | undefined {
  for (const { parent, before } of around) {
    const controls = parent.isConnected
      ? controlsIn(parent).filter(
          (control) => control !== element && !control.matches(PANEL_EDGE) && isInReach(control),
        )
      : [];
    const isBehind = (control: HTMLElement): boolean =>
      !before?.isConnected ||
      (!before.contains(control) &&
        (before.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0);
    const place = controls.findIndex(isBehind);
    const found = controls.at(place);
    // If the last chip in front of a combobox is removed, focus the chip before it, because the combobox would open its list.
    if (found) return (found.matches(OPENING) && controls[place - 1]) || found;
  }
  return undefined;
}

const shownPage = (): HTMLElement | undefined =>
  [...document.querySelectorAll('main')].find((page) => page.getClientRects().length > 0);

/** Focuses the page itself instead of a control in it. */
function holdIn(page: HTMLElement): void {
  // Or else `moveFocusOn` would pass the focus to a neighbour of the last control.
  last = undefined;
  page.tabIndex = -1;
  page.focus({ preventScroll: true });
}

function remember(element: HTMLElement): void {
  if (element.matches(HOLDERS)) return;
  last = placeOf(element);
  const page = element.closest('main');
  if (page) places.set(page, last);
}

function restoreFocus(element: HTMLElement): void {
  if (!element.isContentEditable || !focusEditorOf(element)) element.focus({ preventScroll: true });
}

/**
 * Focuses the control that had the focus last in the page, or its neighbour. While the user is typing, focuses only the page.
 */
function returnTo(page: HTMLElement): void {
  const place = performance.now() - writtenAt < WRITING_MS ? undefined : places.get(page);
  const control = place && (isFocusable(place.element) ? place.element : controlAt(place));
  if (control) restoreFocus(control);
  else holdIn(page);
}

const isFree = (): boolean => document.activeElement?.matches(HOLDERS) ?? true;

/** Waits two frames, so that a new control can take the focus first. */
const moveFocusOnSoon = (): number => requestAnimationFrame(() => requestAnimationFrame(moveFocusOn));

/** Called when the focused element may have been removed or disabled. Restores its focus, or moves it to a neighbour. */
function moveFocusOn(): void {
  if (!last || !document.hasFocus() || !isFree()) return;
  const { element, around } = last;
  if (isBehindDialog() && !around.some(({ parent }) => parent.isConnected && parent.closest(DIALOG))) return;
  const page = shownPage();
  const isOfPage = page?.contains(element) ?? false;
  if (isFocusable(element)) restoreFocus(element);
  else if (element.isConnected && element.getClientRects().length > 0 && !element.matches(':disabled')) {
    // The element is in a form that is being saved, which restores the focus itself, or in a dialog or panel that is closing.
    const popUp = element.closest(DIALOG);
    if (popUp) void whenRemoved(popUp).then(moveFocusOn);
  } else {
    const control = controlAt(last);
    if (control) {
      control.focus();
      movedAt = performance.now();
    } else if (page && !isBehindDialog()) (isOfPage ? holdIn : returnTo)(page);
  }
}

/** Last known `timesUnasked` of each page. A new value means that the page has appeared without the user's request. */
const unasked = new WeakMap<Element, number>();

const shownBefore = new WeakSet<Element>();
/** True while a click or key press is handled. A page that appears then was opened by the user. */
let isActing = false;

/**
 * Makes a page ignore clicks and Enter for a moment, because they may still be meant for the previous page, whose buttons were in
 * the same place.
 */
function ignorePresses(page: HTMLElement, forMs: number): void {
  page.style.pointerEvents = 'none';
  setTimeout(() => (page.style.pointerEvents = ''), forMs);
}

/** Whether the element is in a page that ignores clicks now. False in a dialog above it, because dialogs are not in `main`. */
const isInUnseenPage = (element: Element): boolean => element.closest('main')?.style.pointerEvents === 'none';

/**
 * Called when a page appears. If the user did not ask for it, the page ignores clicks for a moment and its fields lose the focus,
 * so that clicks and keys meant for the previous page do nothing here.
 */
export function blockStrayInput(page: HTMLElement, timesUnasked: number): void {
  const isBack = shownBefore.has(page);
  shownBefore.add(page);
  const isUnasked = timesUnasked !== (unasked.get(page) ?? 0);
  if (isUnasked) ignorePresses(page, EARLY_CLICK_MS);
  else if (isBack && !isActing) ignorePresses(page, UNSEEN_MS);
  if (!isUnasked) return;
  unasked.set(page, timesUnasked);
  if (page.contains(document.activeElement)) {
    holdIn(page);
    // Or else input methods and pasting would still write at the caret in the field.
    document.getSelection()?.removeAllRanges();
  }
  places.delete(page);
}

/**
 * Called when a page becomes visible. Restores the focus to where it was last in this page, unless the user is moving along the
 * tab bar with the keyboard.
 */
export function restorePageFocus(page: HTMLElement): void {
  const { activeElement } = document;
  const isAmongTabs = activeElement?.matches('#tabBar [aria-selected=true]:focus-visible') ?? false;
  const popUp = activeElement?.closest('[role=dialog], [role=menu]');
  if (popUp) void whenRemoved(popUp).then(() => isFree() && shownPage() === page && returnTo(page));
  else if (!isAmongTabs) returnTo(page);
}

/** Resolves once a closing dialog or menu has faded out. */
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
 * Moves the focus to a neighbour whenever the focused element is removed or disabled, or else keyboard users would lose their
 * place. After a mouse click, the focus is left alone. A disabled `Button` or `IconButton` keeps the focus (`FocusableButton`).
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
      // Remember the control's neighbours now, because the control may be removed next.
      if ((target as Element).isConnected) remember(target as HTMLElement);
      moveFocusOnSoon();
    },
    listen,
  );
  window.addEventListener(
    'keydown',
    (event) => {
      if (MODIFIERS.includes(event.key)) return;
      isByKeys = true;
      writtenAt = isWritten(event) ? performance.now() : -Infinity;
      // A quick second press was meant for the previous control, not for the one that has just got the focus.
      const target = event.target as Element;
      const isPress = ['Enter', ' '].includes(event.key) && !target.matches(WRITTEN_IN);
      if (isPress && (performance.now() - movedAt < QUICK_PRESS_MS || isInUnseenPage(target))) {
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
      // If the first click of a double click has opened a dialog or page here, the second click must not take the focus from its
      // field.
      if (event.detail > 1 && area !== pressedIn) event.preventDefault();
      pressedIn = area;
      // With `tabindex`, a click would focus the page, and the arrow keys would not scroll the clicked area.
      document.querySelector('main[tabindex]')?.removeAttribute('tabindex');
    },
    listen,
  );
}
