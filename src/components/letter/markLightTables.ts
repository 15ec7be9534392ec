import { allowedBackground } from '../visibleHtml/plainColor';

const LIGHT_PARTS = ['table', 'tr', 'td', 'th']
  .flatMap((tag) => [`${tag}[bgcolor]`, `${tag}[style*="background"]`])
  .join();

export const ON_LIGHT_GROUND = 'on-light-ground';

/** Text colour that is set on the element itself. */
const ownColor = (element: Element): string | undefined =>
  (element as HTMLElement).style.color ||
  (element.localName === 'body' && element.getAttribute('text')) ||
  (element.localName === 'font' && element.getAttribute('color')) ||
  undefined;

const groundOf = (part: HTMLElement): string | null =>
  part.style.backgroundColor || part.getAttribute('bgcolor');

/** Returns all ancestors of elements with a dark background. A light text colour on an ancestor is meant for these elements. */
function aroundDarkParts(letter: Element): ReadonlySet<Element> {
  const around = new Set<Element>();
  for (const part of letter.querySelectorAll<HTMLElement>('[bgcolor], [style*="background"]')) {
    const ground = groundOf(part);
    if (!ground || ground === 'transparent' || allowedBackground(ground)) continue;
    for (let at = part.parentElement; at && !around.has(at); at = at.parentElement) around.add(at);
  }
  return around;
}

/**
 * Marks tables and cells that have a light background but inherit a light text colour, so that they get dark text. Their authors
 * relied on quirks mode, where tables do not inherit the text colour.
 */
export function markLightTables(letter: Element): void {
  // Change nothing if a style sheet sets backgrounds, because this function does not read style sheets.
  if ([...letter.querySelectorAll('style')].some((sheet) => /background/i.test(sheet.textContent))) return;
  const around = aroundDarkParts(letter);
  const known = new Map<Element, boolean>();
  /** Caches the result for all ancestors, because many cells share one table. */
  const isTextLight = (part: Element): boolean => {
    const passed: Element[] = [];
    let isLight: boolean | undefined;
    for (let at: Element | null = part; at && isLight === undefined; at = at.parentElement) {
      const color = ownColor(at);
      isLight = known.get(at) ?? (color ? allowedBackground(color) !== undefined : undefined);
      passed.push(at);
    }
    for (const one of passed) known.set(one, isLight ?? false);
    return isLight ?? false;
  };
  for (const part of letter.querySelectorAll<HTMLElement>(LIGHT_PARTS)) {
    const ground = groundOf(part);
    if (!ground || !allowedBackground(ground) || part.style.color || !isTextLight(part)) continue;
    if (!around.has(part)) part.classList.add(ON_LIGHT_GROUND);
  }
}
