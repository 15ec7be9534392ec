import { SECTION } from '../../../constants/sections';
import type { ErrorMsg, ServiceResult } from '../../../types/errors';
import type { MoveTarget } from '../../../types/messageChanges';
import type { PreviewRow } from '../../../types/messagePreview';
import { failure } from '../../failure';
import { getAccountIdForAnyFolderId } from '../folders/findFolders';
import { runInBatches } from '../runInBatches';
import type { Store } from '../Store';
import { removeMessageFromThread } from '../threads/changeThreads';
import { ThreadChanges, type Moved } from '../threads/ThreadChanges';
import { trySavepoint } from '../trySavepoint';
import { rememberPopUids } from './popMessages';
import { markAsFiled } from './unfiledMessages';

const notMoved = (error: unknown): ErrorMsg =>
  failure({
    title: 'Не удалось переместить сообщение',
    text: `moveMessage: Ошибка базы данных: ${String(error)}`,
    service: SECTION.mail,
    operation: 'Обновление базы данных, смена папки сообщения.',
  });

/**
 * Moves a stored letter to a folder of any account, and out of its conversation; `buildThreads` finds a new one. Deletes the old
 * UID, as another letter may have it in the new folder.
 */
export async function moveMessage(
  store: Store,
  previewIdToMove: number,
  targetParams: MoveTarget,
): Promise<ServiceResult<boolean>> {
  try {
    store.transaction(() => {
      removeMessageFromThread(store, previewIdToMove);
      move(store, previewIdToMove, targetParams);
    });
    return { data: true };
  } catch (error) {
    return { data: false, errorMsgs: [notMoved(error)] };
  }
}

/** A letter to move, with its UID in the new folder if the server has reported it. */
type MovedLetter = Pick<MoveTarget, 'UID' | 'popUID'> & { readonly previewId: number };

/**
 * Moves letters to another folder and updates their conversations in the same transaction, so that no letter is without one.
 * Returns an error record for each letter that could not be moved.
 */
export async function moveMessages(
  store: Store,
  letters: readonly MovedLetter[],
  target: Pick<MoveTarget, 'folderId' | 'makeLocal'>,
): Promise<ErrorMsg[]> {
  const errorMsgs: ErrorMsg[] = [];
  const threads = new ThreadChanges(store);
  await runInBatches(
    store,
    letters,
    ({ previewId, ...numbers }) => {
      const moved = trySavepoint(store, () =>
        threads.follow(previewId, () => move(store, previewId, { ...target, ...numbers })),
      );
      if (moved.status === 'rejected') errorMsgs.push(notMoved(moved.reason));
    },
    () => threads.finish(),
  );
  return errorMsgs;
}

function move(store: Store, id: number, { folderId, makeLocal, UID, popUID }: MoveTarget): Moved {
  const letter = store.row<Pick<PreviewRow, 'folderId' | 'accountId' | 'UID' | 'popUID'>>(
    'SELECT folderId, accountId, UID, popUID FROM Preview WHERE id = ?',
    id,
  );
  if (!letter) throw new Error(`Не найдено сообщение с идентификатором ${id}`);
  // Saved letters whose folder is deleted have `folderId` 0. They stay in their account.
  const accountId = folderId ? getAccountIdForAnyFolderId(store, folderId) : letter.accountId;
  if (!accountId) throw new Error('Не удалось найти идентификатор аккаунта для папки назначения.');
  const isSameAccount = letter.accountId === accountId;
  if (!isSameAccount) rememberPopUids(store, [id]);
  store.run(
    `UPDATE Preview SET folderId = @folderId, accountId = @accountId, UID = @UID, popUID = @popUID,
       localMessage = CASE WHEN @makeLocal THEN 1 ELSE localMessage END
     WHERE id = @id`,
    {
      id,
      folderId,
      accountId,
      makeLocal: makeLocal ?? false,
      UID: UID ?? (letter.folderId === folderId ? letter.UID : 0),
      // Drop the id when the account changes: the new mailbox may use it for another letter, which would then never be fetched.
      popUID: popUID || (isSameAccount ? letter.popUID : null),
    },
  );
  store.run('DELETE FROM UnsettledPreview WHERE previewId = ?', id);
  // Removes the letter from the upload queue. But if it is moved within its account without a UID, it stays queued, now for its
  // new folder.
  if (UID || !isSameAccount) markAsFiled(store, id);
  return { folderId, isSameAccount };
}
