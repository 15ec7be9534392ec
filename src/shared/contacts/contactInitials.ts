/** "ИП" for Иван Петров; of more names the first two letters. A whole name may also stand in one part. */
export function contactInitials(...names: readonly (string | null | undefined)[]): string {
  const parts = names.flatMap((name) => name?.trim() || []);
  const words = parts.length === 1 ? parts[0]!.split(/\s+/) : parts;
  // "АО «Берег»" is АБ: marks before a word don't count.
  return words
    .flatMap((word) => /[\p{L}\p{N}]/u.exec(word)?.[0] ?? [])
    .slice(0, 2)
    .join('')
    .toUpperCase();
}
