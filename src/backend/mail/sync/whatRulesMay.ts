import { FolderFlag } from '../../../constants';
import { SHOWING_AGAIN } from '../../database/lists/repeated';

/** What of a folder tells whether a letter has just come. */
export interface Watched {
  readonly folderFlags: number;
  /** Letters up to this number were there before the last synchronisation. */
  readonly lastUid: number;
}

/** "sort" stands for all but writing letters. */
export type RulesMay = 'nothing' | 'sort' | 'write';

const WEEK_MS = 7 * 24 * 3_600_000;

/**
 * What the rules of an account may do with a letter that was stored. Nobody expects answers to old ones that are only fetched
 * now; outside of the inbox these stay where the user has put them, such as in a folder that has got another name. What has no
 * number on its server can only be judged by its date.
 */
export function whatRulesMay(
  { folderFlags, lastUid }: Watched,
  UID: number | null | undefined,
  date: Date | undefined,
): RulesMay {
  // A rule would take the user's own letters for received ones.
  if (folderFlags & SHOWING_AGAIN) return 'nothing';
  if (UID && (lastUid === 0 || UID <= lastUid))
    return folderFlags & FolderFlag.FolderFlagInbox ? 'sort' : 'nothing';
  return !date || date.getTime() > Date.now() - WEEK_MS ? 'write' : 'sort';
}
