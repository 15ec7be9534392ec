/**
 * Returns `id` if its row is left, else the nearest row below it, else the nearest one above. For an unknown `id`, returns the
 * first row that is left.
 */
export function nearestRemainingRow(
  before: readonly string[],
  id: string,
  isLeft: (id: string) => boolean,
): string | undefined {
  const place = Math.max(0, before.indexOf(id));
  return [...before.slice(place), ...before.slice(0, place).reverse()].find(isLeft);
}
