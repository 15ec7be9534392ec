import type { MailMessage } from '../types/mailMessage';
import { isPast } from './isPast';

type Signed = Partial<Pick<MailMessage, 'verifyStatus' | 'certificate' | 'isBeingChecked' | 'checkFailure'>>;

export interface LetterVerdict {
  readonly status: 'good' | 'bad' | 'warning' | 'working';
  readonly text: string;
  /** Sentences that tell why. */
  readonly reasons: readonly string[];
}

/** What lists, details and reports say of a letter's signature: the same everywhere. */
export function letterVerdict(
  { verifyStatus, certificate, isBeingChecked, checkFailure }: Signed,
  isProviderMissing = false,
): LetterVerdict {
  if (isBeingChecked) return { status: 'working', text: 'Подпись проверяется', reasons: [] };
  const failure = isProviderMissing ? 'Отсутствует криптопровайдер' : checkFailure;
  if (failure !== undefined)
    return {
      status: 'warning',
      text: 'Не удалось проверить подпись',
      reasons: failure ? [failure] : [],
    };

  const reasons = [
    ...(verifyStatus ? [] : ['Письмо было изменено или подпись не соответствует письму']),
    ...(certificate ? certificateTroubles(certificate) : ['Сертификат не указан']),
  ];
  return verifyStatus && certificate?.status
    ? { status: 'good', text: 'Подпись действительна', reasons }
    : { status: 'bad', text: 'Подпись недействительна', reasons };
}

function certificateTroubles({
  status,
  reason,
  notAfter,
}: NonNullable<MailMessage['certificate']>): readonly string[] {
  if (!status && reason) return ['Нет доверия к сертификату подписи.', reason];
  return [
    ...(status ? [] : ['Нет доверия к сертификату подписи.', 'Не установлен корневой сертификат.']),
    ...(notAfter && isPast(notAfter) ? ['Истек срок действия сертификата подписи.'] : []),
  ];
}
