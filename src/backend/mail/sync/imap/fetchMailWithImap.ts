import { isDiskFull } from '../../../../shared/text/causeInWords';
import { asErrorMsg } from '../../../failure';
import { serializeByKey } from '../../../concurrency';
import { dataBase } from '../../../singletons';
import { shownFolderName } from '../../shownFolderName';
import { supportsQresync, modSeqOf } from './modSeq';
import { removeMissingLetters, storedBetween, storedByUids, updateStoredFlags, uidOf } from './compareStored';
import { fetchMissing } from './fetchMissing';
import { FolderRun, type FolderResult, type FolderTask } from './FolderRun';
import { chunked } from '../chunked';
import { prefixError } from '../prefixError';
import { forEachUidRange } from './uidRanges';

/** Syncs a folder. Throws an `ErrorMsg` if it cannot go on; letters stored before that stay. */
export async function fetchMailWithImap(task: FolderTask): Promise<FolderResult> {
  try {
    const run = new FolderRun(task);
    // On servers without QRESYNC, full syncs leave new letters to the fast syncs, which run more often.
    if (task.fastSync || supportsQresync(task))
      // Keep the connection alive, because the first sync of a large folder can take an hour.
      await task.session.stayingConnected(() => catchUpInTurn(run));
    if (!task.fastSync) await compareAll(run);
    return run.result();
  } catch (error) {
    const title = `Не удалось получить сообщения в папке ${shownFolderName(task.folder.name)}.`;
    throw prefixError(error, 'fetchMailWithImap', title);
  }
}

/** If a fast and a full sync reach the same folder, the second one waits and then finds nothing left to fetch. */
const catchUpInTurn = serializeByKey((run: FolderRun) => String(run.task.folder.id), catchUp);

/**
 * Fetches what is new. Stores the last UID and MODSEQ only at the end, so that after a crash the next sync fetches the same
 * changes again.
 */
async function catchUp(run: FolderRun): Promise<void> {
  const { id, accountId } = run.task.folder;
  const { uidNext, highestModSeqValue } = run.task.status;
  const lastUid = dataBase.messageGetLastUpdatedMessageId(accountId, id);
  const modSeq = dataBase.messageGetModSeq(accountId, id);
  const current = modSeqOf(run.task);
  if (modSeq === current && lastUid >= uidNext - 1) return;
  // A lower MODSEQ than the stored one means that the server has rebuilt its indexes. It cannot report the changes then, and full
  // syncs find them.
  if (supportsQresync(run.task) && modSeq > 0n && modSeq <= highestModSeqValue)
    await takeChanges(run, modSeq);
  run.hasNews = modSeq > 0n || lastUid > 0;
  await takeNew(run, lastUid);
  run.hasNews = false;
  if (run.task.session.isDisconnected || run.suberrors.some(isDiskFull)) return;
  dataBase.messageSetLastUpdatedMessageId(accountId, id, Math.min(uidNext, run.putOffFrom) - 1);
  if (run.putOffFrom < uidNext) return;
  dataBase.messageSetModSeq(accountId, id, current);
}

/** Applies changes of flags and deletions since `modSeq`. */
async function takeChanges(run: FolderRun, modSeq: bigint): Promise<void> {
  const { session, folder, status } = run.task;
  const { modifiedOrAddedMessages: shown, vanishedMessages } = await session
    .syncMessagesByUIDAsync(folder.name, modSeq)
    .catch((error: unknown) => {
      const title = `Не удалось синхронизировать сообщения в папке ${shownFolderName(folder.name)}.`;
      throw asErrorMsg(error, 'syncMessagesByUID', { title });
    });
  for await (const some of chunked(shown)) {
    const stored = storedByUids(folder, some.map(uidOf));
    await updateStoredFlags(folder, status.keptFlags, some, stored);
    // `updateStoredFlags` leaves letters as they are if the user has changed their flags here. Count them too, so that the window reloads
    // its lists.
    run.messagesChanged += stored.size;
  }
  await removeMissingLetters(folder, status.uidNext, vanishedMessages);
  run.messagesRemoved += vanishedMessages.length;
}

/** Fetches letters above `lastUid`. Full syncs fetch missing letters below it. */
async function takeNew(run: FolderRun, lastUid: number): Promise<void> {
  const all = { first: lastUid + 1, last: run.task.status.uidNext - 1 };
  await forEachUidRange(run, all, (range) => fetchMissing(run, range, storedBetween(run.task.folder, range)));
}

/** Compares all letters up to the last known UID with the server's, and fetches missing ones. */
async function compareAll(run: FolderRun): Promise<void> {
  const { folder, status } = run.task;
  const lastUid = dataBase.messageGetLastUpdatedMessageId(folder.accountId, folder.id);
  run.oldInARow = 0;
  await forEachUidRange(run, { first: 1, last: lastUid }, async (range) => {
    const { shown } = range;
    const stored = storedBetween(folder, range);
    const known = new Set(shown.map(uidOf));
    const gone = [...stored.keys()].filter((uid) => !known.has(uid));
    for (const uid of await removeMissingLetters(folder, status.uidNext, gone)) run.uids.removed.push(uid);
    for (const uid of await updateStoredFlags(folder, status.keptFlags, shown, stored))
      run.uids.changed.push(uid);
    return fetchMissing(run, range, stored);
  });
  run.messagesRemoved += run.uids.removed.length;
  run.messagesChanged += run.uids.changed.length;
}
