import { MessageFlag, NOT_IN_ALL_MAIL } from '../../../../constants';
import type { RecievedInfo } from '../../../../types/mailResults';
import { dataBase } from '../../../singletons';

/** A letter that has come, and who has written it about what. */
export interface Arrival extends RecievedInfo {
  readonly previewId: number;
}

/** What the user is told of at the end of a run: by then a rule, another program or he himself may have read letters. */
export function unreadArrivals(letters: readonly Arrival[]): RecievedInfo[] {
  const arrived = new Set(letters.map(({ previewId }) => previewId));
  // With labels a letter comes into several folders: of these the first tells of it, unless it was here before.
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

/** Nobody waits for letters in such folders. */
const isWithoutNews = (previewId: number): boolean =>
  (dataBase.getMessageFolderFlags(previewId) & NOT_IN_ALL_MAIL) !== 0;
