const SEPARATORS = /[\s\p{Dash_Punctuation}]/gu;

/** Removes the blanks and hyphens with which a number is printed, such as "112-233-445 95". */
export const withoutSeparators = (number: string): string => number.replace(SEPARATORS, '');

/**
 * Removes blanks and hyphens from a number that the user is typing or has pasted, and then cuts it to `maxLength`. Like the
 * browser, cuts only the new text before the cursor, which keeps its place.
 */
export function dropSeparators(field: HTMLInputElement, maxLength: number): void {
  const cursor = field.selectionStart ?? field.value.length;
  const before = withoutSeparators(field.value.slice(0, cursor));
  const after = withoutSeparators(field.value.slice(cursor));
  const kept = before.slice(0, Math.max(maxLength - after.length, 0));
  if (kept + after === field.value) return;
  field.value = kept + after;
  field.setSelectionRange(kept.length, kept.length);
}
