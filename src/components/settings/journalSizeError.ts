/** Returns the error text for the typed size in KB, or undefined if the size is valid. */
export function journalSizeError(text: string): string | undefined {
  if (text.trim() === '') return 'Укажите размер журнала';
  if (Number(text) < 64) return 'Минимальное значение — 64КБ';
  if (Number(text) > 5120) return 'Максимальное значение — 5120 КБ';
  return /^\d+$/.test(text) ? undefined : 'Недопустимое значение';
}
