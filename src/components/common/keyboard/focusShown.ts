/** Focuses the first visible element that matches. Hidden tabs may contain the same fields. */
export const focusShown = (selector: string): void =>
  [...document.querySelectorAll<HTMLElement>(selector)]
    .find((field) => field.getClientRects().length > 0)
    ?.focus();
