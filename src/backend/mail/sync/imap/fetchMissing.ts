import type { ServerMessage } from '../../../../../platform/mail/imap/types';
import { dataBase } from '../../../singletons';
import { hasSameServer } from '../accountRun';
import type { StoredLetters } from './compareStored';
import { fetchAndSaveImapMessages, type FetchAndSaveResult } from '../saving/fetchAndSave';
import type { FolderRun } from './FolderRun';
import { joinConversations } from '../processing/joinConversations';
import { threadThresholds } from '../saving/saveLettersInThread';
import type { ShownRange } from './uidRanges';
import { refreshFolderNow, scheduleFolderRefresh } from '../notify/folderRefresh';

/**
 * Stop after this many old letters in a row, because all below them are old too. A single old one may have been moved here. Also
 * stop after this many failures in a row: a single letter may be damaged, but so many have a common cause.
 */
const MANY_IN_A_ROW = 50;
/**
 * The window reloads the folder each time this many new letters have arrived. After a longer wait, the letters in view could be
 * so far down in the list that the window no longer finds them.
 */
const MOST_UNTOLD = 200;

/**
 * Fetches the letters in `shown` that are not stored, the newest first. Returns false if no letters with lower UIDs should be
 * fetched.
 */
export async function fetchMissing(
  run: FolderRun,
  { first, last, shown }: ShownRange,
  stored: StoredLetters,
): Promise<boolean> {
  const { fetchLast = Infinity } = run.task;
  const newestFirst = shown.toReversed();
  let above = last + 1;
  const passDownTo = (uid: number) => {
    run.passed += Math.max(0, above - uid);
    above = Math.min(above, uid);
    run.task.progress.count(run.passed, run.numbers);
  };
  for (let done = 0; done < newestFirst.length;) {
    // With an age limit, fetch only as many letters at a time as it takes to notice that they are too old.
    const wanted = Math.min(run.oldest ? MANY_IN_A_ROW : Infinity, fetchLast - run.messagesRecieved);
    if (wanted <= 0 || isOver(run)) return false;
    const some = newestFirst.slice(done, done + wanted);
    const fetched = await fetch(
      run,
      some.filter(({ uid }) => !stored.has(uid)),
      passDownTo,
    );
    for (const { uid } of some) {
      const isOld =
        fetched.get(uid)?.dateRestrictionReached ?? (stored.get(uid)?.date ?? run.oldest) < run.oldest;
      run.oldInARow = isOld ? run.oldInARow + 1 : 0;
    }
    if (run.oldInARow >= MANY_IN_A_ROW) return false;
    done += some.length;
    passDownTo(some.at(-1)!.uid);
  }
  passDownTo(first);
  return !isOver(run);
}

const isOver = ({ task: { session, folder }, failedInARow, putOffFrom }: FolderRun): boolean =>
  session.isDisconnected ||
  failedInARow >= MANY_IN_A_ROW ||
  putOffFrom === 0 ||
  !hasSameServer(session, folder.accountId);

/** Fetches and stores letters. Returns the results by UID. */
async function fetch(
  run: FolderRun,
  letters: readonly ServerMessage[],
  passDownTo: (uid: number) => void,
): Promise<ReadonlyMap<number, FetchAndSaveResult>> {
  const fetched = new Map<number, FetchAndSaveResult>();
  if (letters.length === 0) return fetched;
  if (letters.length > threadThresholds.letters) run.task.onMany?.();
  const { session, folder } = run.task;
  await fetchAndSaveImapMessages(session, folder, letters, async (results) => {
    for (const [uid, result] of results) {
      fetched.set(uid, result);
      note(run, uid, result);
    }
    run.suberrors.push(...(await joinConversations()));
    passDownTo(Math.min(...results.keys()));
    if (run.messagesRecieved > 0) {
      const isMuch = run.hasNews && run.messagesRecieved % MOST_UNTOLD < results.size;
      (isMuch ? refreshFolderNow : scheduleFolderRefresh)(folder.accountId, folder.id);
    }
    return !isOver(run);
  });
  return fetched;
}

function note(run: FolderRun, uid: number, result: FetchAndSaveResult) {
  const { previewId, recievedInfo = [], suberrors, putOff } = result;
  // The letter is stored already, for example because the user has moved it here.
  if (previewId === undefined && dataBase.getPreviewId(run.task.folder.id, uid)) return;
  run.suberrors.push(...suberrors);
  if (previewId === undefined) {
    run.failedInARow += suberrors.length;
    // If the sync ends here, the letters below are not fetched. With 0, the next sync starts at the same UID as this one and
    // fetches them.
    const isLast = putOff === 'rest' || run.failedInARow >= MANY_IN_A_ROW;
    if (putOff) run.putOffFrom = isLast ? 0 : Math.min(run.putOffFrom, uid);
    return;
  }
  run.failedInARow = 0;
  run.messagesRecieved++;
  run.uids.recieved.push(uid);
  if (run.hasNews) run.task.news.push(...recievedInfo.map((info) => ({ ...info, previewId })));
}
