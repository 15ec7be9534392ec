const CONTROLS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable=true]';

const isDrawn = (element: HTMLElement): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden';

/** Whether the element can take the focus now. */
export const isUsable = (element: HTMLElement): boolean =>
  element.isConnected && !element.matches(':disabled, [inert], [inert] *') && isDrawn(element);

/** Returns the controls inside an element that can take the focus, including those that only arrow keys reach. */
export const controlsIn = (element: Element): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>(CONTROLS)].filter(isUsable);
