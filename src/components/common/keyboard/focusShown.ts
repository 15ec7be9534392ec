/** Puts the cursor into the first such field in view: tabs that are not shown have the same ones. */
export const focusShown = (selector: string): void =>
  [...document.querySelectorAll<HTMLElement>(selector)]
    .find((field) => field.getClientRects().length > 0)
    ?.focus();
