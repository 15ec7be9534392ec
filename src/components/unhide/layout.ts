import type { Around } from './around';
import { toPixels } from './toPixels';

/** How a browser lays an element out. */
export type Layout = Pick<CSSStyleDeclaration, 'display' | 'float' | 'position' | 'getPropertyValue'>;

/** "10" and "000" on two lines must not become "10000". */
export const beginsLine = ({ display, float, position }: Layout, { areAllBlocks }: Around): boolean =>
  areAllBlocks ||
  !/^(inline.*|none|contents|ruby.*|)$/.test(display) ||
  /left|right/.test(float) ||
  /absolute|fixed/.test(position);

/** "10²" must not become "102", however it was raised. */
export function raisedBy(layout: Layout, fontSize: number): 'sup' | 'sub' | undefined {
  const aligned = layout.getPropertyValue('vertical-align');
  if (aligned === 'super') return 'sup';
  if (aligned === 'sub') return 'sub';
  const moved = layout.position === 'relative' ? -toPixels(layout.getPropertyValue('top'), fontSize) : 0;
  const height = toPixels(aligned, fontSize) || moved;
  if (height > 1) return 'sup';
  return height < -1 ? 'sub' : undefined;
}

/** What keeps words apart that stand in one line without a blank. */
const LEAST_GAP_PX = 4;

export function isApart(element: Element, layout: Layout, side: 'left' | 'right', fontSize: number): boolean {
  const gap = ['margin', 'padding']
    .map((name) => toPixels(layout.getPropertyValue(`${name}-${side}`), fontSize) || 0)
    .reduce((sum, one) => sum + one);
  return (
    gap >= LEAST_GAP_PX || (layout.display.startsWith('inline-') && element.textContent.trim().length > 1)
  );
}

/** Whether lines and blanks are shown as they stand in the source. */
export function whiteSpaceIn(element: Element, layout: Layout, around: Around): Around['whiteSpace'] {
  if (around.whiteSpace === 'pre' || element.localName === 'pre') return 'pre';
  const given = layout.getPropertyValue('white-space');
  if (!given) return around.whiteSpace;
  return /pre|break-spaces/.test(given) ? 'kept' : 'normal';
}

const NUMBERINGS: Readonly<Record<string, string>> = {
  decimal: '1',
  'lower-alpha': 'a',
  'lower-latin': 'a',
  'upper-alpha': 'A',
  'upper-latin': 'A',
  'lower-roman': 'i',
  'upper-roman': 'I',
};

/** The type of a numbered list: where a text speaks of "b)", there must be one. */
export const numberingOf = (layout: Layout): string | undefined =>
  NUMBERINGS[layout.getPropertyValue('list-style-type')];
