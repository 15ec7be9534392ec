/** Of the rows that are left, the one nearest to a row that may have gone: itself, below it, then above. */
export function nearestRemainingRow(
  before: readonly string[],
  id: string,
  isLeft: (id: string) => boolean,
): string | undefined {
  const place = Math.max(0, before.indexOf(id));
  return [...before.slice(place), ...before.slice(0, place).reverse()].find(isLeft);
}
