import { dateOf } from '../../../../../platform/mail/mime/dateOf';
import { FolderFlag } from '../../../../constants';
import { SHOWING_AGAIN } from '../../../database/lists/repeated';
import { dataBase } from '../../../singletons';

/** What of a folder tells whether a letter has just come. */
export interface Watched {
  readonly folderFlags: number;
  /** Letters up to this number were there before the last synchronisation; 0 when there was none. */
  readonly lastUid: number;
}

/** The last number of a folder that was found empty: whatever comes there is new. */
const NONE_YET = -1;

export function watchedFolder(accountId: number, folderId: number): Watched {
  const lastUid = dataBase.messageGetLastUpdatedMessageId(accountId, folderId);
  const wasEmpty = lastUid === 0 && dataBase.messageGetModSeq(accountId, folderId) > 0n;
  return { folderFlags: dataBase.getFolderFlags(folderId), lastUid: wasEmpty ? NONE_YET : lastUid };
}

/**
 * When a letter has come, by the fields of its header: scanners have clocks that say 2010. Nothing when neither its sender nor
 * a server has dated it.
 */
export function arrivalDate(valueOf: (field: string) => string): Date | undefined {
  // The topmost is the last server's, and its date follows all else.
  const dates = [dateOf(valueOf('date')), dateOf(valueOf('received').split(';').at(-1)!)];
  const [newest] = dates.filter((date) => date !== undefined).sort((one, other) => +other - +one);
  return newest;
}

/** "sort" stands for all but writing letters. */
export type RulesMay = 'nothing' | 'sort' | 'write';

const WEEK_MS = 7 * 24 * 3_600_000;

/**
 * What the rules of an account may do with a letter that was stored. Nobody expects answers to old ones that are only fetched
 * now; outside of the inbox these stay where the user has put them, such as in a folder that has got another name. What has no
 * number on its server can only be judged by its date, and has come to no other folder by itself.
 */
export function allowedRuleActions(
  { folderFlags, lastUid }: Watched,
  UID: number | null | undefined,
  date: Date | undefined,
): RulesMay {
  // A rule would take the user's own letters for received ones.
  if (folderFlags & SHOWING_AGAIN) return 'nothing';
  const isInInbox = (folderFlags & FolderFlag.FolderFlagInbox) !== 0;
  if (UID ? lastUid === 0 || UID <= lastUid : !isInInbox) return isInInbox ? 'sort' : 'nothing';
  return !date || date.getTime() > Date.now() - WEEK_MS ? 'write' : 'sort';
}
