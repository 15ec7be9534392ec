/** "ИП" for Иван Петров; of more names the first two letters. A whole name may also stand in one part. */
export function contactInitials(...names: readonly (string | null | undefined)[]): string {
  const parts = names.flatMap((name) => name?.trim() || []);
  const words = parts.length === 1 ? parts[0]!.split(/\s+/) : parts;
  return words
    .slice(0, 2)
    .map((word) => [...word][0]!)
    .join('')
    .toUpperCase();
}
