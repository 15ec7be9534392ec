import { MailError } from '../../../../platform/mail/connection/MailError';
import { FolderFlag } from '../../../constants';
import type { DeleteMessagesRequest, MessageRef } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import { asErrorMsg, failure } from '../../failure';
import { dataBase } from '../../singletons';
import { NUMBERED_ANEW, runBulkAction } from '../server/runBulkAction';
import { PopDeletions } from '../server/PopDeletions';
import { withSessions, type ServerSessions } from '../server/ServerSessions';
import { causeOf } from '../sessions/statuses';
import { lettersInPopInbox } from './lettersInPopInbox';

const notDeleted = (error: unknown) =>
  error === NUMBERED_ANEW
    ? failure({ title: `${NUMBERED_ANEW.message}. Удалите письмо ещё раз` })
    : asErrorMsg(error, 'deleteMessageDraft', {
        title: `Не удалось удалить черновик${causeOf(error)}`,
      });

/** Deletes letters for ever: on their servers, then in the store. Gives the failures by letter. */
const deleteLetters = (
  sessions: ServerSessions,
  previewIds: readonly number[],
  /** Asked when their turn has come. */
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

/** Deletes a letter for ever: on its server, then in the store. False when its server would not let it go. */
export async function deleteMessage(sessions: ServerSessions, previewId: number): Promise<boolean> {
  const error = (await deleteLetters(sessions, [previewId])).get(previewId);
  if (error instanceof MailError && error.failure === 'refused') return false;
  if (error) throw notDeleted(error);
  return true;
}

/** Those that a POP3 server still has would come back from there. Gives the failures by letter. */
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

/** Leaves out letters that were to be deleted out of the trash and have been taken from there since. */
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
 * Deletes letters for ever, as many as the user likes. Those that failed stand in `suberrors`; the others are gone, but for
 * those that he has taken out of the trash meanwhile.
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
    // What the store has forgotten goes from the list, too: it comes again as another letter.
    const hasGone = (id: number) => !failures.has(id) || failures.get(id) === NUMBERED_ANEW;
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
