import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { FolderNumbers } from '../../../../../platform/mail/imap/types';
import { dataBase } from '../../../singletons';
import type { ServerFolder } from '../../server/serverFolders';

interface Place {
  readonly session: IMAPSession;
  readonly folder: ServerFolder;
  readonly status: FolderNumbers;
}

/** Whether the server can report all changes since a MODSEQ, including deletions. */
export const supportsQresync = ({ session, status }: Place): boolean =>
  session.isQResyncEnabled && status.highestModSeqValue > 0n;

/**
 * The MODSEQ to store once a folder is synced. Without QRESYNC it is 1, which only says that the folder was synced, even if it is
 * empty.
 */
export const modSeqOf = (place: Place): bigint =>
  supportsQresync(place) ? place.status.highestModSeqValue : 1n;

/** Whether a fast sync of the folder would find nothing new. */
export function isUnchanged(place: Place): boolean {
  const { folder, status } = place;
  const { id, accountId } = folder;
  return (
    dataBase.messageGetUidValidity(accountId, id) === status.uidValidity &&
    dataBase.messageGetLastUpdatedMessageId(accountId, id) === status.uidNext - 1 &&
    dataBase.messageGetModSeq(accountId, id) === modSeqOf(place)
  );
}
