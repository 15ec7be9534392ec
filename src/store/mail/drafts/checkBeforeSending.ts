import { getEmail, hasValidAddress } from '../../../shared/mail/addresses';
import { someNames } from '../../../shared/text/someNames';
import { withFullStop } from '../../../shared/text/withFullStop';
import type { PkiItem } from '../../../types/pkiItem';
import type { Agreement } from '../../requests/agreements';
import type { AppThunk, RootState } from '../../state';
import { selectIsProviderMissing } from '../../user/selectors';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { whyNotToSign } from '../../certificates/checkCertificates';
import type { MessageDraft } from '../messagesState';
import { type EncryptedFor, resolveRecipientCertificates } from './recipientCertificates';
import { certificateOfAccount, recipientsOf } from './recipients';

export type QuestionKind =
  'provider' | 'otherCertificates' | 'noPersonCert' | 'personCertStatus' | 'notForSender' | 'isEmpty';

/** A question that the user must answer before the letter is sent. */
export interface SendQuestion {
  readonly question: QuestionKind;
  /** JSON of what the question is about. With another sender, recipient or certificate, it is asked again. */
  readonly subject: string;
  /** Texts shown with the question, such as the reasons why a certificate is not valid. */
  readonly details: readonly string[];
  /** Stored if the user agrees, so that the question is not asked again for the next letter. */
  readonly agreements?: readonly Agreement[];
}

/** The `subject` of each question that the user has agreed to. */
export type Answers = Readonly<Partial<Record<QuestionKind, string>>>;

/** Several contacts have the address of a recipient: the user has to choose the one that the letter is encrypted for. */
export interface RecipientChoice {
  /** The recipient as written in the letter. */
  readonly recipient: string;
  readonly candidates: readonly string[];
}

export type Obstacle =
  | { readonly notice: string; readonly advice?: string; readonly isForNobody?: boolean }
  | SendQuestion
  | RecipientChoice;

/** Explains missing certificates: documents can be encrypted for any certificate, letters only for those of contacts. */
export const MISSING_CERTIFICATE_ADVICE =
  'Сертификаты получателей берутся из их карточек в разделе «Контакты». Без них письмо можно отправить, если отключить шифрование в настройке «Безопасность».';

const plural = (list: readonly unknown[], ending: string): string => (list.length > 1 ? ending : '');

function badAddresses(recipients: readonly string[]): string | undefined {
  const bad = recipients.filter((entry) => !hasValidAddress(entry)).map(getEmail);
  if (bad.length === 0) return undefined;
  const names = bad.join(', ');
  return `Адрес${plural(bad, 'а')} ${names} не распознан${plural(bad, 'ы')}. Проверьте правильность ввода адреса.`;
}

/** Maximum number of names in an error message, because a letter can have thousands of recipients. */
const MOST_NAMED = 50;

/** Formats `"Анна" <anna@office>` as "Анна (anna@office)". */
const inWords = (recipient: string): string =>
  recipient.replaceAll('"', '').replace('<', '(').replace('>', ')');

/** Results of the checks that run after the user has pressed "Отправить". */
export interface Checked {
  /**
   * Why the certificate of the account is not valid for signing. Undefined if it is valid or missing, or if the letter is not
   * signed.
   */
  readonly signerFault?: string;
  readonly encryptedFor: readonly EncryptedFor[];
}

const signerOf = (
  state: RootState,
  { sign, message }: MessageDraft,
): { readonly certificate?: PkiItem; readonly isMissing: boolean } => {
  const { certificate } = selectAccount(state, message.profileId)?.mailAccountSafetyParams ?? {};
  return sign ? { certificate, isMissing: !certificate?.hash } : { isMissing: false };
};

export const checkCertificatesOf =
  (index: string): AppThunk<Promise<Checked>> =>
  async (dispatch, getState) => {
    const draft = getState().messages.messageDrafts[index];
    const { certificate } = draft ? signerOf(getState(), draft) : {};
    const [signerFault, encryptedFor] = await Promise.all([
      certificate?.hash ? dispatch(whyNotToSign(certificate)) : undefined,
      dispatch(resolveRecipientCertificates(index)),
    ]);
    return { signerFault, encryptedFor };
  };

/** Recipients of an encrypted letter who have no certificate to encrypt for. */
export const lackingCertificates = (
  { encrypt, message }: MessageDraft,
  encryptedFor: readonly EncryptedFor[],
): readonly string[] => {
  const able = new Set(
    encryptedFor.filter(({ certificates }) => certificates.length > 0).map(({ recipient }) => recipient),
  );
  return encrypt ? recipientsOf({ message }).filter((recipient) => !able.has(recipient)) : [];
};

export function noticeOfLacking(
  lacking: readonly string[],
  encryptedFor: readonly EncryptedFor[],
  lacksOwn = false,
): string {
  const names = someNames(lacking.map(inWords), MOST_NAMED);
  const own = lacksOwn ? 'личного сертификата и ' : '';
  const faults = encryptedFor.flatMap(({ recipient, fault }) =>
    fault && lacking.includes(recipient) ? `${inWords(recipient)}: ${withFullStop(fault)}` : [],
  );
  return [
    `Один или несколько сертификатов отсутствуют. Проверьте наличие ${own} сертификатов у получателей: ${names} и повторите отправку письма.`,
    ...faults.slice(0, MOST_NAMED),
  ].join('\n');
}

/**
 * Whether the sender could not read the sent letter: the account is set to encrypt for itself, too, but has no certificate for
 * that.
 */
const isLostToSender = (state: RootState, { message }: MessageDraft): boolean => {
  const account = selectAccount(state, message.profileId);
  return (
    Boolean(account?.mailAccountSafetyParams.encryptOutgoingForMyself) &&
    certificateOfAccount(state, account).length === 0
  );
};

const ask = (
  question: QuestionKind,
  subject: readonly unknown[] = [],
  details: readonly string[] = [],
): SendQuestion => ({ question, subject: JSON.stringify(subject), details });

export const EMPTY_LETTER = ask('isEmpty');

/** Returns the first error or question that keeps a letter from being sent, or undefined if there is none. */
export function checkBeforeSending(
  state: RootState,
  index: string,
  answers: Answers,
  { signerFault, encryptedFor }: Checked,
): Obstacle | undefined {
  const draft = state.messages.messageDrafts[index];
  if (!draft) return undefined;
  const { message, sign, encrypt } = draft;
  if (selectIsProviderMissing(state) && (sign || encrypt)) return ask('provider');
  if (!selectAccount(state, message.profileId)) return { notice: 'Почтовый аккаунт отсутствует' };
  const recipients = recipientsOf(draft);
  if (recipients.length === 0)
    return {
      notice: 'Укажите получателей письма в полях Кому, Копия или Скрытая копия',
      isForNobody: true,
    };
  const bad = badAddresses(recipients);
  if (bad) return { notice: bad };

  const { certificate, isMissing } = signerOf(state, draft);
  const shared = encryptedFor.find(({ candidates }) => candidates);
  if (encrypt && shared?.candidates) return { recipient: shared.recipient, candidates: shared.candidates };
  const lacking = lackingCertificates(draft, encryptedFor);
  if (lacking.length > 0)
    return { notice: noticeOfLacking(lacking, encryptedFor, isMissing), advice: MISSING_CERTIFICATE_ADVICE };

  // Pictures shown in the text do not count as attachments.
  const hasFiles = state.messages.attachedFiles[index]?.some(({ contentId }) => !contentId);
  const isEmpty = !message.preview.trim() && !message.Subject && !hasFiles;
  const doubts = encryptedFor.flatMap(({ doubt }) => doubt ?? []);
  const agreements = doubts.map(({ agreement }) => agreement);
  const questions = [
    doubts.length > 0 && {
      ...ask(
        'otherCertificates',
        agreements,
        doubts.map(({ text }) => text),
      ),
      agreements,
    },
    isMissing && ask('noPersonCert', [message.profileId]),
    signerFault !== undefined &&
      ask('personCertStatus', [certificate?.hash, signerFault], signerFault ? [signerFault] : []),
    encrypt && isLostToSender(state, draft) && ask('notForSender', [message.profileId]),
    isEmpty && EMPTY_LETTER,
  ].filter((one) => one !== false);
  return questions.find(({ question, subject }) => answers[question] !== subject);
}
