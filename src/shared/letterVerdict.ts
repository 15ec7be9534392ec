import { ONE_DAY } from '../constants/time';
import type { Moment } from '../types/fileInfo';
import type { MailMessage } from '../types/mailMessage';
import { getEmail, personIn, withLatinDomain } from './addresses';
import { certificateEmails } from './certificateEmails';
import { longDate } from './dates';
import { foldText } from './foldText';
import { isPast } from './isPast';

type Signed = Partial<
  Pick<
    MailMessage,
    'From' | 'Date' | 'signingTime' | 'verifyStatus' | 'certificate' | 'isBeingChecked' | 'checkFailure'
  >
>;

export interface LetterVerdict {
  readonly status: 'good' | 'bad' | 'warning' | 'working';
  readonly text: string;
  /** Sentences that tell why. */
  readonly reasons: readonly string[];
  /**
   * What whoever reads the letter has to see at once, although its signature holds: somebody else than its sender has signed it,
   * or on another day.
   */
  readonly warning?: string;
  /** The signer's name, where his certificate does not tell whether he is the sender whom the letter names. */
  readonly signer?: string;
}

/** Who has signed, for whoever has to compare that with the sender himself. */
export const signerInWords = ({ signer }: LetterVerdict): string | undefined =>
  signer && `Подписано: ${signer}`;

/** What lists, details and reports say of a letter's signature: the same everywhere. */
export function letterVerdict(letter: Signed, isProviderMissing = false): LetterVerdict {
  const { From, verifyStatus, certificate, isBeingChecked, checkFailure } = letter;
  if (isBeingChecked) return { status: 'working', text: 'Подпись проверяется', reasons: [] };
  const failure = isProviderMissing ? 'Отсутствует криптопровайдер' : checkFailure;
  if (failure !== undefined)
    return {
      status: 'warning',
      text: 'Не удалось проверить подпись',
      reasons: failure ? [failure] : [],
    };

  const stranger = otherAddress(From, certificate);
  const warning = stranger ?? otherDay(letter);
  const reasons = [
    ...(verifyStatus ? [] : ['Письмо было изменено или подпись не соответствует письму']),
    ...(certificate ? certificateTroubles(certificate) : ['Сертификат не указан']),
    ...(warning ? [warning] : []),
  ];
  if (!verifyStatus || !certificate?.status)
    return { status: 'bad', text: 'Подпись недействительна', reasons };
  return {
    status: warning ? 'warning' : 'good',
    text: 'Подпись действительна',
    reasons,
    warning,
    signer: stranger || isOwnerNamed(From, certificate) ? undefined : certificate.subjectFriendlyName,
  };
}

const comparable = (email: string): string => withLatinDomain(email.trim()).toLowerCase();

/** RFC 8550, 3: whoever has a certificate can sign in another's name, so that the reader has to see whose it is. */
export function otherAddress(
  from: string | null | undefined,
  certificate: MailMessage['certificate'],
): string | undefined {
  const owners = certificate ? certificateEmails(certificate) : [];
  const sender = comparable(getEmail(from ?? undefined));
  return !sender || owners.length === 0 || owners.some((owner) => comparable(owner) === sender)
    ? undefined
    : `Сертификат выдан на другой адрес: ${[...new Set(owners)].join(', ')}`;
}

/** Neither subject nor date are signed: an old letter can be sent once more, under new ones. */
export function otherDay({
  Date: sent,
  signingTime,
}: {
  readonly Date?: Moment | null;
  readonly signingTime?: Moment;
}): string | undefined {
  const distance = new Date(sent ?? '').getTime() - new Date(signingTime ?? '').getTime();
  return Math.abs(distance) > ONE_DAY
    ? `Текст письма подписан в другой день: ${longDate(signingTime)}`
    : undefined;
}

const wordsOf = (text: string): readonly string[] => foldText(text).match(/[\p{L}\p{M}]+/gu) ?? [];

/** The address can be the signer's own beside a name that he has made up, and the name is what readers see. */
function isOwnerNamed(
  from: string | null | undefined,
  certificate: NonNullable<MailMessage['certificate']>,
): boolean {
  if (certificateEmails(certificate).length === 0) return false;
  const { name, email } = personIn(from ?? '');
  const owner = wordsOf(certificate.subjectName ?? '');
  return name === email || wordsOf(name).every((word) => owner.includes(word));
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
