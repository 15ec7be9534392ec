import type { Around } from './around';
import { type Layout, numberingOf } from './layout';

const words = (list: string): ReadonlySet<string> => new Set(list.split(' '));

const OF_TEXTS = words('span br a b strong i em u s strike del ins sub sup code');
const BLOCKS = words(
  'p div hr blockquote pre h1 h2 h3 h4 ul ol li dl dt dd table caption thead tbody tfoot tr td th',
);
/** Whatever else begins a line. */
const OTHER_BLOCKS = words(
  'address article aside body center details dialog fieldset figcaption figure footer form header hgroup legend main nav optgroup option search section summary',
);
const RENAMED: Readonly<Record<string, string>> = { h5: 'h4', h6: 'h4', menu: 'ul', dir: 'ul' };

const UNDERLINED = words('u ins');
const STRUCK = words('s strike del');
const RAISED = words('sup sub');
const LISTS = words('ul ol');

/** They go with their text: browsers never show it. */
export const UNREAD = words('head style script title template noscript');

export const isBlock = (tag: string): boolean => BLOCKS.has(tag);
export const isList = (tag: string): boolean => LISTS.has(tag);
export const isRaised = (tag: string): boolean => RAISED.has(tag);

/** The lines that an element draws under or through its text. */
export function linesOf({ localName, style }: HTMLElement) {
  const lines = style.getPropertyValue('text-decoration-line') || style.textDecoration;
  const [hasUnderline, hasStrike] = [lines.includes('underline'), lines.includes('line-through')];
  return {
    hasUnderline,
    hasStrike,
    isUnderlined: hasUnderline || UNDERLINED.has(localName),
    isStruck: hasStrike || STRUCK.has(localName),
  };
}

/** What becomes of an element. Many lines or raised signs in one another would cover or shrink their text. */
export function tagFor(name: string, layout: Layout, around: Around): string {
  const tag = RENAMED[name] ?? name;
  if (tag === 'ul' && numberingOf(layout)) return 'ol';
  if (tag === 'li' && !around.isList) return 'div';
  if (BLOCKS.has(tag)) return tag;
  if (OTHER_BLOCKS.has(tag)) return 'div';
  const isAgain =
    (UNDERLINED.has(tag) && around.isUnderlined) ||
    (STRUCK.has(tag) && around.isStruck) ||
    (RAISED.has(tag) && around.isRaised);
  return OF_TEXTS.has(tag) && !isAgain ? tag : 'span';
}
