import { ONE_DAY } from '../../constants/time';
import type { Moment } from '../../types/fileInfo';
import type { LetterSigner, MailMessage } from '../../types/mailMessage';
import type { PkiItem } from '../../types/pkiItem';
import { authorsOf, getEmail, personIn, withLatinDomain } from './addresses';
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
  /** Sentences that tell why. */
  readonly reasons: readonly string[];
  /**
   * What whoever reads the letter has to see at once, although its signature holds: somebody else than its sender has signed it,
   * or on another day.
   */
  readonly warning?: string;
  /** Who has signed, unless it is plain that the sender whom the letter names is the only one. */
  readonly signer?: string;
}

/** All who have signed a letter together. */
export const signersOf = (certificate: LetterSigner | undefined): readonly PkiItem[] =>
  certificate ? [certificate, ...(certificate.cosigners ?? [])] : [];

/** One whose certificate cannot be relied on, whether anything speaks against it or nobody can tell. */
export function doubtedSigner(certificate: LetterSigner | undefined): PkiItem | undefined {
  const doubted = signersOf(certificate).filter(({ status }) => !status);
  return doubted.find(({ isUnproven }) => !isUnproven) ?? doubted[0];
}

/** Who has signed, for whoever has to compare that with the sender himself. */
export const signerInWords = ({ signer }: LetterVerdict): string | undefined =>
  signer && `Подписано: ${signer}`;

/** Why nobody may rely on a letter, for whoever opens it. */
export const badInWords = ({ text, reasons: [reason] }: LetterVerdict): string =>
  reason ? `${text}. ${reason}` : text;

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

  const signers = signersOf(certificate);
  const names = [...new Set(signers.map(({ subjectFriendlyName }) => subjectFriendlyName))];
  const doubted = doubtedSigner(certificate);
  const isAlone = names.length < 2;
  const stranger = otherAddress(From, certificate);
  const warning = stranger ?? otherDay(letter);
  const reasons = [
    // Without the certificate nobody can say that.
    ...(verifyStatus || !certificate ? [] : ['Письмо было изменено или подпись не соответствует письму']),
    ...(certificate ? certificateTroubles(doubted ?? certificate, isAlone) : ['Сертификат не указан']),
    ...(isAlone ? [] : [`Подписано: ${names.join(', ')}`]),
    ...(warning ? [warning] : []),
  ];
  // A right signature comes with its certificate: that could not be stored.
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

const comparable = (email: string): string => withLatinDomain(email.trim()).toLowerCase();

/** RFC 8550, 3: whoever has a certificate can sign in another's name, so that the reader has to see whose it is. */
export function otherAddress(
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

/** What a certificate calls its owner: common name, surname and given names, but neither his post nor his firm. */
const NAME = /^(?:CN|SN|G)=/;

/** The address can be the signer's own beside a name that he has made up, and the name is what readers see. */
function isOwnerNamed(from: string | null | undefined, certificate: PkiItem): boolean {
  if (certificateEmails(certificate).length === 0) return false;
  const [author = '', ...others] = authorsOf(from ?? '');
  const { name, email } = personIn(author);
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
