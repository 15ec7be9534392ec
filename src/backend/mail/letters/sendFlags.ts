import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { runBulkAction } from '../server/runBulkAction';
import type { ServerSessions } from '../server/ServerSessions';
import { isTransient } from '../sessions/isTransient';

/**
 * Sends flags that were changed here to the servers; flags set by other programs stay. Returns the errors, except temporary
 * errors of a server: the next sync sends those changes.
 */
export async function sendFlags(
  sessions: ServerSessions,
  previewIds: readonly number[],
): Promise<readonly unknown[]> {
  const failures = await runBulkAction(sessions, previewIds, async (places, elsewhere) => {
    // No IMAP server has these letters, so there is nothing to send for them.
    dataBase.forgetUnsentFlags(dataBase.getUnsentFlagsOf(elsewhere));
    const [server] = places;
    if (!server) return;
    const session = await sessions.of(server.accountId);
    const uids = new Map(places.map(({ id, UID }) => [id, UID]));
    const unsent = dataBase.getUnsentFlagsOf([...uids.keys()]);
    // On servers with labels, the copies in other folders get the same flags, so their changes count as sent, too. Changes made
    // after this line stay queued.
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
  // Forget changes that the server has refused. Errors other than `MailError` come from this device, so those changes are sent
  // again.
  const refused = told.filter(([, error]) => error instanceof MailError);
  dataBase.forgetUnsentFlags(dataBase.getUnsentFlagsOf(refused.map(([id]) => id)));
  return [...new Set(told.map(([, error]) => error))];
}
