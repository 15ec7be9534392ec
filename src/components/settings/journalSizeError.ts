/** What is wrong with the size that the user has typed; nothing when it will do. */
export function journalSizeError(text: string): string | undefined {
  if (text.trim() === '') return 'Укажите размер журнала';
  if (Number(text) < 64) return 'Минимальное значение — 64КБ';
  if (Number(text) > 5120) return 'Максимальное значение — 5120 КБ';
  return /^\d+$/.test(text) ? undefined : 'Недопустимое значение';
}
