/*
 * Turns the looks of one element into a list of CSS declarations, taken from its inline style and
 * from older attributes such as `bgcolor`. `textStyles` works out the font size first, then passes
 * each value through a filter and drops what comes back empty. The size is returned beside the
 * CSS, as a number that sizes further in can be worked out from.
 */
import type { Around } from './around';
import { groundColor, letterColor } from './plainColor';
import { linesOf } from './kinds';
import { plainFonts } from './plainFonts';
import { toPixels } from './toPixels';

const NAMED_SIZES: Readonly<Record<string, number>> = {
  'xx-small': 9,
  'x-small': 10,
  small: 13,
  medium: 16,
  large: 18,
  'x-large': 24,
  'xx-large': 32,
  'xxx-large': 48,
};
/** What `<font size>` stands for, from 1 on. */
const NUMBERED_SIZES = [10, 13, 16, 18, 24, 32, 48];
const RELATIVE_SIZES: Readonly<Record<string, number>> = { smaller: 5 / 6, larger: 6 / 5 };
/**
 * Factors of the size around: an `h1` within 14 pixels counts as 28.
 */
const HEADINGS: Readonly<Record<string, number>> = { h1: 2, h2: 1.5, h3: 1.17 };
const LARGEST_FONT = 72;

/** Sizes that depend on those around would add up to any other: they are worked out. */
function fontSizeOf(element: HTMLElement, around: Around): { readonly size: number; readonly css?: string } {
  const inherited = around.fontSize * (HEADINGS[element.localName] ?? 1);
  const given = element.hasAttribute('style') ? element.style.fontSize : '';
  // Size 3 gives index 2, so 16 pixels. A missing or unknown size finds no entry and leaves the
  // inherited one.
  const numbered = element.localName === 'font' && NUMBERED_SIZES[Number(element.getAttribute('size')) - 1];
  if (!given) return numbered ? { size: numbered, css: `${numbered}px` } : { size: inherited };
  const share = given.endsWith('%') ? parseFloat(given) / 100 : RELATIVE_SIZES[given];
  const size = share ? around.fontSize * share : (NAMED_SIZES[given] ?? toPixels(given, around.fontSize));
  // Written as a negation so that NaN is refused too, since every comparison with it is false.
  if (!(size >= around.smallest && size <= LARGEST_FONT)) return { size: inherited };
  // "larger" within 14 pixels becomes 16.8px. The CSS is rounded to tenths, but the returned size
  // is not.
  return { size, css: /(px|pt)$/.test(given) ? given : `${Math.round(size * 10) / 10}px` };
}

const ONE_OF: Readonly<Record<string, RegExp>> = {
  'font-weight': /^(normal|bold|[1-9]00)$/,
  'font-style': /^(normal|italic)$/,
  'text-align': /^(left|right|center|justify|start|end)$/,
  'vertical-align': /^(top|middle|bottom|baseline)$/,
  'border-collapse': /^(collapse|separate)$/,
};

/** Long texts would lead out of sight. */
const LONGEST_LINE = 40;

/** Attributes that say the same as styles. */
function alignmentOf(element: HTMLElement): Readonly<Record<string, string>> {
  const { localName, style } = element;
  const isCell = /^(td|th|tr)$/.test(localName);
  // On a table `align` places the table itself, not its text, so it is not turned into
  // `text-align`.
  const align = localName === 'center' ? localName : localName !== 'table' && element.getAttribute('align');
  return {
    'text-align': style.textAlign || (align || '').toLowerCase(),
    'vertical-align': isCell
      ? style.verticalAlign || (element.getAttribute('valign') ?? '').toLowerCase()
      : '',
  };
}

/** Of the styles of a text those that can change nothing but its looks. */
export function textStyles(
  element: HTMLElement,
  around: Around,
): { readonly css: readonly string[]; readonly fontSize: number } {
  const { style } = element;
  // Worked out before the early return, because a heading without attributes still changes the
  // size for its contents.
  const font = fontSizeOf(element, around);
  // Most parts of a letter say nothing.
  if (element.attributes.length === 0 && element.localName !== 'center')
    return { css: [], fontSize: font.size };
  const ofFont = (name: string): string => (element.localName === 'font' && element.getAttribute(name)) || '';
  const lines = linesOf(element);
  // A line that an outer element draws already runs through this text, so it is not declared
  // again.
  const drawn = [
    lines.hasUnderline && !around.isUnderlined && 'underline',
    lines.hasStrike && !around.isStruck && 'line-through',
  ];
  const isLine = style.whiteSpace === 'nowrap' || element.hasAttribute('nowrap');
  const isShort = isLine && element.textContent.trim().length <= LONGEST_LINE;
  const aligned = alignmentOf(element);
  const css = {
    color: letterColor(style.color || ofFont('color')),
    'font-family': plainFonts(style.fontFamily || ofFont('face')),
    'font-size': font.css,
    'background-color': groundColor(style.backgroundColor || (element.getAttribute('bgcolor') ?? '')),
    'text-decoration': drawn.filter(Boolean).join(' '),
    'white-space': isShort && 'nowrap',
    ...Object.fromEntries(
      Object.entries(ONE_OF).map(([name, allowed]) => {
        // For `vertical-align` outside cells `aligned` holds an empty string, which `??` keeps, so
        // the element's own style is not read and nothing is written.
        const given = aligned[name] ?? style.getPropertyValue(name);
        return [name, allowed.test(given) && given];
      }),
    ),
  };
  return {
    css: Object.entries(css).flatMap(([name, value]) => (value ? [`${name}: ${value}`] : [])),
    fontSize: font.size,
  };
}
