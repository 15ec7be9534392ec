const CONTROLS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable=true]';
/** Matches controls that the keys skip. A disabled button with the focus does not match, so that the keys can lead on from it. */
export const SKIPPED = ':disabled, [aria-disabled=true]:not(:focus)';

const isDrawn = (element: HTMLElement): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden';

/** Whether the element can take the focus now. A disabled `FocusableButton` can. */
export const isFocusable = (element: HTMLElement): boolean =>
  element.isConnected && !element.matches(':disabled, [inert], [inert] *') && isDrawn(element);

/** Returns the controls inside an element that the keys lead to, including those that only arrow keys reach. */
export const controlsIn = (element: Element): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => !control.matches(SKIPPED) && isFocusable(control),
  );
