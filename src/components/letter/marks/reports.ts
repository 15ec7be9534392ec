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

/**
 * A person in a `ReportSection`. `time` is that of the receipt that the section is about; undefined if the person has not sent
 * it.
 */
export interface ReportEntry {
  readonly email: string;
  readonly time?: string;
}

export interface ReportSection {
  readonly title: string;
  readonly entries: readonly ReportEntry[];
}

/** Parses stored receipts, separated by "; ": "<anna@office.ru>:Mon, 01 Jan 2024 10:00:00 GMT". */
const entriesOf = (reports?: string | null): readonly ReportEntry[] =>
  (reports || undefined)
    ?.split('; ')
    .map((entry) => ({ email: getEmail(entry), time: entry.slice(entry.indexOf(':') + 1) })) ?? [];

// The list is joined first, because names with a comma were split into two entries.
const addressesIn = (list: readonly string[] = []): string[] =>
  splitAddresses(list.join(', ')).map((entry) => getEmail(entry).toLowerCase());

const recipientsOf = ({ To = [], Cc, Bcc }: Reported): readonly string[] =>
  [To, Cc, Bcc].flatMap(addressesIn);

export const recipientCount = (letter: Reported): number => recipientsOf(letter).length;

/** Whether a receipt comes from a recipient of the letter. Other people who have read it can send one, too. */
export const isFromRecipient = (letter: Reported, { email }: ReportEntry): boolean =>
  recipientsOf(letter).includes(email.toLowerCase());

/** Returns whether all recipients have sent the requested receipt. If both kinds were requested, only read receipts count. */
export function reportState(letter: Reported): { readonly isRead: boolean; readonly isComplete: boolean } {
  const isRead = letter.enableReadReport;
  const reports = entriesOf(isRead ? letter.recipientsOfReadReport : letter.recipientsOfDeliveryReport);
  // A receipt may come from an address to which the letter was not sent. It counts for no recipient.
  const reported = new Set(reports.map(({ email }) => email.toLowerCase()));
  return { isRead, isComplete: recipientsOf(letter).every((email) => reported.has(email)) };
}

/**
 * Groups people by their receipts: not delivered, delivered but not read, read. Each is in one group only. Recipients in `Cc` and
 * `Bcc` are listed only if they have sent a receipt.
 */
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
