import { getEmail, isRecipient } from '../../../shared/addresses';
import type { AppThunk, RootState } from '../../state';
import { selectIsProviderMissing } from '../../user/selectors';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { maySignNow } from '../../certificates/checkCertificates';
import { PRESENT_KEYS } from '../../certificates/lists';
import { certificatesOf, recipientsOf } from './recipients';

/** What the user has been asked about a letter, and has agreed to. */
export interface Answers {
  readonly noPersonCert?: boolean;
  readonly personCertStatus?: boolean;
  readonly isEmpty?: boolean;
}

export type Obstacle =
  | { readonly notice: string }
  | { readonly question: 'provider' | 'noPersonCert' | 'personCertStatus' | 'isEmpty' };

const plural = (list: readonly unknown[], ending: string): string => (list.length > 1 ? ending : '');

function badAddresses(recipients: readonly string[]): string | undefined {
  const bad = recipients.filter((entry) => !isRecipient(entry)).map(getEmail);
  if (bad.length === 0) return undefined;
  const names = bad.join(', ');
  return `Адрес${plural(bad, 'а')} ${names} не распознан${plural(bad, 'ы')}. Проверьте правильность ввода адреса.`;
}

/** "Анна (anna@office)" */
const inWords = (recipient: string): string =>
  recipient.replaceAll('"', '').replace('<', '(').replace('>', ')');

/** Whether the certificate that a letter is to be signed with is valid at this moment. */
export const isSignerValidNow =
  (index: string): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { sign, message } = getState().messages.messageDrafts[index] ?? {};
    const account = message && selectAccount(getState(), message.profileId);
    const { certificate } = account?.mailAccountSafetyParams ?? {};
    return !sign || !certificate?.hash || dispatch(maySignNow(certificate));
  };

/** What keeps a letter from being sent; nothing when it can go. */
export function checkBeforeSending(
  state: RootState,
  index: string,
  answers: Answers,
  isSignerValid: boolean,
): Obstacle | undefined {
  const draft = state.messages.messageDrafts[index];
  if (!draft) return undefined;
  const { message, sign, encrypt } = draft;
  if (selectIsProviderMissing(state) && (sign || encrypt)) return { question: 'provider' };
  const account = selectAccount(state, message.profileId);
  if (!account) return { notice: 'Почтовый аккаунт отсутствует' };
  const recipients = recipientsOf(draft);
  if (recipients.length === 0)
    return { notice: 'Укажите получателей письма в полях Кому, Копия или Скрытая копия' };
  const bad = badAddresses(recipients);
  if (bad) return { notice: bad };

  const { certificate } = account.mailAccountSafetyParams;
  const hasOwn = Boolean(certificate?.hash);
  if (encrypt) {
    const lacking = certificatesOf(state, draft).filter(
      ({ certificates }) =>
        certificates.length === 0 ||
        !certificates.every(({ publicKeyAlgorithm = '' }) => PRESENT_KEYS.includes(publicKeyAlgorithm)),
    );
    const names = lacking.map(({ recipient }) => inWords(recipient)).join(', ');
    const own = sign && !hasOwn ? 'личного сертификата и ' : '';
    if (names)
      return {
        notice: `Один или несколько сертификатов отсутствуют. Проверьте наличие ${own} сертификатов у получателей: ${names} и повторите отправку письма.`,
      };
  }
  if (sign && !hasOwn && !answers.noPersonCert) return { question: 'noPersonCert' };
  if (sign && hasOwn && !isSignerValid && !answers.personCertStatus) return { question: 'personCertStatus' };
  // Pictures of texts are no files.
  const hasFiles = state.messages.attachedFiles[index]?.some(({ contentId }) => !contentId);
  const isEmpty = !message.preview.trim() && !message.Subject && !hasFiles;
  return isEmpty && !answers.isEmpty ? { question: 'isEmpty' } : undefined;
}
