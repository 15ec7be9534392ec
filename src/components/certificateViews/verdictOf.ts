import type { PkiItem } from '../../types/pkiItem';

/** Word for a certificate that is invalid, or whose validity is unknown. */
export const notValidWord = ({ isUnproven }: PkiItem): string =>
  isUnproven ? 'Не проверен' : 'Недействителен';

/** Whether a certificate is valid, in a few words, or why it is not. */
export function verdictOf(certificate: PkiItem): string {
  const { status, reason = notValidWord(certificate) } = certificate;
  if (status === undefined) return 'Проверяется';
  return status ? 'Действителен' : reason;
}
