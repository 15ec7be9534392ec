/*
 * Shows the new letters of a batch of syncs through the `Notification` API, with read receipts in
 * a notice of their own. Receipts are recognised by their exact subject.
 */
import type { MailSyncResult, RecievedInfo } from '../../../types/mailResults';

const MOST_LISTED = 3;
const RECEIPT = 'Подтверждение прочтения';

const listed = (letters: readonly RecievedInfo[]): string =>
  letters.map(({ subject, from }) => `${subject} - ${from}`).join('\n');

/** On the desktop, where the user sees it also while the window is hidden. */
export function tellNewLetters(results: readonly Partial<MailSyncResult>[]): void {
  const news = results.flatMap(({ recievedInfo = [] }) => recievedInfo);
  const count = news.filter(({ subject }) => subject !== RECEIPT).length;
  const first = news.slice(0, MOST_LISTED);
  const receipts = first.filter(({ subject }) => subject === RECEIPT);
  // `includes` compares objects, not subjects, so `receipts` and `letters` split `first` without
  // overlap. An empty part shows no notice.
  const letters = first.filter((one) => !receipts.includes(one));
  if (receipts.length > 0) new Notification('Подтверждение о прочтении', { body: listed(receipts) });
  if (letters.length > 0) new Notification(`Новых писем: ${count}`, { body: listed(letters) });
}
