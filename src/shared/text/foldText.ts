/**
 * Sorting the marks above a letter costs the square of their number, and a letter of 300 KB can hold nothing else: nobody reads
 * more than a few.
 */
export const withFewMarks = (text: string): string => text.replace(/(\p{M}{30})\p{M}+/gu, '$1');

/** Texts that differ only in letter case, in "ё" and "е" or in their white space are equal to a search. */
export const foldText = (text: string): string =>
  withFewMarks(text)
    .normalize('NFC')
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[\s\0]+/g, ' ')
    .trim();

/** Where words end in a folded text. "10 000" is one: its parts alone stand in many other texts. */
export const BETWEEN_WORDS = / (?!(?<=(?<!\d)\d{1,3} )\d{3}(?!\d))/u;

/** Whether any of some texts holds all words of the wanted one; an empty one is in all. */
export function textFinder(text: string): (...texts: readonly (string | null | undefined)[]) => boolean {
  const wanted = foldText(text);
  const words = wanted.split(BETWEEN_WORDS);
  const isFound = (folded: string): boolean => words.every((word) => folded.includes(word));
  return (...texts) => wanted === '' || texts.some((one) => one && isFound(foldText(one)));
}

/** Whether a name that may be written without blanks holds the text. */
export function nameFinder(text: string): (name: string) => boolean {
  const squeeze = (part: string): string => foldText(part).replaceAll(' ', '');
  const wanted = squeeze(text);
  return (name) => wanted !== '' && squeeze(name).includes(wanted);
}
