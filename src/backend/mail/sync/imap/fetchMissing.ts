import type { ServerMessage } from '../../../../../platform/mail/imap/types';
import { dataBase } from '../../../singletons';
import { isServedBy } from '../accountRun';
import type { StoredLetters } from './compareStored';
import { fetchAndSaveImapMessages, type FetchAndSaveResult } from '../saving/fetchAndSave';
import type { FolderRun } from './FolderRun';
import { joinConversations } from '../processing/joinConversations';
import { aside } from '../saving/saveLettersInThread';
import type { ShownRange } from './uidRanges';
import { refreshFolderNow, scheduleFolderRefresh } from '../notify/folderRefresh';

/**
 * One letter may be old among new ones: somebody has moved it here. One may be damaged. When so many in a row are old, those
 * below them are, too; when so many cannot be stored, the reason lies elsewhere.
 */
const MANY_IN_A_ROW = 50;
/** New letters stand above the others. */
const MOST_UNTOLD = 200;

/**
 * Fetches those of the shown letters that are not stored, the newest first. False when there is no use in going on below
 * them.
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
    // Where old letters are not wanted, no more are asked for than it takes to see that they are old.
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
  !isServedBy(session, folder.accountId);

/** Gives what has come of each letter, by its number. */
async function fetch(
  run: FolderRun,
  letters: readonly ServerMessage[],
  passDownTo: (uid: number) => void,
): Promise<ReadonlyMap<number, FetchAndSaveResult>> {
  const fetched = new Map<number, FetchAndSaveResult>();
  if (letters.length === 0) return fetched;
  if (letters.length > aside.letters) run.task.onMany?.();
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
  // Somebody has moved the letter here, and it is stored by now.
  if (previewId === undefined && dataBase.getPreviewId(run.task.folder.id, uid)) return;
  run.suberrors.push(...suberrors);
  if (previewId === undefined) {
    run.failedInARow += suberrors.length;
    // After so many nobody has asked for those below them.
    const isLast = putOff === 'rest' || run.failedInARow >= MANY_IN_A_ROW;
    if (putOff) run.putOffFrom = isLast ? 0 : Math.min(run.putOffFrom, uid);
    return;
  }
  run.failedInARow = 0;
  run.messagesRecieved++;
  run.uids.recieved.push(uid);
  if (run.hasNews) run.task.news.push(...recievedInfo.map((info) => ({ ...info, previewId })));
}
