import { requestMain } from '../../store/requests/requestMain';
import type { AppThunk } from '../../store/state';
import { telling } from '../../store/user/telling';
import type { MailMessage } from '../../types/mailMessage';
import type { PrintedMail } from '../../types/fileRequests';
import { cleanLetter } from './cleanLetter';
import { dressLetter } from './letterPage';

export type PrintableLetter = Pick<MailMessage, 'id' | 'Subject' | 'content' | 'Date' | 'From' | 'To'>;

const asPrinted = ({ id, Subject, content, Date, From, To }: PrintableLetter): PrintedMail => ({
  subject: Subject ?? '',
  htmlContent: `<!DOCTYPE html>${dressLetter(cleanLetter(content ?? '', id)).outerHTML}`,
  date: Date ?? '',
  from: From ?? '',
  to: To ?? [],
});

/** Shows letters as they look on paper, in the order given; a failure is told in the tab. */
export const printLetters = (route: string, letters: readonly PrintableLetter[]): AppThunk<Promise<void>> =>
  telling(route, () => requestMain('printMail', letters.map(asPrinted)));
