/** Adds a full stop, unless the sentence already ends with one: "отозван 3 мая 2026 г." */
export const withFullStop = (sentence: string): string =>
  sentence.endsWith('.') ? sentence : `${sentence}.`;
