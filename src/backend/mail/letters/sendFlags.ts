import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { runBulkAction } from '../server/runBulkAction';
import type { ServerSessions } from '../server/ServerSessions';
import { isTransient } from '../sessions/isTransient';

/**
 * Gives servers the flags that were changed here; they keep those that other programs have set. Gives the reasons of servers
 * that refuse: they are not asked again. What could not be sent goes with the next synchronisation.
 */
export async function sendFlags(
  sessions: ServerSessions,
  previewIds: readonly number[],
): Promise<readonly unknown[]> {
  const failures = await runBulkAction(sessions, previewIds, async (places, elsewhere) => {
    // What has gone from its server goes here too, with the next synchronisation.
    dataBase.forgetUnsentFlags(dataBase.getUnsentFlagsOf(elsewhere));
    const [server] = places;
    if (!server) return;
    const session = await sessions.of(server.accountId);
    const uids = new Map(places.map(({ id, UID }) => [id, UID]));
    const unsent = dataBase.getUnsentFlagsOf([...uids.keys()]);
    // Where it shows in other folders, it is the same letter. What the user changes there meanwhile is still to be sent.
    const copies = dataBase.getUnsentFlagsOf(dataBase.getCopies([...uids.keys()]).map(({ id }) => id));
    for (const [field, kind] of [
      ['added', 'StoreFlagsKindAdd'],
      ['removed', 'StoreFlagsKindRemove'],
    ] as const)
      for (const [bits, letters] of groupByKey(unsent, (letter) => letter[field]))
        if (bits !== 0)
          await session.storeFlagsOfManyAsync(
            server.path,
            letters.map(({ previewId }) => uids.get(previewId)!),
            kind,
            bits,
          );
    dataBase.forgetUnsentFlags([...unsent, ...copies]);
  });
  const told = [...failures].filter(([, error]) => !isTransient(error));
  // What has failed on this device says nothing about the server.
  const refused = told.filter(([, error]) => error instanceof MailError);
  dataBase.forgetUnsentFlags(dataBase.getUnsentFlagsOf(refused.map(([id]) => id)));
  return [...new Set(told.map(([, error]) => error))];
}
