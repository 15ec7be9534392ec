const CONTROLS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable=true]';

const isDrawn = (element: HTMLElement): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden';

/** Can take the focus now. */
export const isUsable = (element: HTMLElement): boolean =>
  element.isConnected && !element.matches(':disabled, [inert], [inert] *') && isDrawn(element);

/** What can be used inside an element, in its order; also what only arrow keys lead to. */
export const controlsIn = (element: Element): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>(CONTROLS)].filter(isUsable);
