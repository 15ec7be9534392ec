import { getEmail, exposeLookalikeDomains } from '../../../shared/mail/addresses';
import type { MailMessage } from '../../../types/mailMessage';

interface Recipients {
  readonly To: readonly string[];
  readonly Cc: readonly string[];
  readonly Bcc: readonly string[];
}

const recipientsOf = ({ To = [], Cc, Bcc }: MailMessage): Recipients => {
  const given = (list: readonly string[]): readonly string[] => list.filter(Boolean);
  return { To: given(To), Cc: given(Cc), Bcc: given(Bcc) };
};

export const allRecipients = (letter: MailMessage): readonly string[] =>
  Object.values(recipientsOf(letter)).flat();

/** Whether an address belongs to the user. Always false in letters that the user has written, so that "Вам" is not used there. */
type IsUser = (email: string) => boolean;

const named = (email: string, isUser: IsUser): string =>
  isUser(email) ? `Вам(${email})` : exposeLookalikeDomains(email);

/** Returns "Вам и ещё 2", or "anna@office.ru и ещё 2" if the user is not among the recipients. */
export function recipientsInShort(letter: MailMessage, isUser: IsUser): string {
  const all = allRecipients(letter).map(getEmail);
  const [first = '', ...others] = all;
  if (others.length === 0) return named(first, isUser);
  return `${all.some(isUser) ? 'Вам' : exposeLookalikeDomains(first)} и ещё ${others.length}`;
}

/** Returns labels with addresses: "Кому" with those in `To`, "Копия" with those in `Cc`, and so on. */
export function recipientsInFull(
  letter: MailMessage,
  isUser: IsUser,
): readonly (readonly [string, string])[] {
  const { To, Cc, Bcc } = recipientsOf(letter);
  const listed = (entries: readonly string[]): string =>
    entries.map((entry) => named(getEmail(entry), isUser)).join(', ');
  return (
    [
      ['Кому', listed(To)],
      ['Копия', listed(Cc)],
      ['Скрытая копия', listed(Bcc)],
    ] as const
  ).filter(([, text]) => text);
}
