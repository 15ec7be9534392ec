/*
 * Copies attributes from an old element to its replacement if a pattern for the new tag allows the
 * value. List numbering, text direction and the `data-pm-slice` value follow their own rules after
 * that. A value that fails is dropped, not corrected.
 */
import { type Layout, numberingOf } from './layout';
import { plainSlice } from './plainSlice';

const NUMBER = /^-?\d{1,9}$/;
const SPANS = { colspan: /^\d{1,2}$/, rowspan: /^\d{1,2}$/ };
const ATTRIBUTES: Readonly<Record<string, Readonly<Record<string, RegExp>>>> = {
  a: { href: /^\s*(https?:|mailto:)/i },
  ol: { start: NUMBER, type: /^[1aAiI]$/ },
  li: { value: NUMBER },
  table: { border: /^[0-3]$/, cellpadding: /^[1-3]?\d$/, align: /^(left|center|right)$/i },
  td: SPANS,
  th: SPANS,
};

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/gu;

/** Turned round, "000 10" reads "10 000". */
function directionOf(element: Element): string | undefined {
  const dir = element.getAttribute('dir')?.toLowerCase();
  if (dir !== 'rtl') return dir === 'ltr' ? dir : undefined;
  const countOf = (signs: RegExp): number => element.textContent.match(signs)?.length ?? 0;
  // With 3 such letters among 6 the test is 3 > 3, so `rtl` is dropped. Text without letters gives
  // 0 > 0 and loses it too.
  return countOf(RIGHT_TO_LEFT) > countOf(/\p{L}/gu) / 2 ? dir : undefined;
}

/** Gives an element that was made anew the attributes of the old one that may stay. */
export function copyAttributes(from: Element, to: Element, layout: Layout): void {
  for (const [name, allowed] of Object.entries(ATTRIBUTES[to.localName] ?? {})) {
    const value = from.getAttribute(name);
    if (value !== null && allowed.test(value)) to.setAttribute(name, value);
  }
  const type = to.localName === 'ol' && numberingOf(layout);
  // Comes after the loop, so numbering from the layout replaces a copied `type`.
  if (type) to.setAttribute('type', type);
  const dir = directionOf(from);
  if (dir) to.setAttribute('dir', dir);
  const slice = plainSlice(from.getAttribute('data-pm-slice') ?? '');
  if (slice) to.setAttribute('data-pm-slice', slice);
}
