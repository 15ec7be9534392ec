/**
 * Cleans the `data-pm-slice` attribute, in which the editor stores the elements around copied text. Any web page can set it, so
 * the attributes of these elements are removed: they could contain styles that hide text.
 */
export function sanitizeSliceAttribute(slice: string): string | undefined {
  const { ends, around } = /^(?<ends>\d{1,2} \d{1,2}(?: -\d)?) (?<around>.*)$/s.exec(slice)?.groups ?? {};
  if (!ends) return undefined;
  try {
    const parts = JSON.parse(around!) as readonly unknown[];
    const names = parts.map((part, place) => (place % 2 === 0 && typeof part === 'string' ? part : null));
    return `${ends} ${JSON.stringify(names)}`;
  } catch {
    return undefined;
  }
}
