import { isHarmlessPicture } from '../../shared/files/pictures';

/** Functions of selectors that hold selectors themselves. */
const CHOICE = ':(?:is|where|not|-webkit-any)\\(';

/**
 * Selectors for which a browser compares each part of a letter with many others, so that a small letter takes minutes: `:has()`,
 * the combinator `~`, `of` in `:nth-child()`, and choices within choices.
 */
const SLOW = new RegExp(
  String.raw`:has\(|~(?!=)|:nth-(?:last-)?child\([^)]* of |${CHOICE}(?:[^()]|\([^()]*\))*?${CHOICE}`,
);
/** Names can hold thousands of escaped quotation marks: none of them begins a string. */
const WORDS = /\\.|"(?:[^"\\]|\\.)*"/g;

const isSlow = (selector: string): boolean => SLOW.test(selector.replace(WORDS, ''));

const selectorsOf = (rule: CSSRule): string => {
  if (rule instanceof CSSStyleRule) return rule.selectorText;
  return rule instanceof CSSScopeRule ? `${rule.start ?? ''} ${rule.end ?? ''}` : '';
};

/** A drawing of a kilobyte can repeat its parts without end. Browsers leave a backslash only where an address might be hidden. */
const DRAWING = /svg\+|\\/i;
const DATA = /data:[^"')]*/gi;

const hasBadPicture = (css: string): boolean =>
  DRAWING.test(css) || (css.match(DATA) ?? []).some((address) => !isHarmlessPicture(address));

/**
 * Columns within columns take twice as long for each level, and effects are drawn once more for each. Without a duration what moves
 * is at its end from the beginning.
 */
const SLOW_LOOKS = ['columns', 'column-count', 'column-width', 'filter', 'backdrop-filter'];
/** These can be lists of thousands, also by the name of another property. */
const LISTS = ['text-shadow', 'box-shadow', 'animation'];
const LONG_LIST = /var\(|[^]{300}/;

function dropSlowLooks(style: CSSStyleDeclaration): boolean {
  const names = [
    ...SLOW_LOOKS.filter((name) => style.getPropertyValue(name)),
    ...LISTS.filter((name) => LONG_LIST.test(style.getPropertyValue(name))),
  ];
  if (!['', '0s'].includes(style.getPropertyValue('animation-duration'))) names.push('animation-duration');
  if (hasBadPicture(style.cssText))
    names.push(...Array.from(style).filter((name) => hasBadPicture(style.getPropertyValue(name))));
  for (const name of names) style.removeProperty(name);
  return names.length > 0;
}

/** Browsers crash over a layer within thousands of others, and a name can tell of as many. */
const TOO_DEEP = /(?:\..*){9}/;

function isTooDeep(rule: CSSRule): boolean {
  if (rule instanceof CSSLayerBlockRule) return TOO_DEEP.test(rule.name);
  return rule instanceof CSSLayerStatementRule && rule.nameList.some((name) => TOO_DEEP.test(name));
}

/** Sheets from elsewhere are never loaded, and each one costs a refusal. */
const isOfNoUse = (rule: CSSRule): boolean =>
  rule instanceof CSSImportRule ||
  isTooDeep(rule) ||
  (!(rule instanceof CSSStyleRule || rule instanceof CSSGroupingRule) && DRAWING.test(rule.cssText));

/** Whether something was dropped. */
function dropSlowRules(holder: CSSStyleSheet | CSSGroupingRule | CSSStyleRule): boolean {
  let hasLost = false;
  // From the end, as the places of those behind a dropped rule change.
  for (let place = holder.cssRules.length - 1; place >= 0; place--) {
    const rule = holder.cssRules[place]!;
    // A rule within a rule is one more choice within a choice; no mail program writes any.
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
  // Only browsers parse sheets, and only of types that they know.
  const { sheet } = element;
  if (!sheet || !dropSlowRules(sheet)) return;
  element.textContent = Array.from(sheet.cssRules, ({ cssText }) => cssText).join('\n');
}

/** Browsers compare each rule with each element. Ten million comparisons take them about a second. */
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

/** Removes styles that would keep the browser busy for minutes when the page is shown or searched by its selectors. */
export function dropSlowStyles(root: HTMLElement): void {
  root.querySelectorAll('style').forEach(cleanSheet);
  dropEndlessSheets(root);
  for (const element of root.querySelectorAll<HTMLElement>(
    String.raw`[style*="column" i], [style*="filter" i], [style*="shadow" i], [style*="animation" i], [style*="data:" i], [style*="\\"]`,
  ))
    dropSlowLooks(element.style);
}
