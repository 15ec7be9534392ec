import { MessageFlag } from '../../../constants';
import { applyFlag, FLAG_BITS } from '../../../shared/mailFlags';
import type { FlagChange } from '../../../types/messageChanges';
import type { ParsedFlags, PreviewRow } from '../../../types/messagePreview';
import type { Store } from '../Store';
import { updateLocalCount, updateUreadCount } from '../threads/threadParams';
import { findByUid, getMessagePreviewInfoById } from './findMessages';

type Flagged = Pick<PreviewRow, 'id' | 'allFlags' | 'threadId'>;

function writeFlags(store: Store, letter: Flagged, flags: number): void {
  store.run('UPDATE Preview SET allFlags = ? WHERE id = ?', flags, letter.id);
  const isSeenChanged = (((letter.allFlags ?? 0) ^ flags) & MessageFlag.MessageFlagSeen) !== 0;
  if (isSeenChanged && letter.threadId) updateUreadCount(store, letter.threadId);
}

/** Takes over the flags that the server reports; true when they differ from the stored ones. */
export function messageUpdateFlagsIfChanged(
  store: Store,
  accountId: number,
  folderId: number,
  uid: number,
  flags: number,
): boolean {
  const findChanged = () => {
    const letter = findByUid(store, accountId, folderId, uid);
    return letter && letter.allFlags !== flags ? letter : undefined;
  };
  // Most letters of a pass have not changed; only the others wait for their turn to write.
  if (!findChanged()) return false;
  return store.transaction(() => {
    const letter = findChanged();
    if (letter) writeFlags(store, letter, flags);
    return letter !== undefined;
  });
}

/** Changes the flags that the record names. Gives the letter's new flags, or -1 when nothing changed. */
export function saveFlagsIntoDatabase(store: Store, flagValues: FlagChange): number {
  return store.transaction(() => {
    const letter = store.row<Flagged>(
      `SELECT id, allFlags, threadId FROM Preview
       WHERE id = @previewId AND folderId = @folderId AND accountId = @accountId`,
      flagValues,
    );
    if (!letter) return -1;
    const old = letter.allFlags ?? 0;
    const flags = Object.entries(FLAG_BITS).reduce(
      (result, [field, bit]) => applyFlag(flagValues[field as keyof ParsedFlags], bit, result, old),
      old,
    );
    if (flags === old) return -1;
    writeFlags(store, letter, flags);
    return flags;
  });
}

/** Marks the letter as kept only here, or no longer so. */
export function setMessageIsLocal(store: Store, previewId: number, isLocal: boolean): void {
  store.transaction(() => {
    store.run('UPDATE Preview SET localMessage = ? WHERE id = ?', isLocal, previewId);
    const threadId = getMessagePreviewInfoById(store, previewId)?.threadId;
    if (threadId) updateLocalCount(store, threadId);
  });
}
