/*
 * Turns the letters reported by one or more syncs into at most two desktop notices, one for read
 * receipts and one for ordinary letters. The arrivals of all results are joined first, so a batch
 * from several accounts gives one pair of notices. The main process shows them.
 */
import { senderName } from '../../../shared/mail/senderName';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import type { MailSyncResult, NewLetterInfo } from '../../../types/mailResults';
import { requestMain } from '../../requests/requestMain';

const MOST_LISTED = 3;
const RECEIPT = 'Подтверждение прочтения';

const listed = (letters: readonly NewLetterInfo[]): string =>
  letters.map(({ subject, from }) => `${showDirectionMarks(subject)} - ${senderName(from)}`).join('\n');

/** Failures are only logged, because some desktops cannot show notifications. */
const show = (title: string, letters: readonly NewLetterInfo[]): void => {
  requestMain('showDesktopNotice', { title, text: listed(letters) }).catch(console.error);
};

/** Shows desktop notifications, which the user sees even if the window is hidden. */
export function notifyNewLetters(results: readonly Partial<MailSyncResult>[]): void {
  const news = results.flatMap(({ recievedInfo = [] }) => recievedInfo);
  // The title counts the whole batch, but the text lists only part of it. For a receipt followed
  // by letters A, B, C and D, the title says 4 and the text names A and B.
  const count = news.filter(({ subject }) => subject !== RECEIPT).length;
  const first = news.slice(0, MOST_LISTED);
  const receipts = first.filter(({ subject }) => subject === RECEIPT);
  const letters = first.filter((one) => !receipts.includes(one));
  if (receipts.length > 0) show('Подтверждение о прочтении', receipts);
  if (letters.length > 0) show(`Новых писем: ${count}`, letters);
}
