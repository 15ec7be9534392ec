import { getEmail, personIn } from '../../../shared/addresses';
import { showDirectionMarks } from '../../../shared/showDirectionMarks';
import type { MailMessage } from '../../../types/mailMessage';

export const senderName = (from: string | null): string => showDirectionMarks(personIn(from ?? '').shown);

const listed = (entries: readonly string[]): string => entries.map(getEmail).join(', ');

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

/** "Вам и ещё 2"; of letters that the user has written himself the first address. */
export function recipientsInShort(letter: MailMessage, isOwn: boolean): string {
  const [first = '', ...others] = allRecipients(letter).map(getEmail);
  if (others.length > 0) return `${isOwn ? first : 'Вам'} и ещё ${others.length}`;
  return isOwn || !first ? first : `Вам(${first})`;
}

/** Each kind of recipients under its name. */
export function recipientsInFull(
  letter: MailMessage,
  isOwn: boolean,
): readonly (readonly [string, string])[] {
  const { To, Cc, Bcc } = recipientsOf(letter);
  const [first = '', ...others] = To.map(getEmail);
  const to = isOwn || !first ? listed(To) : [`Вам(${first})`, ...others].join(', ');
  return (
    [
      ['Кому', to],
      ['Копия', listed(Cc)],
      ['Скрытая копия', listed(Bcc)],
    ] as const
  ).filter(([, text]) => text);
}
