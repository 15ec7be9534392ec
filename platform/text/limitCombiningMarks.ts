/** Unicode, UAX #15: no language has more than 30 marks on one character. Browsers take quadratic time for longer sequences. */
const EXCESS_MARKS = /(\p{M}{30})\p{M}+/gu;

export const limitCombiningMarks = (text: string): string => text.replace(EXCESS_MARKS, '$1');
