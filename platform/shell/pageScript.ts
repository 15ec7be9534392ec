import type { PageLink } from './types';

/**
 * The text for `WindowOptions.script`. The function is carried to the page as text: it must use nothing but
 * its arguments and what every page has. `value` travels as JSON.
 */
export function pageScript<T>(run: (link: PageLink, value: T) => void, value: T): string {
  return `(${run.toString()})(link, ${JSON.stringify(value) ?? 'undefined'});`;
}
