import type { PkiItem } from '../../types/pkiItem';

/** Whether a certificate is valid, in a few words, or why it is not. */
export function verdictOf({ status, reason = 'Недействителен' }: PkiItem): string {
  if (status === undefined) return 'Проверяется';
  return status ? 'Действителен' : reason;
}
