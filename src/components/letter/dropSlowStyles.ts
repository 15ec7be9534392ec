import { isHarmlessPicture } from '../../shared/files/pictures';

/** Start of a pseudo-class that takes selectors as arguments. */
const CHOICE = ':(?:is|where|not|-webkit-any)\\(';

/**
 * Selectors for which the browser compares each element with many others, so that a small letter blocks it for minutes: `:has()`,
 * the combinator `~`, `of` in `:nth-child()`, and nested pseudo-classes such as `:is()`.
 */
const SLOW = new RegExp(
  String.raw`:has\(|~(?!=)|:nth-(?:last-)?child\([^)]* of |${CHOICE}(?:[^()]|\([^()]*\))*?${CHOICE}`,
);
/** Matches strings and escaped characters. The escapes come first, because an escaped quotation mark begins no string. */
const WORDS = /\\.|"(?:[^"\\]|\\.)*"/g;

const isSlow = (selector: string): boolean => SLOW.test(selector.replace(WORDS, ''));

const selectorsOf = (rule: CSSRule): string => {
  if (rule instanceof CSSStyleRule) return rule.selectorText;
  return rule instanceof CSSScopeRule ? `${rule.start ?? ''} ${rule.end ?? ''}` : '';
};

/**
 * Matches SVG pictures, because one kilobyte of SVG can block the browser for ever. Also matches every backslash, because CSS
 * escapes such as "\73vg+xml" could hide the type of a picture.
 */
const DRAWING = /svg\+|\\/i;
const DATA = /data:[^"')]*/gi;

const hasBadPicture = (css: string): boolean =>
  DRAWING.test(css) || (css.match(DATA) ?? []).some((address) => !isHarmlessPicture(address));

/** Always removed: each level of nested columns doubles the layout time, and each nested filter is drawn once more. */
const SLOW_LOOKS = ['columns', 'column-count', 'column-width', 'filter', 'backdrop-filter'];
/**
 * Removed if `LONG_LIST` matches, because a list can have thousands of shadows or animations. A variable can contain such a list.
 */
const LISTS = ['text-shadow', 'box-shadow', 'animation'];
const LONG_LIST = /var\(|[^]{300}/;

function dropSlowLooks(style: CSSStyleDeclaration): boolean {
  const names = [
    ...SLOW_LOOKS.filter((name) => style.getPropertyValue(name)),
    ...LISTS.filter((name) => LONG_LIST.test(style.getPropertyValue(name))),
  ];
  // Animations can keep the browser busy. Without its duration, an animation ends at once.
  if (!['', '0s'].includes(style.getPropertyValue('animation-duration'))) names.push('animation-duration');
  if (hasBadPicture(style.cssText))
    names.push(...Array.from(style).filter((name) => hasBadPicture(style.getPropertyValue(name))));
  for (const name of names) style.removeProperty(name);
  return names.length > 0;
}

/** Matches the names of cascade layers with ten or more levels; "a.b.c" has three. Thousands of levels crash the browser. */
const TOO_DEEP = /(?:\..*){9}/;

function isTooDeep(rule: CSSRule): boolean {
  if (rule instanceof CSSLayerBlockRule) return TOO_DEEP.test(rule.name);
  return rule instanceof CSSLayerStatementRule && rule.nameList.some((name) => TOO_DEEP.test(name));
}

/**
 * Whether the whole rule is removed. `@import` only costs time, because its request is blocked. Deeply nested layers, and rules
 * such as `@keyframes` with SVG pictures, could crash or block the browser.
 */
const isOfNoUse = (rule: CSSRule): boolean =>
  rule instanceof CSSImportRule ||
  isTooDeep(rule) ||
  (!(rule instanceof CSSStyleRule || rule instanceof CSSGroupingRule) && DRAWING.test(rule.cssText));

/** Returns whether anything was removed. */
function dropSlowRules(holder: CSSStyleSheet | CSSGroupingRule | CSSStyleRule): boolean {
  let hasLost = false;
  // Backwards, because deleting a rule changes the indexes of the rules after it.
  for (let place = holder.cssRules.length - 1; place >= 0; place--) {
    const rule = holder.cssRules[place]!;
    // Nested rules are as slow as nested `:is()`, and no mail program writes them.
    if (holder instanceof CSSStyleRule || isSlow(selectorsOf(rule)) || isOfNoUse(rule)) {
      holder.deleteRule(place);
      hasLost = true;
      continue;
    }
    if (rule instanceof CSSStyleRule && dropSlowLooks(rule.style)) hasLost = true;
    if (rule instanceof CSSKeyframesRule)
      for (const step of rule.cssRules as Iterable<CSSKeyframeRule>)
        if (dropSlowLooks(step.style)) hasLost = true;
    if ((rule instanceof CSSGroupingRule || rule instanceof CSSStyleRule) && dropSlowRules(rule))
      hasLost = true;
  }
  return hasLost;
}

function cleanSheet(element: HTMLStyleElement): void {
  // `sheet` is null outside of browsers, and for types of style sheets that the browser does not know.
  const { sheet } = element;
  if (!sheet || !dropSlowRules(sheet)) return;
  element.textContent = Array.from(sheet.cssRules, ({ cssText }) => cssText).join('\n');
}

/**
 * Browsers compare each rule with each element, and ten million comparisons take them about a second. Letters that need more lose
 * their style sheets.
 */
const MOST_COMPARISONS = 10_000_000;

function selectorCount(holder: CSSStyleSheet | CSSGroupingRule): number {
  let count = 0;
  for (const rule of holder.cssRules) {
    if (rule instanceof CSSStyleRule) count += rule.selectorText.split(',').length;
    else if (rule instanceof CSSGroupingRule) count += selectorCount(rule);
  }
  return count;
}

function dropEndlessSheets(root: HTMLElement): void {
  const sheets = [...root.querySelectorAll('style')];
  const selectors = sheets.reduce((sum, { sheet }) => sum + (sheet ? selectorCount(sheet) : 0), 0);
  if (selectors * root.getElementsByTagName('*').length > MOST_COMPARISONS)
    sheets.forEach((one) => one.remove());
}

/**
 * Removes styles that would keep the browser busy for minutes, either when it shows the page or when `inlineStyleSheets` calls
 * `querySelectorAll` with their selectors.
 */
export function dropSlowStyles(root: HTMLElement): void {
  root.querySelectorAll('style').forEach(cleanSheet);
  dropEndlessSheets(root);
  for (const element of root.querySelectorAll<HTMLElement>(
    String.raw`[style*="column" i], [style*="filter" i], [style*="shadow" i], [style*="animation" i], [style*="data:" i], [style*="\\"]`,
  ))
    dropSlowLooks(element.style);
}
