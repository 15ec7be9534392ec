/** The rules of a sheet that hold in this window. */
const rulesOf = (rules: CSSRuleList): readonly CSSStyleRule[] =>
  Array.from(rules).flatMap((rule) => {
    if (rule instanceof CSSMediaRule)
      return matchMedia(rule.media.mediaText).matches ? rulesOf(rule.cssRules) : [];
    return rule instanceof CSSStyleRule ? [rule] : [];
  });

/** Each selector of a rule by itself. Commas stand in brackets and quoted values, too. */
function selectorsIn({ selectorText }: CSSStyleRule): readonly string[] {
  const selectors = [''];
  let depth = 0;
  for (const [part] of selectorText.matchAll(/"(?:\\.|[^"\\])*"|\\.|[^]/g)) {
    if (part === '(') depth++;
    if (part === ')') depth--;
    if (part === ',' && depth === 0) selectors.push('');
    else selectors[selectors.length - 1] += part;
  }
  return selectors;
}

const countOf = (selector: string, parts: RegExp): number => selector.match(parts)?.length ?? 0;

/** Of two rules for an element the one that names it more closely holds. */
const closenessOf = (selector: string): number =>
  countOf(selector, /#/g) * 10_000 +
  countOf(selector, /[.[:]/g) * 100 +
  countOf(selector, /(^|[\s>+])[a-z]/gi);

/** Mail programs and word processors keep most of the looks in style sheets, which a text that is written has no place for. */
export function applySheets(root: HTMLElement): void {
  const found: { readonly selector: string; readonly css: string; readonly closeness: number }[] = [];
  for (const { textContent } of root.querySelectorAll('style')) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent);
    for (const rule of rulesOf(sheet.cssRules))
      for (const selector of selectorsIn(rule))
        found.push({ selector, css: rule.style.cssText, closeness: closenessOf(selector) });
  }
  const styles = new Map<HTMLElement, string>();
  for (const { selector, css } of found.sort((one, other) => one.closeness - other.closeness)) {
    // By itself, a selector with a namespace that its sheet declares would be refused. Others are found faster by themselves.
    const known = selector.includes('|') ? `:is(${selector})` : selector;
    for (const element of root.querySelectorAll<HTMLElement>(known))
      styles.set(element, `${styles.get(element) ?? ''};${css}`);
  }
  for (const [element, css] of styles) element.style.cssText = `${css};${element.style.cssText}`;
}
