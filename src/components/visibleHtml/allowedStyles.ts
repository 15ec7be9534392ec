import { allowedTextColor, lightenBackground, plainColor } from './plainColor';
import { plainFonts } from './plainFonts';
import { toPixels } from './toPixels';

/** Returns the allowed value, or undefined to drop the style. */
type Rule = (value: string) => string | undefined;

const oneOf =
  (allowed: RegExp): Rule =>
  (value) =>
    allowed.test(value) ? value : undefined;

const lengthIn =
  (least: number, most: number): Rule =>
  (value) => {
    const pixels = toPixels(value);
    if (!(pixels >= least && pixels <= most)) return undefined;
    return /(px|pt|pc|in|cm|mm)$/.test(value) ? value : `${Math.round(pixels * 10) / 10}px`;
  };

const SHARE = /^(100|[1-9]?\d)(\.\d+)?%$/;
const widthUpTo = (most: number): Rule => {
  const allowed = lengthIn(0, most);
  return (value) => (SHARE.test(value) ? value : allowed(value));
};

/** Font sizes in pixels, also for the values of `<font size>`. */
const NAMED_SIZES: Readonly<Record<string, number>> = {
  ...{ 1: 10, 2: 13, 3: 16, 4: 18, 5: 24, 6: 32, 7: 48, '-1': 13, '+1': 18 },
  ...{ 'xx-small': 9, 'x-small': 10, small: 13, medium: 16, large: 18, 'x-large': 24, 'xx-large': 32 },
  ...{ smaller: 12, larger: 17 },
};

const fontSize: Rule = (value) => {
  if (/^(1em|100%)$/.test(value)) return undefined;
  const given = value.endsWith('%') ? `${parseFloat(value) / 100}em` : value;
  return lengthIn(8, 72)(NAMED_SIZES[given] ? `${NAMED_SIZES[given]}px` : given);
};

type Rules = Readonly<Record<string, Rule>>;

const OF_TEXT: Rules = {
  'font-weight': oneOf(/^(normal|bold|[1-9]00)$/),
  'font-style': oneOf(/^(normal|italic)$/),
  'font-family': (value) => plainFonts(value) || undefined,
  'font-size': fontSize,
  color: allowedTextColor,
  'background-color': lightenBackground,
};
const OF_BLOCKS: Rules = { ...OF_TEXT, 'text-align': oneOf(/^(left|right|center|justify|start|end)$/i) };
const SIDES = ['top', 'right', 'bottom', 'left'];
const OF_TABLES: Rules = {
  ...OF_BLOCKS,
  'border-collapse': oneOf(/^(collapse|separate)$/),
  'vertical-align': oneOf(/^(top|middle|bottom|baseline)$/i),
  width: widthUpTo(800),
  ...Object.fromEntries(SIDES.map((side) => [`padding-${side}`, lengthIn(0, 39)])),
};
const OF_PICTURES: Rules = {
  width: widthUpTo(999),
  height: lengthIn(0, 999),
  'object-fit': oneOf(/^contain$/),
};

const TABLE_PARTS = /^(table|thead|tbody|tfoot|tr|td|th)$/;

function rulesFor(tag: string, isBlock: boolean): Rules {
  if (tag === 'img') return OF_PICTURES;
  if (TABLE_PARTS.test(tag)) return OF_TABLES;
  return isBlock ? OF_BLOCKS : OF_TEXT;
}

/** The attributes of old HTML that mean these styles. */
const ATTRIBUTES: Readonly<Record<string, string>> = {
  'text-align': 'align',
  'vertical-align': 'valign',
  'background-color': 'bgcolor',
  'font-family': 'face',
  'font-size': 'size',
  color: 'color',
  width: 'width',
};

function givenStyle(element: HTMLElement, name: string): string {
  const given = element.style.getPropertyValue(name);
  if (given || element.localName === 'img') return given;
  // `align` on a table, and `align` or `center` around it, move the table itself. The text in it stays at the start of the line.
  if (name === 'text-align' && element.localName === 'table')
    return element.parentElement?.closest('center, [align]') ? 'start' : '';
  if (name === 'border-collapse') return element.getAttribute('cellspacing') === '0' ? 'collapse' : '';
  return element.getAttribute(ATTRIBUTES[name] ?? '')?.trim() ?? '';
}

const BORDER_WIDTHS: Readonly<Record<string, string>> = { thin: '1px', medium: '3px' };

function copyBorders({ style }: HTMLElement, to: HTMLElement): void {
  for (const side of SIDES.map((name) => `border-${name}`)) {
    const line = style.getPropertyValue(`${side}-style`);
    const given = style.getPropertyValue(`${side}-width`);
    const width = lengthIn(0, 3)(BORDER_WIDTHS[given] ?? given);
    if (line === 'none') to.style.setProperty(side, line);
    else if (width && /^(solid|dashed|dotted|double)$/.test(line))
      to.style.setProperty(
        side,
        `${width} ${line} ${plainColor(style.getPropertyValue(`${side}-color`)) ?? ''}`,
      );
  }
}

/** In characters. A longer text without line breaks could reach out of view. */
const LONGEST_LINE = 40;
/** Higher pictures would push the following text out of view. */
export const HIGHEST_PICTURE_PX = 1200;

/** Copies only styles that cannot hide text, whatever is around it. */
export function copyStyles(from: HTMLElement, to: HTMLElement, isBlock: boolean): void {
  const { style, localName: name } = from;
  if (name === 'center') to.style.textAlign = 'center';
  if (from.attributes.length > 0) {
    for (const [property, rule] of Object.entries(rulesFor(to.localName, isBlock))) {
      const value = givenStyle(from, property);
      const allowed = value && rule(value);
      if (allowed) to.style.setProperty(property, allowed);
    }
    if (TABLE_PARTS.test(name)) copyBorders(from, to);
    const lines = (style.textDecorationLine || style.textDecoration).match(/underline|line-through/g);
    if (lines) to.style.textDecoration = lines.join(' ');
    // Office programs write lines as paragraphs without margins, which must stay close together.
    if (name === 'p' && toPixels(style.marginTop) === 0 && toPixels(style.marginBottom) === 0)
      to.style.margin = style.marginTop;
    const isOneLine = style.whiteSpace === 'nowrap' || from.hasAttribute('nowrap');
    if (isOneLine && from.textContent.trim().length <= LONGEST_LINE && !from.querySelector('img'))
      to.style.whiteSpace = 'nowrap';
  }
  if (name === 'img') limitPicture(to);
}

/** Limits the size of a picture whose width or height is not given, because the file itself may have any size. */
export function limitPicture(picture: HTMLElement): void {
  const [hasWidth, hasHeight] = (['width', 'height'] as const).map(
    (name) => picture.hasAttribute(name) || picture.style[name] !== '',
  );
  if (hasWidth && hasHeight) return;
  picture.style.objectFit = 'contain';
  if (!hasHeight) picture.style.maxHeight = `${HIGHEST_PICTURE_PX}px`;
  else if (picture.hasAttribute('height')) {
    // The styles of letters (`letterPage`) fit only pictures without a `height` attribute into the window, so replace the
    // attribute by a style.
    picture.style.height = `${picture.getAttribute('height')}px`;
    picture.removeAttribute('height');
  }
}
