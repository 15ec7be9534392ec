import { openSealed } from '../../store/mail/letters/openSealed';
import { requestMain } from '../../store/requests/requestMain';
import type { AppThunk } from '../../store/state';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { MailMessage } from '../../types/mailMessage';
import type { PrintedMail } from '../../types/fileRequests';
import { cleanLetter } from './cleanLetter';
import { dressLetter } from './letterPage';

const asPrinted = ({ id, Subject, content, Date, From, To }: MailMessage): PrintedMail => ({
  subject: Subject ?? '',
  htmlContent: `<!DOCTYPE html>${dressLetter(cleanLetter(content ?? '', id)).outerHTML}`,
  date: Date ?? '',
  from: From ?? '',
  to: To ?? [],
});

/** Shows letters as they look on paper, in the order given; a failure is told in the tab. */
export const printLetters = (route: string, letters: readonly MailMessage[]): AppThunk<Promise<void>> =>
  withFailureNotice(route, async () => {
    // Of a conversation only the unfolded ones have been opened.
    const opened = await Promise.all(letters.map(openSealed));
    await requestMain('printMail', opened.map(asPrinted));
  });
