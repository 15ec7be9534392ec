import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { FolderNumbers } from '../../../../../platform/mail/imap/types';
import { dataBase } from '../../../singletons';
import type { ServerFolder } from '../../server/serverFolders';

interface Place {
  readonly session: IMAPSession;
  readonly folder: ServerFolder;
  readonly status: FolderNumbers;
}

/** The server tells what has happened since a moment, letters that have gone included. */
export const supportsQresync = ({ session, status }: Place): boolean =>
  session.isQResyncEnabled && status.highestModSeqValue > 0n;

/**
 * What is noted once a folder is caught up with. Where changes are not told, it says no more than that: an empty folder has no
 * last letter.
 */
export const modSeqOf = (place: Place): bigint =>
  supportsQresync(place) ? place.status.highestModSeqValue : 1n;

/** Nothing has happened in the folder since it was caught up with. */
export function isUnchanged(place: Place): boolean {
  const { folder, status } = place;
  const { id, accountId } = folder;
  return (
    dataBase.messageGetUidValidity(accountId, id) === status.uidValidity &&
    dataBase.messageGetLastUpdatedMessageId(accountId, id) === status.uidNext - 1 &&
    dataBase.messageGetModSeq(accountId, id) === modSeqOf(place)
  );
}
