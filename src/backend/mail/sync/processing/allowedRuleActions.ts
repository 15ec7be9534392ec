import { dateOf } from '../../../../../platform/mail/mime/dateOf';
import { FolderFlag } from '../../../../constants';
import { REPEATING_FOLDER_FLAGS } from '../../../database/lists/repeated';
import { dataBase } from '../../../singletons';

/** The state of a folder that tells whether a letter in it is new. */
export interface FolderSyncState {
  readonly folderFlags: number;
  /** The highest UID of the last sync; 0 if there was none. */
  readonly lastUid: number;
}

/** `lastUid` of a folder that was empty at the last sync, so that every letter in it is new. */
const NONE_YET = -1;

export function getFolderSyncState(accountId: number, folderId: number): FolderSyncState {
  const lastUid = dataBase.messageGetLastUpdatedMessageId(accountId, folderId);
  const wasEmpty = lastUid === 0 && dataBase.messageGetModSeq(accountId, folderId) > 0n;
  return { folderFlags: dataBase.getFolderFlags(folderId), lastUid: wasEmpty ? NONE_YET : lastUid };
}

/**
 * Returns the arrival date of a letter: the later one of its Date header and the last server's Received header, because scanners
 * may have a wrong clock. Undefined if it has neither.
 */
export function arrivalDate(valueOf: (field: string) => string): Date | undefined {
  // The first Received header is that of the last server. Its date is after the last semicolon.
  const dates = [dateOf(valueOf('date')), dateOf(valueOf('received').split(';').at(-1)!)];
  const [newest] = dates.filter((date) => date !== undefined).sort((one, other) => +other - +one);
  return newest;
}

/** "sort" allows everything except sending letters. */
export type RulesMay = 'nothing' | 'sort' | 'write';

const WEEK_MS = 7 * 24 * 3_600_000;

/** Whether a letter is new enough for an automatic answer. Letters without an arrival date count as new. */
export const isFromLastWeek = (arrivedOn: Date | undefined): boolean =>
  !arrivedOn || arrivedOn.getTime() > Date.now() - WEEK_MS;

/**
 * Returns what rules may do with a letter that was just stored. Old letters get no replies, and outside the inbox they stay where
 * the user has put them. Letters without a UID, as from POP3 servers, are judged by their date.
 */
export function allowedRuleActions(
  { folderFlags, lastUid }: FolderSyncState,
  UID: number | null | undefined,
  date: Date | undefined,
): RulesMay {
  // Folders such as "All mail" also show letters that the user has sent, and rules are only for received ones.
  if (folderFlags & REPEATING_FOLDER_FLAGS) return 'nothing';
  const isInInbox = (folderFlags & FolderFlag.FolderFlagInbox) !== 0;
  if (UID ? lastUid === 0 || UID <= lastUid : !isInInbox) return isInInbox ? 'sort' : 'nothing';
  return isFromLastWeek(date) ? 'write' : 'sort';
}
