/** "0", an empty text and any other that is no number say nothing. */
export const numberIn = (text: string | null | undefined): number => Number.parseInt(text ?? '', 10) || 0;
