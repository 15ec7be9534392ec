/**
 * Reads the leading digits, so "12abc" gives 12; null, undefined or non-numeric text gives 0.
 */
export const parseIntOrZero = (text: string | null | undefined): number =>
  Number.parseInt(text ?? '', 10) || 0;
