/** "ИП" for Иван Петров; of three names the first two letters. */
export function contactInitials(...names: readonly (string | null | undefined)[]): string {
  const letters = names.flatMap((name) => [...(name?.trim() ?? '')].slice(0, 1));
  return (letters.length === 3 ? letters.slice(0, 2) : letters).join('').toUpperCase();
}
