import { groundColor } from '../visibleHtml/plainColor';

const LIGHT_PARTS = ['table', 'tr', 'td', 'th']
  .flatMap((tag) => [`${tag}[bgcolor]`, `${tag}[style*="background"]`])
  .join();

export const ON_LIGHT_GROUND = 'on-light-ground';

/** What the element itself says of the colour of its text. */
const ownColor = (element: Element): string | undefined =>
  (element as HTMLElement).style.color ||
  (element.localName === 'body' && element.getAttribute('text')) ||
  (element.localName === 'font' && element.getAttribute('color')) ||
  undefined;

const groundOf = (part: HTMLElement): string | null =>
  part.style.backgroundColor || part.getAttribute('bgcolor');

/** All elements around parts with a dark ground. Light text around these parts is meant for them. */
function aroundDarkParts(letter: Element): ReadonlySet<Element> {
  const around = new Set<Element>();
  for (const part of letter.querySelectorAll<HTMLElement>('[bgcolor], [style*="background"]')) {
    const ground = groundOf(part);
    if (!ground || ground === 'transparent' || groundColor(ground)) continue;
    for (let at = part.parentElement; at && !around.has(at); at = at.parentElement) around.add(at);
  }
  return around;
}

/**
 * Marks tables and cells with a light ground that have no colour for their text, where the text around is as light. Letters on a
 * dark ground were written by programs in whose pages tables did not take over the colour of the text around them.
 */
export function markLightTables(letter: Element): void {
  // They may give any part another ground.
  if ([...letter.querySelectorAll('style')].some((sheet) => /background/i.test(sheet.textContent))) return;
  const around = aroundDarkParts(letter);
  const known = new Map<Element, boolean>();
  /** Many cells stand in one table: nothing is looked at twice. */
  const isTextLight = (part: Element): boolean => {
    const passed: Element[] = [];
    let isLight: boolean | undefined;
    for (let at: Element | null = part; at && isLight === undefined; at = at.parentElement) {
      const color = ownColor(at);
      isLight = known.get(at) ?? (color ? groundColor(color) !== undefined : undefined);
      passed.push(at);
    }
    for (const one of passed) known.set(one, isLight ?? false);
    return isLight ?? false;
  };
  for (const part of letter.querySelectorAll<HTMLElement>(LIGHT_PARTS)) {
    const ground = groundOf(part);
    if (!ground || !groundColor(ground) || part.style.color || !isTextLight(part)) continue;
    if (!around.has(part)) part.classList.add(ON_LIGHT_GROUND);
  }
}
