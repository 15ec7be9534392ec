import { allowedBackground, plainColor } from '../visibleHtml/plainColor';

/** Properties that letters usually have, under the long names that browsers give them. */
const PROPERTIES = new RegExp(
  `^(?:${[
    'color|direction|line-height|(?:letter|word)-spacing|word-break|overflow-wrap|white-space-collapse|text-wrap-mode',
    'text-(?:align|indent|transform)|vertical-align|(?:font|text-decoration|list-style)-.+',
    '(?:background|border|margin|padding|flex|align|justify)-.+|(?:min-|max-)?(?:width|height)|box-sizing',
    'visibility|float|clear|order|(?:row|column)-gap|top|right|bottom|left|z-index|object-fit|cursor',
    'table-layout|caption-side|empty-cells|-webkit-border-(?:horizontal|vertical)-spacing|break-(?:before|after|inside)',
  ].join('|')})$`,
);

/** Properties that keep only these values. */
const VALUES: Readonly<Record<string, RegExp>> = {
  // Browsers need minutes for nested `ruby-text`.
  display:
    /^(?:none|contents|flow-root|list-item|table-.+|(?:inline-)?(?:block|flex|grid|table)|inline|inherit|initial|unset)$/,
  position: /^(?:absolute|relative)$/,
  'overflow-x': /^(?:hidden|visible|auto)$/,
  'overflow-y': /^(?:hidden|visible|auto)$/,
  // Letters clear floats with an empty `::after`. Longer texts in thousands of elements would block the browser.
  content: /^"[ .]?"$/,
  // Browsers need minutes for long lines in small capitals.
  'font-variant-caps': /^(?:normal|initial)$/,
};

const LONGEST_VALUE = 300;
const FUNCTIONS = 'rgba?|hsla?|oklch|oklab|color-mix|calc|min|max|clamp|linear-gradient|radial-gradient';
/**
 * Matches strings, functions other than `FUNCTIONS`, and lengths such as `vh`. The frame is as high as its letter, so an element
 * with a height in `vh` would grow with it.
 */
const UNUSUAL = new RegExp(String.raw`["\\]|\d(?:[sld]?v(?!w)|cq)|(?<![\w-])(?!(?:${FUNCTIONS})\()[\w-]+\(`);
const STRING = /"(?:\\.|[^"\\])*"/g;

function isUsual(name: string, value: string): boolean {
  const allowed = VALUES[name];
  if (allowed) return allowed.test(value);
  // Browsers return an empty value if a shorthand such as `background` contains a variable.
  if (!PROPERTIES.test(name) || !value || value.length > LONGEST_VALUE) return false;
  return !UNUSUAL.test(name === 'font-family' ? value.replace(STRING, '') : value);
}

/** Whether `dropUnusual` removes a background that would be visible. Pictures from the web are never shown. */
const isLostBackground = (name: string, value: string): boolean =>
  /^background-(color|image)$/.test(name) && !isUsual(name, value) && !value.startsWith('url("http');

/** Turns floats, tables and other boxes that browsers cannot nest deeply into plain blocks. */
function makeBlock(style: CSSStyleDeclaration): void {
  for (const name of ['float', 'position']) style.removeProperty(name);
  if (!/^(?:|none|block|inline)$/.test(style.display))
    style.setProperty('display', 'block', style.getPropertyPriority('display'));
}

function dropUnusual(style: CSSStyleDeclaration, hasOnlyBlocks: boolean): void {
  if (hasOnlyBlocks) makeBlock(style);
  const names = Array.from(style);
  const usual = names.filter((name) => isUsual(name, style.getPropertyValue(name)));
  if (usual.length === names.length) return;
  const hasLostBackground = names.some((name) => isLostBackground(name, style.getPropertyValue(name)));
  style.cssText = usual
    .map((name) => {
      const priority = style.getPropertyPriority(name);
      return `${name}: ${style.getPropertyValue(name)}${priority && ' !important'}`;
    })
    .join('; ');
  // Text in a light colour (`allowedBackground`) could not be read without its background.
  if (hasLostBackground && !plainColor(style.backgroundColor) && allowedBackground(style.color))
    style.removeProperty('color');
}

const LONGEST_SELECTOR = 120;
const PSEUDO = [
  'hover|link|visited|active|(?:first|last)-child|(?:first|last)-of-type|before|after',
  String.raw`nth-child\([\dn +-]+\)`,
].join('|');
const SELECTOR = new RegExp(
  String.raw`^(?:[\w.#* >+-]|[^\0-\x7f]|\[[\w-]+(?:="[^"\\]*")?\]|::?(?:${PSEUDO})(?![\w-]))+$`,
);
/** Matches lists of selectors in which a comma may be inside a selector, such as `:is(a, b)`. */
const HAS_INNER_COMMA = /\([^)]*[,(]|="[^"]*,|\\/;

/**
 * Maximum number of comparisons between selectors and elements; later rules are left out. Three million take a browser about a
 * second, and real letters need up to 200,000.
 */
const MOST_COMPARISONS = 3_000_000;
/** Selectors such as `div p` are also compared with ancestors. Comparing this many takes as long as comparing one element. */
const ANCESTORS_PER_COMPARISON = 20;
/** Letters with deeper nested elements get only blocks, because browsers crash on 300 nested floats or inline blocks. */
const DEEPEST = 200;
/** Letters with more elements get only blocks, because browsers need quadratic time to place floats. */
const MOST_WITH_FLOATS = 20_000;

/** Returns how deep elements are nested, and how many comparisons each selector takes. */
function measure(root: HTMLElement): { readonly depth: number; readonly comparisons: number } {
  const depths = new Map<Element | null, number>();
  let [deepest, comparisons] = [0, 0];
  for (const element of root.getElementsByTagName('*')) {
    const depth = (depths.get(element.parentElement) ?? 0) + 1;
    depths.set(element, depth);
    deepest = Math.max(deepest, depth);
    comparisons += 1 + depth / ANCESTORS_PER_COMPARISON;
  }
  return { depth: deepest, comparisons };
}

/**
 * Removes all styles except those that letters usually have, because a list of those that block the browser would never be
 * complete. `idPrefix` is the prefix of all ids in the letter.
 */
export function keepUsualStyles(root: HTMLElement, idPrefix: string): void {
  const { depth, comparisons } = measure(root);
  let selectorsLeft = MOST_COMPARISONS / comparisons;
  const hasOnlyBlocks = depth > DEEPEST || root.getElementsByTagName('*').length > MOST_WITH_FLOATS;

  function usualSelectors({ selectorText }: CSSStyleRule): readonly string[] {
    if (HAS_INNER_COMMA.test(selectorText)) return [];
    return selectorText
      .split(', ')
      .filter((selector) => selector.length <= LONGEST_SELECTOR && SELECTOR.test(selector))
      .map((selector) => selector.replace(/"[^"]*"|#/g, (part) => (part === '#' ? `#${idPrefix}` : part)));
  }

  function usualRules(rules: CSSRuleList): string {
    let css = '';
    for (const rule of rules) {
      // Some letters have `@media` within `@media`. Thousands of levels would overflow the stack, so deeper ones are left out.
      if (rule instanceof CSSMediaRule && !rule.parentRule?.parentRule)
        css += `@media ${rule.conditionText} { ${usualRules(rule.cssRules)} }\n`;
      if (!(rule instanceof CSSStyleRule)) continue;
      const selectors = usualSelectors(rule);
      selectorsLeft -= selectors.length;
      if (selectors.length === 0 || selectorsLeft < 0) continue;
      dropUnusual(rule.style, hasOnlyBlocks);
      if (rule.style.length > 0) css += `${selectors.join(', ')} { ${rule.style.cssText} }\n`;
    }
    return css;
  }

  for (const element of root.querySelectorAll('style')) {
    // `sheet` is null outside of browsers, and for types of style sheets that the browser does not know.
    const css = element.sheet ? usualRules(element.sheet.cssRules) : '';
    // An attribute in a selector may contain "</style>", which would end the sheet when the letter is printed.
    element.textContent = css.replaceAll('</', '< /');
  }
  /** The cleaned values of `style` attributes, cached because the cells of a table repeat a few. */
  const cleaned = new Map<string, string>();
  for (const element of root.querySelectorAll<HTMLElement>('[style]')) {
    const given = element.getAttribute('style')!;
    const known = cleaned.get(given);
    if (known === undefined) {
      dropUnusual(element.style, hasOnlyBlocks);
      cleaned.set(given, element.getAttribute('style')!);
    } else if (known !== given) element.setAttribute('style', known);
  }
}
