/** Functions of selectors that hold selectors themselves. */
const CHOICE = ':(?:is|where|not|-webkit-any)\\(';

/**
 * Selectors for which a browser compares each part of a letter with many others, so that a small letter takes minutes: `:has()`,
 * the combinator `~`, `of` in `:nth-child()`, and choices within choices.
 */
const SLOW = new RegExp(
  String.raw`:has\(|~(?!=)|:nth-(?:last-)?child\([^)]* of |${CHOICE}(?:[^()]|\([^()]*\))*?${CHOICE}`,
);
const STRINGS = /"(?:[^"\\]|\\.)*"/g;

const isSlow = (selector: string): boolean => SLOW.test(selector.replace(STRINGS, ''));

const selectorsOf = (rule: CSSRule): string => {
  if (rule instanceof CSSStyleRule) return rule.selectorText;
  return rule instanceof CSSScopeRule ? `${rule.start ?? ''} ${rule.end ?? ''}` : '';
};

/** Columns within columns take twice as long for each level. */
function dropColumns(style: CSSStyleDeclaration): boolean {
  const names = ['column-count', 'column-width'].filter((name) => style.getPropertyValue(name));
  for (const name of names) style.removeProperty(name);
  return names.length > 0;
}

/** Whether something was dropped. */
function dropSlowRules(holder: CSSStyleSheet | CSSGroupingRule | CSSStyleRule): boolean {
  let hasLost = false;
  // From the end, as the places of those behind a dropped rule change.
  for (let place = holder.cssRules.length - 1; place >= 0; place--) {
    const rule = holder.cssRules[place]!;
    // A rule within a rule is one more choice within a choice; no mail program writes any.
    if (holder instanceof CSSStyleRule || isSlow(selectorsOf(rule))) {
      holder.deleteRule(place);
      hasLost = true;
      continue;
    }
    if (rule instanceof CSSStyleRule && dropColumns(rule.style)) hasLost = true;
    if ((rule instanceof CSSGroupingRule || rule instanceof CSSStyleRule) && dropSlowRules(rule))
      hasLost = true;
  }
  return hasLost;
}

/** Takes out of a page what would keep the browser busy for minutes, whoever shows the page or looks for parts of it by its sheets. */
export function dropSlowStyles(root: HTMLElement): void {
  for (const element of root.querySelectorAll('style')) {
    // There is no sheet outside of browsers, nor for a type of styles that they don't know.
    const { sheet } = element;
    if (sheet && dropSlowRules(sheet))
      element.textContent = Array.from(sheet.cssRules, ({ cssText }) => cssText).join('\n');
  }
  for (const element of root.querySelectorAll<HTMLElement>(String.raw`[style*="column" i], [style*="\\"]`))
    dropColumns(element.style);
}
