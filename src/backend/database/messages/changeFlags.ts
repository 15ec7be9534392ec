import { MessageFlag } from '../../../constants';
import { applyFlag, FLAG_BITS } from '../../../shared/mail/mailFlags';
import type { FlagChange } from '../../../types/messageChanges';
import type { ParsedFlags, PreviewRow } from '../../../types/messagePreview';
import { getCopies } from '../lists/repeated';
import { runInBatches } from '../runInBatches';
import type { Store } from '../Store';
import { updateLocalCount, updateUreadCount } from '../threads/threadParams';
import { findByUid, getMessagePreviewInfoById } from './findMessages';
import { noteUnsentFlags } from './unsentFlags';

/** Threads whose unread letters have to be counted anew: once for all letters that are changed together. */
type Uncounted = Set<number>;

function countUnread(store: Store, threads: Uncounted): void {
  for (const threadId of threads) updateUreadCount(store, threadId);
  threads.clear();
}

const countingUnread = <T>(store: Store, change: (uncounted: Uncounted) => T): T =>
  store.transaction(() => {
    const uncounted: Uncounted = new Set();
    const result = change(uncounted);
    countUnread(store, uncounted);
    return result;
  });

type Flagged = Pick<PreviewRow, 'id' | 'allFlags' | 'threadId'>;

function writeFlags(store: Store, letter: Flagged, flags: number, uncounted: Uncounted): void {
  store.run('UPDATE Preview SET allFlags = ? WHERE id = ?', flags, letter.id);
  const isSeenChanged = (((letter.allFlags ?? 0) ^ flags) & MessageFlag.MessageFlagSeen) !== 0;
  if (isSeenChanged && letter.threadId) uncounted.add(letter.threadId);
}

/** The flags that a server reports of a letter. */
interface ServerFlags {
  readonly uid: number;
  readonly flags: number;
}

type Folder = Pick<FlagChange, 'accountId' | 'folderId'>;

const findChanged = (store: Store, { accountId, folderId }: Folder, { uid, flags }: ServerFlags) => {
  const letter = findByUid(store, accountId, folderId, uid);
  return letter && letter.allFlags !== flags ? letter : undefined;
};

function takeOver(store: Store, folder: Folder, reported: ServerFlags, uncounted: Uncounted): boolean {
  const letter = findChanged(store, folder, reported);
  if (letter) writeFlags(store, letter, reported.flags, uncounted);
  return letter !== undefined;
}

/** Takes over the flags that the server reports; true when they differ from the stored ones. */
export function messageUpdateFlagsIfChanged(
  store: Store,
  accountId: number,
  folderId: number,
  uid: number,
  flags: number,
): boolean {
  const [folder, reported] = [
    { accountId, folderId },
    { uid, flags },
  ];
  // Most letters of a pass have not changed; only the others wait for their turn to write.
  if (!findChanged(store, folder, reported)) return false;
  return countingUnread(store, (uncounted) => takeOver(store, folder, reported, uncounted));
}

/** Takes over the flags of many letters of a folder; gives the numbers of those that differed. */
export async function updateFlagsIfChanged(
  store: Store,
  folder: Folder,
  letters: readonly ServerFlags[],
): Promise<number[]> {
  const differing = store.rows<ServerFlags>(
    `SELECT value ->> 'uid' AS uid, value ->> 'flags' AS flags FROM json_each(@letters)
     WHERE EXISTS (SELECT 1 FROM Preview
       WHERE folderId = @folderId AND UID = value ->> 'uid' AND allFlags IS NOT value ->> 'flags')`,
    { ...folder, letters: JSON.stringify(letters) },
  );
  const changed: number[] = [];
  const uncounted: Uncounted = new Set();
  const change = (reported: ServerFlags) => {
    if (takeOver(store, folder, reported, uncounted)) changed.push(reported.uid);
  };
  await runInBatches(store, differing, change, () => countUnread(store, uncounted));
  return changed;
}

const getFlagged = (store: Store, id: number): Flagged | undefined =>
  store.row('SELECT id, allFlags, threadId FROM Preview WHERE id = ?', id);

/** Thousands take a while, and any of them may be moved meanwhile: the letter is changed wherever it lies by then. */
function applyChange(store: Store, change: FlagChange, uncounted: Uncounted): number {
  const letter = getFlagged(store, change.previewId);
  if (!letter) return -1;
  const result = changeOne(store, letter, change, uncounted);
  // A service with labels has the letter once: its copies show the same as soon as the user has done it.
  for (const { id } of getCopies(store, [letter.id])) {
    const copy = getFlagged(store, id);
    if (copy) changeOne(store, copy, change, uncounted);
  }
  return result;
}

function changeOne(store: Store, letter: Flagged, change: FlagChange, uncounted: Uncounted): number {
  const old = letter.allFlags ?? 0;
  const flags = Object.entries(FLAG_BITS).reduce(
    (result, [field, bit]) => applyFlag(change[field as keyof ParsedFlags], bit, result, old),
    old,
  );
  if (flags === old) return -1;
  writeFlags(store, letter, flags, uncounted);
  noteUnsentFlags(store, letter.id, old, flags);
  return flags;
}

/** Changes the flags that the record names. Gives the letter's new flags, or -1 when nothing changed. */
export const saveFlagsIntoDatabase = (store: Store, flagValues: FlagChange): number =>
  countingUnread(store, (uncounted) => applyChange(store, flagValues, uncounted));

/** Changes the flags of many letters; gives for each what `saveFlagsIntoDatabase` gives. */
export async function saveAllFlagsIntoDatabase(
  store: Store,
  changes: readonly FlagChange[],
): Promise<number[]> {
  const flags: number[] = [];
  const uncounted: Uncounted = new Set();
  const change = (one: FlagChange) => flags.push(applyChange(store, one, uncounted));
  await runInBatches(store, changes, change, () => countUnread(store, uncounted));
  return flags;
}

/** Marks the letter as kept only here, or no longer so. */
export function setMessageIsLocal(store: Store, previewId: number, isLocal: boolean): void {
  store.transaction(() => {
    store.run('UPDATE Preview SET localMessage = ? WHERE id = ?', isLocal, previewId);
    const threadId = getMessagePreviewInfoById(store, previewId)?.threadId;
    if (threadId) updateLocalCount(store, threadId);
  });
}
