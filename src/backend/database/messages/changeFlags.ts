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

/** Conversations whose unread counter is outdated. Each is recounted once, at the end of the transaction. */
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

/** Flags of a letter as its server reports them. */
interface ServerFlags {
  readonly uid: number;
  readonly flags: number;
}

type Folder = Pick<FlagChange, 'accountId' | 'folderId'>;

const findChanged = (store: Store, { accountId, folderId }: Folder, { uid, flags }: ServerFlags) => {
  const letter = findByUid(store, accountId, folderId, uid);
  return letter && letter.allFlags !== flags ? letter : undefined;
};

function storeFlags(store: Store, folder: Folder, reported: ServerFlags, uncounted: Uncounted): boolean {
  const letter = findChanged(store, folder, reported);
  if (letter) writeFlags(store, letter, reported.flags, uncounted);
  return letter !== undefined;
}

/** Stores the flags that the server reports. Returns true if they differ from the stored ones. */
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
  // Most letters are unchanged. They need no transaction, which would wait for other writers.
  if (!findChanged(store, folder, reported)) return false;
  return countingUnread(store, (uncounted) => storeFlags(store, folder, reported, uncounted));
}

/** Stores the flags that the server reports for letters of a folder. Returns the UIDs of letters whose flags differed. */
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
    if (storeFlags(store, folder, reported, uncounted)) changed.push(reported.uid);
  };
  await runInBatches(store, differing, change, () => countUnread(store, uncounted));
  return changed;
}

const getFlagged = (store: Store, id: number): Flagged | undefined =>
  store.row('SELECT id, allFlags, threadId FROM Preview WHERE id = ?', id);

/**
 * Changes the flags of a letter and of its copies in other folders. Ignores `change.folderId`, as the letter may have been moved
 * since the request.
 */
function applyChange(store: Store, change: FlagChange, uncounted: Uncounted): number {
  const letter = getFlagged(store, change.previewId);
  if (!letter) return -1;
  const result = changeOne(store, letter, change, uncounted);
  // Services with labels show one letter in several folders. Change all copies now, not with the next sync.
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

/**
 * Changes only the flags that `flagValues` names, and queues the changes for the server. Returns the letter's new flags, or -1 if
 * nothing changed.
 */
export const saveFlagsIntoDatabase = (store: Store, flagValues: FlagChange): number =>
  countingUnread(store, (uncounted) => applyChange(store, flagValues, uncounted));

/** Like `saveFlagsIntoDatabase`, for many letters. Returns one result for each. */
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

/** Sets whether the letter is kept only on this device. */
export function setMessageIsLocal(store: Store, previewId: number, isLocal: boolean): void {
  store.transaction(() => {
    store.run('UPDATE Preview SET localMessage = ? WHERE id = ?', isLocal, previewId);
    const threadId = getMessagePreviewInfoById(store, previewId)?.threadId;
    if (threadId) updateLocalCount(store, threadId);
  });
}
