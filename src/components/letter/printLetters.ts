import { decryptLetter } from '../../store/mail/letters/decryptLetter';
import { requestMain } from '../../store/requests/requestMain';
import type { AppThunk } from '../../store/state';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { MailMessage } from '../../types/mailMessage';
import type { PrintedMail } from '../../types/fileRequests';
import { cleanLetter } from './cleanLetter';
import { addDefaultStyles } from './letterPage';

const asPrinted = ({ id, Subject, content, Date, From, To }: MailMessage): PrintedMail => ({
  subject: Subject ?? '',
  htmlContent: `<!DOCTYPE html>${addDefaultStyles(cleanLetter(content ?? '', id)).outerHTML}`,
  date: Date ?? '',
  from: From ?? '',
  to: To ?? [],
});

/** Opens a print preview of the letters, in the given order. Errors are shown in the tab `route`. */
export const printLetters = (route: string, letters: readonly MailMessage[]): AppThunk<Promise<void>> =>
  withFailureNotice(route, async () => {
    // Decrypt letters that the user has not expanded in the conversation.
    const opened = await Promise.all(letters.map(decryptLetter));
    await requestMain('printMail', opened.map(asPrinted));
  });
