import { type Around, type Gaps, SIDES } from './around';
import type { Layout } from './layout';
import { plainColor } from './plainColor';
import { toPixels } from './toPixels';

/** What browsers move in by themselves. */
const MOVED_IN: Readonly<Record<string, Partial<Gaps>>> = {
  blockquote: { left: 40, right: 40 },
  ul: { left: 40 },
  ol: { left: 40 },
  dd: { left: 40 },
};
const NO_GAPS: Gaps = { top: 0, right: 0, bottom: 0, left: 0 };

/** Wider ones would push a text away from what it belongs to. */
const WIDEST_GAP = 39;
const WIDEST_TOGETHER = 400;
const THICKEST_BORDER = 3;
const NAMED_BORDERS: Readonly<Record<string, number>> = { thin: 1, medium: 3, thick: 5 };

interface Gap {
  readonly css: string;
  readonly pixels: number;
}

/** Other programs ask for all four sides at once. */
function together(name: string, gaps: readonly (Gap | undefined)[]): readonly string[] {
  const values = gaps.map((gap) => gap?.css);
  if (values.every(Boolean))
    return [`${name}: ${(new Set(values).size === 1 ? [values[0]] : values).join(' ')}`];
  return SIDES.flatMap((side, place) => (values[place] ? [`${name}-${side}: ${values[place]}`] : []));
}

function borderOf({ style }: HTMLElement, side: string, fontSize: number): string | undefined {
  const [width, line, color] = ['width', 'style', 'color'].map((part) =>
    style.getPropertyValue(`border-${side}-${part}`),
  );
  const pixels = NAMED_BORDERS[width!] ?? toPixels(width!, fontSize);
  if (!(pixels > 0 && pixels <= THICKEST_BORDER) || !/^(solid|dashed|dotted|double)$/.test(line!))
    return undefined;
  return [width, line, plainColor(color!)].filter(Boolean).join(' ');
}

function bordersOf(element: HTMLElement, fontSize: number): readonly string[] {
  const borders = SIDES.map((side) => borderOf(element, side, fontSize));
  if (borders[0] && new Set(borders).size === 1) return [`border: ${borders[0]}`];
  return SIDES.flatMap((side, place) => (borders[place] ? [`border-${side}: ${borders[place]}`] : []));
}

export interface Box {
  readonly css: readonly string[];
  readonly gaps: Gaps;
  /** It would move its text in too far and may not be what it is. */
  readonly isTooDeep: boolean;
}

/** Gaps and borders of a block. Nothing of them can cover a text or take it out of view. */
export function boxStyles(element: HTMLElement, layout: Layout, around: Around, fontSize: number): Box {
  const { style, localName } = element;
  const hasStyle = element.hasAttribute('style');
  const read = (name: string) =>
    SIDES.map((side): Gap | undefined => {
      if (!hasStyle) return undefined;
      const css = style.getPropertyValue(`${name}-${side}`);
      const pixels = toPixels(css, fontSize);
      return pixels >= 0 && pixels <= WIDEST_GAP ? { css, pixels } : undefined;
    });
  const margins = read('margin');
  const paddings = read('padding');
  const own = { ...NO_GAPS, ...MOVED_IN[localName] };
  const add = (isWhole: boolean): Gaps => {
    const sum = (side: keyof Gaps, place: number): number =>
      around.gaps[side] +
      own[side] +
      (isWhole ? (margins[place]?.pixels ?? 0) + (paddings[place]?.pixels ?? 0) : 0);
    const [top, right, bottom, left] = SIDES.map(sum) as [number, number, number, number];
    return { top, right, bottom, left };
  };
  const isDeep = (gaps: Gaps): boolean => SIDES.some((side) => gaps[side] > WIDEST_TOGETHER);
  const isWhole = !isDeep(add(true));
  const isTooDeep = isDeep(add(false));
  // Lines that a style sheet put close together would stand apart without it.
  const isClose =
    localName === 'p' &&
    margins.every((margin) => !margin) &&
    ['top', 'bottom'].every((side) => toPixels(layout.getPropertyValue(`margin-${side}`), fontSize) === 0);
  return {
    css: [
      ...(isClose ? ['margin: 0px'] : []),
      ...(isWhole ? together('margin', margins) : []),
      ...(isWhole ? together('padding', paddings) : []),
      ...(hasStyle ? bordersOf(element, fontSize) : []),
    ],
    gaps: isTooDeep ? around.gaps : add(isWhole),
    isTooDeep,
  };
}
