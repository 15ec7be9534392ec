import type { PageLink } from './types';

/**
 * Returns the text for `WindowOptions.script`. The page gets the source code of `run`, which can
 * therefore use only its arguments and what every page has. `value` is passed as JSON.
 */
export function pageScript<T>(run: (link: PageLink, value: T) => void, value: T): string {
  return `(${run.toString()})(link, ${JSON.stringify(value) ?? 'undefined'});`;
}
