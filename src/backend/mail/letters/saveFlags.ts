import { FLAG_BITS } from '../../../shared/mailFlags';
import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { FlagChange } from '../../../types/messageChanges';
import type { ParsedFlags } from '../../../types/messagePreview';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { onLetters } from '../server/onLetters';
import { withSessions } from '../server/ServerSessions';

/** The bits that a change sets, or those that it clears. */
const bitsOf = (change: FlagChange, isSet: boolean): number =>
  Object.entries(FLAG_BITS).reduce((bits, [field, bit]) => {
    const value = change[field as keyof ParsedFlags];
    return value !== undefined && Boolean(value) === isSet ? bits | bit : bits;
  }, 0);

const notSaved = (error: unknown): ErrorMsg =>
  asErrorMsg(error, 'saveFlags', { title: 'Не удалось обновить состояние флагов' });

/**
 * Changes flags in the store and then on the servers, which keep the flags that other programs have set. What a server
 * refuses stays changed here until the next synchronisation.
 */
export async function saveFlags(
  changes: readonly FlagChange[],
): Promise<{ readonly status: boolean; readonly errorMsgs: readonly ErrorMsg[] }> {
  // Letters may have moved since the window has seen them.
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
    const changed = new Map<number, FlagChange>();
    stored.forEach((change, index) => {
      const { previewId } = change;
      if (flags[index] !== -1) changed.set(previewId, { ...changed.get(previewId), ...change });
    });
    const failures = await saveOnServers(changed);
    errorMsgs.push(...[...new Set(failures.values())].map(notSaved));
  } catch (error) {
    errorMsgs.push(notSaved(error));
  }
  return { status: errorMsgs.length === 0, errorMsgs };
}

const saveOnServers = (changes: ReadonlyMap<number, FlagChange>): Promise<Map<number, unknown>> =>
  withSessions((sessions) =>
    onLetters(sessions, [...changes.keys()], async (places) => {
      const [server] = places;
      // What has gone from its server goes here too, with the next synchronisation.
      if (!server) return;
      const session = await sessions.of(server.accountId);
      for (const isSet of [true, false])
        for (const [bits, letters] of groupByKey(places, ({ id }) => bitsOf(changes.get(id)!, isSet)))
          if (bits !== 0)
            await session.storeFlagsOfManyAsync(
              server.path,
              letters.map(({ UID }) => UID),
              isSet ? 'StoreFlagsKindAdd' : 'StoreFlagsKindRemove',
              bits,
            );
    }),
  );
