const SEPARATORS = /[\s\p{Dash_Punctuation}]/gu;

/**
 * Removes blanks and hyphens from a number that the user is typing or has pasted, and then cuts it to `maxLength`. Like the
 * browser, cuts only the new text before the cursor, which keeps its place.
 */
export function dropSeparators(field: HTMLInputElement, maxLength: number): void {
  const cursor = field.selectionStart ?? field.value.length;
  const before = field.value.slice(0, cursor).replace(SEPARATORS, '');
  const after = field.value.slice(cursor).replace(SEPARATORS, '');
  const kept = before.slice(0, Math.max(maxLength - after.length, 0));
  if (kept + after === field.value) return;
  field.value = kept + after;
  field.setSelectionRange(kept.length, kept.length);
}
