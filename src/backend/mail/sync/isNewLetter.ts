import { FolderFlag } from '../../../constants';

/** What of a folder tells whether a letter has just come. */
export interface Watched {
  readonly folderFlags: number;
  /** Letters up to this number were there before the last synchronisation. */
  readonly lastUid: number;
}

const { FolderFlagInbox, FolderFlagSentMail, FolderFlagDrafts, FolderFlagTrash, FolderFlagSpam } = FolderFlag;
const OWN_OR_UNWANTED = FolderFlagSentMail | FolderFlagDrafts | FolderFlagTrash | FolderFlagSpam;

const WEEK_MS = 7 * 24 * 3_600_000;

/**
 * Whether rules may answer and forward a letter. Nobody expects it of old ones that are only fetched now, nor of drafts. What
 * has no number on its server can only be judged by its date.
 */
export function isNewLetter(
  { folderFlags, lastUid }: Watched,
  UID: number | null | undefined,
  date: Date | undefined,
): boolean {
  if (!(folderFlags & FolderFlagInbox) && folderFlags & OWN_OR_UNWANTED) return false;
  if (UID && (lastUid === 0 || UID <= lastUid)) return false;
  return !date || date.getTime() > Date.now() - WEEK_MS;
}
