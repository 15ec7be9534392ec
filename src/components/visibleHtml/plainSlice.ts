/**
 * What the editor notes beside a text that is copied: how far its ends are open, and what it stood in. Any web page can write the
 * same, with styles of its own for what the text is put into.
 */
export function plainSlice(slice: string): string | undefined {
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
