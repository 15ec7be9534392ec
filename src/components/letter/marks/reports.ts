import { getEmail, splitAddresses } from '../../../shared/mail/addresses';
import type { MailMessage } from '../../../types/mailMessage';

type Reported = Pick<
  MailMessage,
  | 'To'
  | 'Cc'
  | 'Bcc'
  | 'enableDeliveryReport'
  | 'enableReadReport'
  | 'recipientsOfDeliveryReport'
  | 'recipientsOfReadReport'
>;

/** What one recipient has reported, or has not. */
export interface ReportEntry {
  readonly email: string;
  readonly time?: string;
}

export interface ReportSection {
  readonly title: string;
  readonly entries: readonly ReportEntry[];
}

/** "<anna@office.ru>:Mon, 01 Jan 2024 10:00:00 GMT", one after the other with "; " between them. */
const entriesOf = (reports?: string | null): readonly ReportEntry[] =>
  (reports || undefined)
    ?.split('; ')
    .map((entry) => ({ email: getEmail(entry), time: entry.slice(entry.indexOf(':') + 1) })) ?? [];

// Commas in names have cut them in two.
const addressesIn = (list: readonly string[] = []): string[] =>
  splitAddresses(list.join(', ')).map((entry) => getEmail(entry).toLowerCase());

const recipientsOf = ({ To = [], Cc, Bcc }: Reported): readonly string[] =>
  [To, Cc, Bcc].flatMap(addressesIn);

export const recipientCount = (letter: Reported): number => recipientsOf(letter).length;

/** The only recipient has reported himself: then nobody has to be named. */
export const isFromRecipient = (letter: Reported, { email }: ReportEntry): boolean =>
  recipientsOf(letter).includes(email.toLowerCase());

/** Whether all have answered the report that the letter asks for; that it was read says more than that it has arrived. */
export function reportState(letter: Reported): { readonly isRead: boolean; readonly isComplete: boolean } {
  const isRead = letter.enableReadReport;
  const reports = entriesOf(isRead ? letter.recipientsOfReadReport : letter.recipientsOfDeliveryReport);
  // Somebody else may have read it: he answers for nobody.
  const reported = new Set(reports.map(({ email }) => email.toLowerCase()));
  return { isRead, isComplete: recipientsOf(letter).every((email) => reported.has(email)) };
}

/** Each recipient stands in one section: the letter has not reached him, he has not read it, or he has. */
export function reportSections(letter: Reported): readonly ReportSection[] {
  const { enableDeliveryReport, enableReadReport } = letter;
  const delivered = enableDeliveryReport ? entriesOf(letter.recipientsOfDeliveryReport) : [];
  const read = enableReadReport ? entriesOf(letter.recipientsOfReadReport) : [];
  const isIn = (reports: readonly ReportEntry[], email: string) => reports.some((one) => one.email === email);
  const silent = addressesIn(letter.To).filter((email) => !isIn(delivered, email) && !isIn(read, email));
  const unread = delivered.filter(({ email }) => !isIn(read, email));
  const withoutTime = (emails: readonly string[]) => emails.map((email) => ({ email }));
  const sections = [
    { title: enableDeliveryReport ? 'Не доставлено' : 'Не прочитано', entries: withoutTime(silent) },
    enableReadReport
      ? { title: 'Не прочитано', entries: withoutTime(unread.map(({ email }) => email)) }
      : { title: 'Доставлено', entries: unread },
    { title: 'Прочитано', entries: read },
  ];
  return sections.filter(({ entries }) => entries.length > 0);
}
