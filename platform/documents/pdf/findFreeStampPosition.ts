import type { Area, Position, Size } from './visiblePage';

/** The distance between two stamps, in points. */
const GAP = 4;

/** Whether two areas overlap by more than half of the smaller one. */
function hides(one: Area, other: Area): boolean {
  const across = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const up = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  const smaller = Math.min(one.width * one.height, other.width * other.height);
  return across > 0 && up > 0 && across * up > smaller / 2;
}

/**
 * Returns `wanted`, or the next position above it where the stamp hides no other. If there is no room above, searches below. If
 * there is none at all, returns `wanted`.
 */
export function findFreeStampPosition(
  page: Size,
  size: Size,
  wanted: Position,
  others: readonly Area[],
): Position {
  const search = (next: (hidden: Area) => number): Position | undefined => {
    for (let { x, y } = wanted; y >= 0 && y + size.height <= page.height;) {
      const hidden = others.find((other) => hides({ ...size, x, y }, other));
      if (!hidden) return { x, y };
      y = next(hidden);
    }
    return undefined;
  };
  return search(({ y, height }) => y + height + GAP) ?? search(({ y }) => y - GAP - size.height) ?? wanted;
}
