/** Unicode, UAX #15: no language has more marks on one letter. Browsers take time with the square of their number. */
const PILE = /(\p{M}{30})\p{M}+/gu;

export const limitCombiningMarks = (text: string): string => text.replace(PILE, '$1');
