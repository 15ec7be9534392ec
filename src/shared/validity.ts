/**
 * Sorts titles, sizes and page numbers into valid ones and named kinds of bad input.
 */
export type TitleValidity = 'valid' | 'notFilled' | 'repeated';

export function checkTitleValidity(title: string, otherTitles: readonly string[] = []): TitleValidity {
  if (!title) return 'notFilled';
  return otherTitles.includes(title) ? 'repeated' : 'valid';
}

export type SizeValidity = 'valid' | 'notNumber' | 'notInRange';

export function checkSizeValidity(size: number, maxSize: number): SizeValidity {
  // NaN fails both comparisons below, so without this check it would count as valid.
  if (Number.isNaN(size)) return 'notNumber';
  return size < 1 || size > maxSize ? 'notInRange' : 'valid';
}

export function checkPageNumbersValidity(pages: readonly number[], pagesTotal: number): SizeValidity {
  // The first bad page decides; an empty list is valid.
  return (
    pages.map((page) => checkSizeValidity(page, pagesTotal)).find((result) => result !== 'valid') ?? 'valid'
  );
}
