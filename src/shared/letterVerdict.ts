import type { MailMessage } from '../types/mailMessage';
import { getEmail } from './addresses';
import { isPast } from './isPast';

type Signed = Partial<
  Pick<MailMessage, 'From' | 'verifyStatus' | 'certificate' | 'isBeingChecked' | 'checkFailure'>
>;

export interface LetterVerdict {
  readonly status: 'good' | 'bad' | 'warning' | 'working';
  readonly text: string;
  /** Sentences that tell why. */
  readonly reasons: readonly string[];
}

/** What lists, details and reports say of a letter's signature: the same everywhere. */
export function letterVerdict(
  { From, verifyStatus, certificate, isBeingChecked, checkFailure }: Signed,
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
    ...otherAddress(From, certificate),
  ];
  return verifyStatus && certificate?.status
    ? { status: 'good', text: 'Подпись действительна', reasons }
    : { status: 'bad', text: 'Подпись недействительна', reasons };
}

/** RFC 8550, 3: whoever has a certificate can sign in another's name, so that the reader has to see whose it is. */
export function otherAddress(
  from: string | null | undefined,
  certificate: MailMessage['certificate'],
): readonly string[] {
  const owner = /^E=(.+)$/m.exec(certificate?.subjectName ?? '')?.[1]?.trim();
  const sender = getEmail(from ?? undefined);
  return owner && sender && owner.toLowerCase() !== sender.toLowerCase()
    ? [`Сертификат выдан на другой адрес: ${owner}`]
    : [];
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
