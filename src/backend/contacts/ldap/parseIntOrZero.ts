/** Returns the number in a text field of a profile, or 0 if the field is empty or not a number. */
export const parseIntOrZero = (text: string | null | undefined): number =>
  Number.parseInt(text ?? '', 10) || 0;
