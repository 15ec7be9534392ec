/** Returns the initials of the first two names. "Иван", "Петров" and "Иван Петров" in one string both become "ИП". */
export function contactInitials(...names: readonly (string | null | undefined)[]): string {
  const parts = names.flatMap((name) => name?.trim() || []);
  const words = parts.length === 1 ? parts[0]!.split(/\s+/) : parts;
  // "АО «Берег»" becomes "АБ": skip the quotes before a word.
  return words
    .flatMap((word) => /[\p{L}\p{N}]/u.exec(word)?.[0] ?? [])
    .slice(0, 2)
    .join('')
    .toUpperCase();
}
