import { authorsOf, parseRecipient } from './addresses';
import { showDirectionMarks } from '../text/showDirectionMarks';

/** Returns the authors of a letter as a text that is safe to show. */
export const senderName = (from: string | null): string =>
  showDirectionMarks(
    authorsOf(from)
      .map((author) => parseRecipient(author).shown)
      .join(', '),
  );
