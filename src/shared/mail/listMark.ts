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

/** 27 is "aa". */
const letters = (number: number): string =>
  number > 0 ? letters(Math.floor((number - 1) / 26)) + String.fromCharCode(97 + ((number - 1) % 26)) : '';

/** What stands before an item of a numbered list. Its `type` is "a", "A", "i" or "I" where that is no number. */
export function listMark(type: string | null | undefined, number: number): string {
  const write = { a: letters, i: roman }[type?.toLowerCase() ?? ''];
  if (!write || number < 1 || number > 3999) return `${number}.`;
  const mark = write(number);
  return `${type === 'a' || type === 'i' ? mark : mark.toUpperCase()}.`;
}
