/** Returns the rules of a style sheet that apply in this window. */
const rulesOf = (rules: CSSRuleList): readonly CSSStyleRule[] =>
  Array.from(rules).flatMap((rule) => {
    if (rule instanceof CSSMediaRule)
      return matchMedia(rule.media.mediaText).matches ? rulesOf(rule.cssRules) : [];
    return rule instanceof CSSStyleRule ? [rule] : [];
  });

const countOf = (selector: string, parts: RegExp): number => selector.match(parts)?.length ?? 0;

const specificityOf = (selector: string): number =>
  countOf(selector, /#/g) * 10_000 +
  countOf(selector, /[.[:]/g) * 100 +
  countOf(selector, /(^|[\s>+])[a-z]/gi);

/**
 * Copies the rules of `style` elements into `style` attributes. Mail programs and word processors define most styles there, but
 * the editor supports no style sheets. Call `keepUsualStyles` first, so that no selector contains a comma.
 */
export function inlineStyleSheets(root: HTMLElement): void {
  const found: { readonly selector: string; readonly css: string; readonly specificity: number }[] = [];
  for (const { textContent, media } of root.querySelectorAll('style')) {
    if (!matchMedia(media).matches) continue;
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent);
    for (const { selectorText, style } of rulesOf(sheet.cssRules))
      for (const selector of selectorText.split(', '))
        found.push({ selector, css: style.cssText, specificity: specificityOf(selector) });
  }
  const styles = new Map<HTMLElement, string>();
  for (const { selector, css } of found.sort((one, other) => one.specificity - other.specificity))
    for (const element of root.querySelectorAll<HTMLElement>(selector))
      styles.set(element, `${styles.get(element) ?? ''};${css}`);
  for (const [element, css] of styles) element.style.cssText = `${css};${element.style.cssText}`;
}
