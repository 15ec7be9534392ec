import { sanitizeSliceAttribute } from './sanitizeSliceAttribute';

const words = (list: string): ReadonlySet<string> => new Set(list.split(' '));

export const BLOCKS = words(
  'p div hr blockquote pre h1 h2 h3 h4 ul ol li dl dt dd table caption thead tbody tfoot tr td th',
);
/** Tags within a line that are kept. All others become `span`, which only carries their styles. */
export const INLINE = words('a b strong i em u s strike del ins sub sup code span br img');
/** Other tags that begin a line. They become `div`. */
export const OTHER_BLOCKS = words(
  'address article aside body center details dialog fieldset figcaption figure footer form h5 h6 header hgroup legend main menu nav optgroup option search section summary',
);
/** Removed with their text, because browsers never show it. */
export const NEVER_SHOWN = words('head style script title template noscript');

/** Number of a list item. Longer ones would extend beyond the left edge of the page. */
const NUMBER = /^-?\d{1,4}$/;
const NUMBERING = /^[1aAiI]$/;
const SPAN = /^[1-9]\d?$/;
const PICTURE_SIZE = /^\d{1,3}$/;

const ATTRIBUTES: Readonly<Record<string, Readonly<Record<string, RegExp>>>> = {
  a: { href: /^\s*(https?:|mailto:)/i },
  ol: { start: NUMBER, type: NUMBERING },
  li: { value: NUMBER, type: NUMBERING },
  td: { colspan: SPAN, rowspan: SPAN },
  th: { colspan: SPAN, rowspan: SPAN },
  table: { border: /^[0-3]$/, cellpadding: /^[12]?\d$/ },
  // Pictures from the web are not allowed, because their owner can replace them. SVG is not allowed, because it can look
  // different in other programs.
  img: {
    src: /^\s*(cid:|data:image\/(png|jpe?g|gif|webp|bmp|x-icon)[;,])/i,
    width: PICTURE_SIZE,
    height: PICTURE_SIZE,
  },
};

const NUMBERINGS: Readonly<Record<string, string>> = {
  decimal: '1',
  'lower-alpha': 'a',
  'lower-latin': 'a',
  'upper-alpha': 'A',
  'upper-latin': 'A',
  'lower-roman': 'i',
  'upper-roman': 'I',
};

/** The `type` that means the same as the `list-style-type` of a list or item. */
export const numberingOf = ({ style }: HTMLElement): string | undefined =>
  NUMBERINGS[style.getPropertyValue('list-style-type')];

export function copyAttributes(from: HTMLElement, to: HTMLElement): void {
  for (const [name, allowed] of Object.entries(ATTRIBUTES[to.localName] ?? {})) {
    const value = from.getAttribute(name);
    if (value !== null && allowed.test(value)) to.setAttribute(name, value);
  }
  const numbering = to.matches('ol, li') && numberingOf(from);
  if (numbering) to.setAttribute('type', numbering);
  // With "rtl", "000 10" would be shown as "10 000".
  if (/^(rtl|auto)$/i.test(from.dir)) to.dir = 'auto';
  const slice = sanitizeSliceAttribute(from.getAttribute('data-pm-slice') ?? '');
  if (slice) to.setAttribute('data-pm-slice', slice);
}
