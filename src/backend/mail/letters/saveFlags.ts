import type { ErrorMsg } from '../../../types/errors';
import { groupByKey } from '../../../shared/lists';
import type { FlagChange } from '../../../types/messageChanges';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { withSessions } from '../server/ServerSessions';
import { sendFlags } from './sendFlags';

const notSaved = (error: unknown): ErrorMsg =>
  asErrorMsg(error, 'saveFlags', { title: 'Не удалось обновить состояние флагов' });

/**
 * Changes flags in the store, then on the servers. If a server cannot be reached, the next sync sends the changes. If a server
 * refuses them, a later sync replaces the flags here with those of the server.
 */
export async function saveFlags(
  changes: readonly FlagChange[],
): Promise<{ readonly status: boolean; readonly errorMsgs: readonly ErrorMsg[] }> {
  // The letters may have been moved since the window read them.
  const places = dataBase.getMessagePlaces(changes.map(({ previewId }) => previewId));
  const errorMsgs: ErrorMsg[] = [];
  const stored = changes.flatMap((change) => {
    const { folderId, accountId } = places.get(change.previewId) ?? {};
    if (folderId !== undefined && accountId !== undefined) return { ...change, folderId, accountId };
    errorMsgs.push(notSaved(new Error(`Не найдено сообщение с идентификатором ${change.previewId}`)));
    return [];
  });
  try {
    const flags = await dataBase.saveAllFlagsIntoDatabase(stored);
    const changed = stored.flatMap(({ previewId }, index) => (flags[index] === -1 ? [] : previewId));
    // All accounts at the same time, so that a server that does not respond delays no other.
    const byAccount = [...groupByKey(new Set(changed), (id) => places.get(id)?.accountId).values()];
    const refusals = await withSessions((sessions) =>
      Promise.all(byAccount.map((previewIds) => sendFlags(sessions, previewIds))),
    );
    errorMsgs.push(...refusals.flat().map(notSaved));
  } catch (error) {
    errorMsgs.push(notSaved(error));
  }
  return { status: errorMsgs.length === 0, errorMsgs };
}
