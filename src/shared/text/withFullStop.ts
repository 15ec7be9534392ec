/** Ends a sentence that may end in one already: "отозван 3 мая 2026 г." */
export const withFullStop = (sentence: string): string =>
  sentence.endsWith('.') ? sentence : `${sentence}.`;
