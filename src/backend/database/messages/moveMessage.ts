import type { ServiceResult } from '../../../types/errors';
import type { MoveTarget } from '../../../types/messageChanges';
import type { PreviewRow } from '../../../types/messagePreview';
import { failure } from '../../failure';
import { getAccountIdForAnyFolderId } from '../folders/findFolders';
import type { Store } from '../Store';
import { removeMessageFromThread } from '../threads/changeThreads';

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
    store.transaction(() => move(store, previewIdToMove, targetParams));
    return { data: true };
  } catch (error) {
    return {
      data: false,
      errorMsgs: [
        failure({
          title: 'Не удалось переместить сообщение',
          text: `moveMessage: Ошибка базы данных: ${String(error)}`,
          service: 'Почта',
          operation: 'Обновление базы данных, смена папки сообщения.',
        }),
      ],
    };
  }
}

function move(store: Store, id: number, { folderId, makeLocal, UID, popUID }: MoveTarget): void {
  const accountId = getAccountIdForAnyFolderId(store, folderId);
  if (!accountId) throw new Error('Не удалось найти идентификатор аккаунта для папки назначения.');
  const letter = store.row<Pick<PreviewRow, 'folderId' | 'accountId' | 'UID' | 'popUID'>>(
    'SELECT folderId, accountId, UID, popUID FROM Preview WHERE id = ?',
    id,
  );
  if (!letter) throw new Error(`Не найдено сообщение с идентификатором ${id}`);
  if (letter.popUID && letter.accountId !== accountId)
    store.run(
      'INSERT INTO PopUidMovedAway (accountId, popUID) SELECT id, @popUID FROM MailAccount WHERE id = @accountId',
      letter,
    );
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
      popUID: popUID || letter.popUID,
    },
  );
  removeMessageFromThread(store, id);
}
