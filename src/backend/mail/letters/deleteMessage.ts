import { MailError } from '../../../../platform/mail/connection/MailError';
import { FolderFlag } from '../../../constants';
import type { DeleteMessagesRequest, MessageRef } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import { asErrorMsg, failure } from '../../failure';
import { dataBase } from '../../singletons';
import { UIDVALIDITY_CHANGED, runBulkAction } from '../server/runBulkAction';
import { PopDeletions } from '../server/PopDeletions';
import { withSessions, type ServerSessions } from '../server/ServerSessions';
import { titleEnding } from '../sessions/statuses';
import { lettersInPopInbox } from './lettersInPopInbox';

const notDeleted = (error: unknown) =>
  error === UIDVALIDITY_CHANGED
    ? failure({ title: `${UIDVALIDITY_CHANGED.message}. Удалите письмо ещё раз` })
    : asErrorMsg(error, 'deleteMessageDraft', {
        title: `Не удалось удалить черновик${titleEnding(error)}`,
      });

/** Deletes letters permanently: on their servers, then in the store. Returns the failures by letter id. */
const deleteLetters = (
  sessions: ServerSessions,
  previewIds: readonly number[],
  /** Filters out letters that were restored from the trash; called right before the deletion. */
  withoutRestored = (ids: readonly number[]) => ids,
) =>
  runBulkAction(sessions, previewIds, async (found, elsewhere) => {
    const going = new Set(withoutRestored([...found.map(({ id }) => id), ...elsewhere]));
    const places = found.filter(({ id }) => going.has(id));
    const [server] = places;
    if (server) {
      const session = await sessions.of(server.accountId);
      await session.deleteManyAsync(
        server.path,
        places.map(({ UID }) => UID),
      );
    }
    await dataBase.removeMessages([...going]);
  });

/** Deletes a letter permanently: on its server, then in the store. Returns false if the server refuses. */
export async function deleteMessage(sessions: ServerSessions, previewId: number): Promise<boolean> {
  const error = (await deleteLetters(sessions, [previewId])).get(previewId);
  if (error instanceof MailError && error.failure === 'refused') return false;
  if (error) throw notDeleted(error);
  return true;
}

/**
 * For POP3 accounts: deletes the letters on the server, which `deleteLetters` does only for IMAP. Returns the failures by
 * letter id.
 */
async function deleteOnPopServer(
  accountId: number,
  previewIds: readonly number[],
): Promise<Map<number, unknown>> {
  const listed = lettersInPopInbox(accountId, previewIds).filter((id) => dataBase.getPopUidById(id));
  if (listed.length === 0) return new Map();
  const server = await PopDeletions.begin(accountId);
  return server.removeAll(server.idsOf(listed));
}

const isTrash = (folderId: number): boolean =>
  (dataBase.getFolderFlags(folderId) & FolderFlag.FolderFlagTrash) !== 0;

/** Returns a filter that drops letters restored from the trash since `letters` was read. */
function restoredSince(letters: readonly MessageRef[]) {
  const trash = new Set([...new Set(letters.map(({ folderId }) => folderId))].filter(isTrash));
  const thrownAway = new Set(letters.filter(({ folderId }) => trash.has(folderId)).map(({ id }) => id));
  const restored = new Set<number>();
  return (ids: readonly number[]): readonly number[] => {
    for (const [id, { folderId }] of dataBase.getMessagePlaces(ids.filter((id) => thrownAway.has(id))))
      if (!isTrash(folderId)) restored.add(id);
    return ids.filter((id) => !restored.has(id));
  };
}

/**
 * Deletes any number of letters permanently, except those that the user restores from the trash while this runs. The result
 * reports failures in `suberrors`.
 */
export async function deleteMessageFromBasket({
  accountId,
  folderId,
  messagesToRemove,
}: DeleteMessagesRequest): Promise<MailOperationResult> {
  try {
    const withoutRestored = restoredSince(messagesToRemove);
    const ids = withoutRestored(messagesToRemove.map(({ id }) => id));
    const left = await deleteOnPopServer(accountId, ids);
    const leaving = ids.filter((id) => !left.has(id));
    dataBase.rememberPopUids(leaving);
    const failures = new Map([
      ...left,
      ...(await withSessions((sessions) => deleteLetters(sessions, leaving, withoutRestored))),
    ]);
    // Letters that failed with `UIDVALIDITY_CHANGED` leave the list, too: the server has assigned new UIDs, so their rows here are
    // deleted, and the next sync stores them under new ids.
    const hasGone = (id: number) => !failures.has(id) || failures.get(id) === UIDVALIDITY_CHANGED;
    const removed = withoutRestored(ids).filter(hasGone);
    return {
      status: true,
      suberrors: [...new Set(failures.values())].map(notDeleted),
      profileChanges: {
        accountId,
        folderChanges: removed.length > 0 ? [{ folderId, recieved: [], changed: [], removed }] : [],
      },
    };
  } catch (error) {
    throw asErrorMsg(error, 'deleteMessageFromBasket', { title: 'Ошибка удалении письмем из корзины' });
  }
}
