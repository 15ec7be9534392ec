import type { Locator, Page } from 'playwright-core';

/**
 * Clicks `place` if `isClicked` is true. Returns for each selector in `signs` the milliseconds until a matching element is
 * visible. A selector is checked only after the one before it has matched.
 */
const measure = (place: Locator, signs: readonly string[], isClicked: boolean): Promise<number[]> =>
  place.evaluate(
    async (element, given) => {
      const isShown = (selector: string) =>
        [...document.querySelectorAll(selector)].some((found) => found.checkVisibility());
      const start = performance.now();
      if (given.isClicked) (element as HTMLElement).click();
      const seen: number[] = [];
      while (seen.length < given.signs.length) {
        await new Promise(requestAnimationFrame);
        while (seen.length < given.signs.length && isShown(given.signs[seen.length]!)) {
          seen.push(performance.now() - start);
        }
      }
      return seen;
    },
    { signs, isClicked },
  );

export const clickAndWatch = (control: Locator, signs: readonly string[]): Promise<number[]> =>
  measure(control, signs, true);

/** Like `clickAndWatch`, but without a click: the caller starts the measured operation. */
export const watch = (page: Page, signs: readonly string[]): Promise<number[]> =>
  measure(page.locator('body'), signs, false);

export const FIRST_ROW = '[data-index="0"][aria-current]';
export const wholeList = (rows: number): string => `[aria-rowcount="${rows + 1}"]:not([aria-busy="true"])`;
