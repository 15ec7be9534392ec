const ROMAN = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
] as const;

function roman(number: number): string {
  const [value, sign] = ROMAN.find(([one]) => one <= number) ?? [];
  return value ? sign + roman(number - value) : '';
}

/** 1 becomes "a", 27 becomes "aa". */
const letters = (number: number): string =>
  number > 0 ? letters(Math.floor((number - 1) / 26)) + String.fromCharCode(97 + ((number - 1) % 26)) : '';

/**
 * Returns the marker of an item in a numbered list. `type` is the HTML attribute: "a", "A", "i" or "I"; all others mean numbers.
 */
export function listMark(type: string | null | undefined, number: number): string {
  const write = { a: letters, i: roman }[type?.toLowerCase() ?? ''];
  if (!write || number < 1 || number > 3999) return `${number}.`;
  const mark = write(number);
  return `${type === 'a' || type === 'i' ? mark : mark.toUpperCase()}.`;
}
