/** Returns the rules of a style sheet that apply in this window. Those inside `@supports` or `@layer` are left out. */
const rulesOf = (rules: CSSRuleList): readonly CSSStyleRule[] =>
  Array.from(rules).flatMap((rule) => {
    if (rule instanceof CSSMediaRule)
      return matchMedia(rule.media.mediaText).matches ? rulesOf(rule.cssRules) : [];
    return rule instanceof CSSStyleRule ? [rule] : [];
  });

/** Returns the selectors of a rule. Commas inside brackets and quoted values do not separate selectors. */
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

const specificityOf = (selector: string): number =>
  countOf(selector, /#/g) * 10_000 +
  countOf(selector, /[.[:]/g) * 100 +
  countOf(selector, /(^|[\s>+])[a-z]/gi);

/**
 * Copies the rules of `style` elements into `style` attributes. Mail programs and word processors define most styles there, but
 * the editor supports no style sheets.
 */
export function inlineStyleSheets(root: HTMLElement): void {
  const found: { readonly selector: string; readonly css: string; readonly specificity: number }[] = [];
  for (const { textContent } of root.querySelectorAll('style')) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent);
    for (const rule of rulesOf(sheet.cssRules))
      for (const selector of selectorsIn(rule))
        found.push({ selector, css: rule.style.cssText, specificity: specificityOf(selector) });
  }
  const styles = new Map<HTMLElement, string>();
  for (const { selector, css } of found.sort((one, other) => one.specificity - other.specificity)) {
    // `querySelectorAll` throws on a namespace that it does not know, except inside `:is()`. Selectors without a namespace are
    // faster without `:is()`.
    const known = selector.includes('|') ? `:is(${selector})` : selector;
    for (const element of root.querySelectorAll<HTMLElement>(known))
      styles.set(element, `${styles.get(element) ?? ''};${css}`);
  }
  for (const [element, css] of styles) element.style.cssText = `${css};${element.style.cssText}`;
}
