/** The rules of a sheet that hold in this window. */
const rulesOf = (rules: CSSRuleList): readonly CSSStyleRule[] =>
  Array.from(rules).flatMap((rule) => {
    if (rule instanceof CSSMediaRule)
      return matchMedia(rule.media.mediaText).matches ? rulesOf(rule.cssRules) : [];
    return rule instanceof CSSStyleRule ? [rule] : [];
  });

/** Word processors and spreadsheets keep most of the looks in a style sheet, which a text that is written has no place for. */
export function applySheets(root: HTMLElement): void {
  const styles = new Map<HTMLElement, string>();
  for (const { textContent } of root.querySelectorAll('style')) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent);
    for (const rule of rulesOf(sheet.cssRules)) {
      for (const element of root.querySelectorAll<HTMLElement>(rule.selectorText)) {
        styles.set(element, `${styles.get(element) ?? ''};${rule.style.cssText}`);
      }
    }
  }
  for (const [element, css] of styles) element.style.cssText = `${css};${element.style.cssText}`;
}
