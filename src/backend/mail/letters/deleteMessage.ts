import { MailError } from '../../../../platform/mail/connection/MailError';
import type { DeleteMessagesRequest } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { onLetters } from '../server/onLetters';
import { PopDeletions } from '../server/PopDeletions';
import { withSessions, type ServerSessions } from '../server/ServerSessions';
import { lettersInPopInbox } from './lettersInPopInbox';

const notDeleted = (error: unknown) =>
  asErrorMsg(error, 'deleteMessageDraft', { title: 'Не удалось удалить черновик' });

/** Deletes letters for ever: on their servers, then in the store. Gives the failures by letter. */
const deleteLetters = (sessions: ServerSessions, previewIds: readonly number[]) =>
  onLetters(sessions, previewIds, async (places, elsewhere) => {
    const [server] = places;
    if (server) {
      const session = await sessions.of(server.accountId);
      await session.deleteManyAsync(
        server.path,
        places.map(({ UID }) => UID),
      );
    }
    await dataBase.removeMessages([...places.map(({ id }) => id), ...elsewhere]);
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
  const listed = new Map<number, string>();
  for (const id of lettersInPopInbox(accountId, previewIds)) {
    const popUID = dataBase.getPopUidById(id);
    if (popUID) listed.set(id, popUID);
  }
  return listed.size > 0 ? (await PopDeletions.begin(accountId)).removeAll(listed) : new Map();
}

/** Deletes letters for ever, as many as the user likes. Those that failed stand in `suberrors`; the others are gone. */
export async function deleteMessageFromBasket({
  accountId,
  folderId,
  messagesToRemove,
}: DeleteMessagesRequest): Promise<MailOperationResult> {
  try {
    const ids = messagesToRemove.map(({ id }) => id);
    const left = await deleteOnPopServer(accountId, ids);
    const leaving = ids.filter((id) => !left.has(id));
    dataBase.rememberPopUids(leaving);
    const failures = new Map([
      ...left,
      ...(await withSessions((sessions) => deleteLetters(sessions, leaving))),
    ]);
    const removed = ids.filter((id) => !failures.has(id));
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
