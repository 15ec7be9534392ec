/**
 * Keeps at most 30 combining marks in a row. `normalize` sorts them in quadratic time, and a letter of 300 KB may contain nothing
 * else.
 */
export const withFewMarks = (text: string): string => text.replace(/(\p{M}{30})\p{M}+/gu, '$1');

/**
 * Normalizes a text for searching. Letter case, the difference between "ё" and "е", and the kind of white space do not matter.
 */
export const foldText = (text: string): string =>
  withFewMarks(text)
    .normalize('NFC')
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[\s\0]+/g, ' ')
    .trim();

/** Separates the words of a folded text. "10 000" is one word, because many other texts contain "10" or "000". */
export const BETWEEN_WORDS = / (?!(?<=(?<!\d)\d{1,3} )\d{3}(?!\d))/u;

/**
 * Returns a function that tells whether one of its texts contains all words of `text`. If `text` is empty, every text matches.
 */
export function textFinder(text: string): (...texts: readonly (string | null | undefined)[]) => boolean {
  const wanted = foldText(text);
  const words = wanted.split(BETWEEN_WORDS);
  const isFound = (folded: string): boolean => words.every((word) => folded.includes(word));
  return (...texts) => wanted === '' || texts.some((one) => one && isFound(foldText(one)));
}

/** Returns a function that tells whether a name contains `text`. Spaces do not matter. If `text` is empty, no name matches. */
export function nameFinder(text: string): (name: string) => boolean {
  const squeeze = (part: string): string => foldText(part).replaceAll(' ', '');
  const wanted = squeeze(text);
  return (name) => wanted !== '' && squeeze(name).includes(wanted);
}
