import type { ServerMessage } from '../../../../platform/mail/imap/types';
import { fetchAndSaveImapMessages } from './fetchAndSave';
import type { FolderRun } from './FolderRun';
import type { StoredLetters } from './storedLetters';
import { threadLetters } from './threadLetters';

/**
 * One old letter among new ones says nothing: somebody may have moved it here. When so many in a row are old, all below
 * them are.
 */
const AT_ONCE = 50;

/**
 * Fetches those of the shown letters that are not stored, the newest first. False when there is no use in going on below
 * them: enough have come, they are too old, or the connection is broken.
 */
export async function fetchMissing(
  run: FolderRun,
  shown: readonly ServerMessage[],
  stored: StoredLetters,
): Promise<boolean> {
  const { session, fetchLast = Infinity, progress } = run.task;
  const newestFirst = shown.toReversed();
  for (let done = 0; done < newestFirst.length;) {
    const wanted = Math.min(AT_ONCE, fetchLast - run.messagesRecieved);
    if (wanted <= 0) return false;
    const some = newestFirst.slice(done, done + wanted);
    const missing = some.filter(({ uid }) => !stored.has(uid));
    const storedAsOld = some.filter(({ uid }) => (stored.get(uid)?.date ?? run.oldest) < run.oldest);
    if ((await fetch(run, missing)) + storedAsOld.length === some.length) return false;
    if (session.isDisconnected) return false;
    done += some.length;
    progress.count(done, newestFirst.length);
  }
  return true;
}

/** Gives how many of the letters are too old. */
async function fetch(run: FolderRun, letters: readonly ServerMessage[]): Promise<number> {
  if (letters.length === 0) return 0;
  const results = await fetchAndSaveImapMessages(run.task.session, run.task.folder, letters);
  results.forEach(({ previewId, recievedInfo = [], suberrors }, index) => {
    run.suberrors.push(...suberrors);
    if (previewId === undefined) return;
    run.messagesRecieved++;
    run.uids.recieved.push(letters[index]!.uid);
    run.recievedInfo.push(...recievedInfo);
  });
  run.suberrors.push(...(await threadLetters()));
  return results.filter(({ dateRestrictionReached }) => dateRestrictionReached).length;
}
