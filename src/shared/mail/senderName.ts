import { authorsOf, parseRecipient } from './addresses';
import { showDirectionMarks } from '../text/showDirectionMarks';

/**
 * Returns the authors of a letter as text for the window. Lookalike domains, false addresses in names, and invisible characters
 * that reverse text are made visible.
 */
export const senderName = (from: string | null): string =>
  showDirectionMarks(
    authorsOf(from)
      .map((author) => parseRecipient(author).shown)
      .join(', '),
  );
