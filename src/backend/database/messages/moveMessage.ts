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
 * Puts a stored letter into another folder, of any account, and out of its thread; the next pass over the threads
 * gives it a new one. Its number from the old folder goes: another letter may have the same number in the new one.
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

/** A letter that is moved with others, and its number in the new folder when the server has told it. */
type MovedLetter = Pick<MoveTarget, 'UID' | 'popUID'> & { readonly previewId: number };

/**
 * Puts letters into another folder and keeps their threads right, without a moment in which a letter has none. Gives a
 * record for each letter that could not be moved; the others are.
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
  // Saved letters whose folder has gone stand in none.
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
      // Another mailbox may give the same id to a letter of its own, which would then never come.
      popUID: popUID || (isSameAccount ? letter.popUID : null),
    },
  );
  store.run('DELETE FROM UnsettledPreview WHERE previewId = ?', id);
  // One that was just written here, and that no server has got yet, goes to that of its new folder.
  if (UID || !isSameAccount) markAsFiled(store, id);
  return { folderId, isSameAccount };
}
