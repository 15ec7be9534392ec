import type { PkiItem } from '../../types/pkiItem';

/** What is said of a certificate that is not valid: broken is only one against which something speaks. */
export const notValidWord = ({ isUnproven }: PkiItem): string =>
  isUnproven ? 'Не проверен' : 'Недействителен';

/** Whether a certificate is valid, in a few words, or why it is not. */
export function verdictOf(certificate: PkiItem): string {
  const { status, reason = notValidWord(certificate) } = certificate;
  if (status === undefined) return 'Проверяется';
  return status ? 'Действителен' : reason;
}
