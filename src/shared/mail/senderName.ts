import { authorsOf, personIn } from './addresses';
import { showDirectionMarks } from '../text/showDirectionMarks';

/** Who has written a letter, as it may be shown. */
export const senderName = (from: string | null): string =>
  showDirectionMarks(
    authorsOf(from)
      .map((author) => personIn(author).shown)
      .join(', '),
  );
