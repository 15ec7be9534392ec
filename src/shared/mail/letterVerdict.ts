import { ONE_DAY } from '../../constants/time';
import type { DateOrIso } from '../../types/fileInfo';
import type { LetterSigner, MailMessage } from '../../types/mailMessage';
import type { PkiItem } from '../../types/pkiItem';
import { authorsOf, getEmail, parseRecipient, toAsciiDomain } from './addresses';
import { certificateEmails } from '../certificates/certificateEmails';
import { longDate } from '../text/dates';
import { foldText } from '../text/foldText';
import { isPast } from '../text/isPast';

type Signed = Partial<
  Pick<
    MailMessage,
    'From' | 'Date' | 'signingTime' | 'verifyStatus' | 'certificate' | 'isBeingChecked' | 'checkFailure'
  >
>;

export interface LetterVerdict {
  readonly status: 'good' | 'bad' | 'warning' | 'working';
  readonly text: string;
  /** Sentences that explain the verdict. */
  readonly reasons: readonly string[];
  /**
   * Warning that is always shown, although the signature is valid: the signer is not the sender, or has signed on another day.
   */
  readonly warning?: string;
  /**
   * Names of the signers, for the user to compare with the sender. Undefined if the sender is clearly the only signer, or if
   * `warning` already names another address.
   */
  readonly signer?: string;
}

export const signersOf = (certificate: LetterSigner | undefined): readonly PkiItem[] =>
  certificate ? [certificate, ...(certificate.cosigners ?? [])] : [];

/** Returns a signer with an invalid certificate, or else one whose revocation status is unknown. */
export function doubtedSigner(certificate: LetterSigner | undefined): PkiItem | undefined {
  const doubted = signersOf(certificate).filter(({ status }) => !status);
  return doubted.find(({ isUnproven }) => !isUnproven) ?? doubted[0];
}

/** Returns the signers as a text, if the user has to compare them with the sender. */
export const signerInWords = ({ signer }: LetterVerdict): string | undefined =>
  signer && `Подписано: ${signer}`;

/** Returns the verdict on an invalid signature and its first reason as one text. */
export const describeInvalidSignature = ({ text, reasons: [reason] }: LetterVerdict): string =>
  reason ? `${text}. ${reason}` : text;

/** Returns the verdict on the signature of a letter. All lists, details and reports use it, so that they say the same. */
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

  const signers = signersOf(certificate);
  const names = [...new Set(signers.map(({ subjectFriendlyName }) => subjectFriendlyName))];
  const doubted = doubtedSigner(certificate);
  const isAlone = names.length < 2;
  const stranger = signerAddressWarning(From, certificate);
  const warning = stranger ?? signingDayWarning(letter);
  const reasons = [
    // Without the certificate, it is unknown whether the letter was changed.
    ...(verifyStatus || !certificate ? [] : ['Письмо было изменено или подпись не соответствует письму']),
    ...(certificate ? certificateTroubles(doubted ?? certificate, isAlone) : ['Сертификат не указан']),
    ...(isAlone ? [] : [`Подписано: ${names.join(', ')}`]),
    ...(warning ? [warning] : []),
  ];
  // The signature is valid, but its certificate could not be stored, or may be revoked.
  if (verifyStatus && (!certificate || doubted?.isUnproven))
    return { status: 'warning', text: 'Не удалось проверить подпись', reasons };
  if (!verifyStatus || !certificate || doubted)
    return { status: 'bad', text: 'Подпись недействительна', reasons };
  return {
    status: warning ? 'warning' : 'good',
    text: 'Подпись действительна',
    reasons,
    warning,
    signer: stranger || (isAlone && isOwnerNamed(From, certificate)) ? undefined : names.join(', '),
  };
}

const comparable = (email: string): string => toAsciiDomain(email.trim()).toLowerCase();

/**
 * Returns a warning if the certificate has another address than the sender (RFC 8550, 3). Anyone with a certificate can sign a
 * letter in the name of another person.
 */
export function signerAddressWarning(
  from: string | null | undefined,
  certificate: MailMessage['certificate'],
): string | undefined {
  const owners = signersOf(certificate).map(certificateEmails);
  const senders = authorsOf(from ?? '').map((author) => comparable(getEmail(author)));
  const mayBeSender = (emails: readonly string[]): boolean =>
    emails.length === 0 || emails.some((email) => senders.includes(comparable(email)));
  return !senders[0] || owners.length === 0 || owners.some(mayBeSender)
    ? undefined
    : `Сертификат выдан на другой адрес: ${[...new Set(owners.flat())].join(', ')}`;
}

/**
 * Returns a warning if there are more than 24 hours between the date of the letter and its signature. Subject and date are not
 * signed, so an old letter could be sent again with new ones.
 */
export function signingDayWarning({
  Date: sent,
  signingTime,
}: {
  readonly Date?: DateOrIso | null;
  readonly signingTime?: DateOrIso;
}): string | undefined {
  const distance = new Date(sent ?? '').getTime() - new Date(signingTime ?? '').getTime();
  return Math.abs(distance) > ONE_DAY
    ? `Текст письма подписан в другой день: ${longDate(signingTime)}`
    : undefined;
}

const wordsOf = (text: string): readonly string[] => foldText(text).match(/[\p{L}\p{M}]+/gu) ?? [];

/** Lines of a certificate with the name of its owner: common name, surname and given names, but not position or organisation. */
const NAME = /^(?:CN|SN|G)=/;

/**
 * Whether the sender uses the name in the certificate. A signer could use their own address with a false name, and readers see
 * only the name.
 */
function isOwnerNamed(from: string | null | undefined, certificate: PkiItem): boolean {
  if (certificateEmails(certificate).length === 0) return false;
  const [author = '', ...others] = authorsOf(from ?? '');
  const { name, email } = parseRecipient(author);
  if (!email.includes('@') || others.length > 0) return false;
  if (name.toLowerCase() === email.toLowerCase()) return true;
  const owner = (certificate.subjectName ?? '')
    .split(/\r?\n/)
    .flatMap((line) => (NAME.test(line) ? wordsOf(line.replace(NAME, '')) : []));
  const words = wordsOf(name);
  return words.length > 0 && words.every((word) => owner.includes(word));
}

function certificateTroubles(
  { status, reason, isUnproven, notAfter, subjectFriendlyName }: PkiItem,
  isAlone: boolean,
): readonly string[] {
  if (isUnproven) return [reason ?? 'Не удалось узнать, не отозван ли сертификат'];
  const distrust = `Нет доверия к сертификату подписи${isAlone ? '.' : `: ${subjectFriendlyName}`}`;
  if (!status && reason) return [distrust, reason];
  return [
    ...(status ? [] : [distrust, 'Не установлен корневой сертификат.']),
    ...(notAfter && isPast(notAfter) ? ['Истек срок действия сертификата подписи.'] : []),
  ];
}
