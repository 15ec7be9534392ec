import { MessageFlag, NOT_IN_ALL_MAIL } from '../../../../constants';
import type { NewLetterInfo } from '../../../../types/mailResults';
import { dataBase } from '../../../singletons';

/** A letter that has just been fetched, with its sender and subject. */
export interface Arrival extends NewLetterInfo {
  readonly previewId: number;
}

/**
 * Returns the letters to announce to the user after a sync. Leaves out letters that the user, a rule or another program has
 * marked as read since.
 */
export function unreadArrivals(letters: readonly Arrival[]): NewLetterInfo[] {
  const arrived = new Set(letters.map(({ previewId }) => previewId));
  // On servers with labels, a letter appears in several folders. Announce only its first copy, and none if the letter was here
  // before.
  const told = new Set(
    dataBase.getCopies([...arrived]).flatMap(({ id, copyOf }) => {
      const isOlder = !arrived.has(id) && !isWithoutNews(id);
      return isOlder || (arrived.has(id) && id < copyOf) ? copyOf : [];
    }),
  );
  return letters.flatMap(({ previewId, ...info }) => {
    const flags = dataBase.getPreviewFlags(previewId) ?? MessageFlag.MessageFlagSeen;
    const isRead = (flags & MessageFlag.MessageFlagSeen) !== 0;
    return isRead || told.has(previewId) || isWithoutNews(previewId) ? [] : info;
  });
}

/** Letters in folders such as Sent, Trash and Spam are not announced. */
const isWithoutNews = (previewId: number): boolean =>
  (dataBase.getMessageFolderFlags(previewId) & NOT_IN_ALL_MAIL) !== 0;
