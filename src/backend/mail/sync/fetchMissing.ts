import type { ServerMessage } from '../../../../platform/mail/imap/types';
import { dataBase } from '../../singletons';
import { isActive } from './accountRun';
import { fetchAndSaveImapMessages, type FetchAndSaveResult } from './fetchAndSave';
import type { FolderRun } from './FolderRun';
import type { NumberRange } from './shownDown';
import type { StoredLetters } from './storedLetters';
import { threadLetters } from './threadLetters';

const AT_ONCE = 50;

/**
 * One letter may be old among new ones: somebody has moved it here. One may be damaged. When so many in a row are old, those
 * below them are, too; when so many cannot be stored, the reason lies elsewhere.
 */
const MANY_IN_A_ROW = 50;

/**
 * Fetches those of the shown letters that are not stored, the newest first. False when there is no use in going on below
 * them.
 */
export async function fetchMissing(
  run: FolderRun,
  shown: readonly ServerMessage[],
  stored: StoredLetters,
  { first, last }: NumberRange = { first: shown[0]?.uid ?? 0, last: shown.at(-1)?.uid ?? 0 },
): Promise<boolean> {
  const { session, folder, fetchLast = Infinity, progress } = run.task;
  const newestFirst = shown.toReversed();
  for (let done = 0; done < newestFirst.length;) {
    const wanted = Math.min(AT_ONCE, fetchLast - run.messagesRecieved);
    if (wanted <= 0 || session.isDisconnected || !isActive(folder.accountId)) return false;
    const some = newestFirst.slice(done, done + wanted);
    const fetched = await fetch(
      run,
      some.filter(({ uid }) => !stored.has(uid)),
    );
    for (const { uid } of some) {
      const isOld =
        fetched.get(uid)?.dateRestrictionReached ?? (stored.get(uid)?.date ?? run.oldest) < run.oldest;
      run.oldInARow = isOld ? run.oldInARow + 1 : 0;
    }
    if (run.oldInARow >= MANY_IN_A_ROW || run.failedInARow >= MANY_IN_A_ROW) return false;
    done += some.length;
    progress.count(last - some.at(-1)!.uid + 1, last - first + 1);
  }
  return true;
}

/** Gives what has come of each letter, by its number. */
async function fetch(
  run: FolderRun,
  letters: readonly ServerMessage[],
): Promise<ReadonlyMap<number, FetchAndSaveResult>> {
  if (letters.length === 0) return new Map();
  const results = await fetchAndSaveImapMessages(run.task.session, run.task.folder, letters);
  const byUid = new Map(letters.map(({ uid }, index) => [uid, results[index]!]));
  for (const [uid, { previewId, recievedInfo = [], suberrors }] of byUid) {
    // Somebody has moved the letter here, and it is stored by now.
    if (previewId === undefined && dataBase.getPreviewId(run.task.folder.id, uid)) continue;
    run.suberrors.push(...suberrors);
    if (previewId === undefined) {
      run.failedInARow += suberrors.length;
      continue;
    }
    run.failedInARow = 0;
    run.messagesRecieved++;
    run.uids.recieved.push(uid);
    run.recievedInfo.push(...recievedInfo);
  }
  run.suberrors.push(...(await threadLetters()));
  return byUid;
}
