/** Limit for ranges, so that a typing error does not create a list of millions of pages. */
const LAST_RANGE_PAGE = 14_999;

/** "1, 3-5, 4, 10-8" gives 1, 3, 4, 5, 8, 9, 10: each page once, in the order written. */
export function pageNumbersStringToArray(text: string): number[] {
  const pages = new Set<number>();
  for (const piece of text.split(',')) {
    const [from, to] = piece.split('-', 2).map((part) => Number.parseInt(part, 10));
    if (from !== undefined && to !== undefined && !Number.isNaN(from) && !Number.isNaN(to)) {
      const end = Math.min(Math.max(from, to), LAST_RANGE_PAGE);
      for (let page = Math.min(from, to); page <= end; page++) pages.add(page);
    } else {
      const page = Number.parseInt(piece, 10);
      if (!Number.isNaN(page)) pages.add(page);
    }
  }
  return [...pages];
}

/** Sorts the pages and writes three or more in a row as a range: "1, 3-5". */
export function pageNumbersArrayToString(pages: readonly number[]): string {
  const runs: number[][] = [];
  for (const page of [...new Set(pages)].sort((a, b) => a - b)) {
    const run = runs.at(-1);
    if (run?.at(-1) === page - 1) run.push(page);
    else runs.push([page]);
  }
  return runs.map((run) => (run.length > 2 ? `${run[0]}-${run.at(-1)}` : run.join(', '))).join(', ');
}
