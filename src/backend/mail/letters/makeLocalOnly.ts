import { MailError } from '../../../../platform/mail/connection/MailError';
import { dataBase } from '../../singletons';
import { markAllOrNone } from '../server/markAllOrNone';
import type { ServerPlace } from '../server/locateOnServer';
import type { ServerSessions } from '../server/ServerSessions';
import { letterSource } from './letterSource';

/** Fetches the missing sources of letters that are about to lose their copy on the server. */
export async function fetchSources(previewIds: readonly number[]): Promise<void> {
  for (const id of previewIds)
    // One letter that cannot be fetched must not stop the others: `expectSource` throws for it later.
    if ((await dataBase.getSourceSize(id)) === 0) await letterSource(id).catch(() => {});
}

/** Throws if the store lacks the source of a letter. Call this before its copy on the server is deleted. */
export async function expectSource(previewId: number): Promise<void> {
  if ((await dataBase.getSourceSize(previewId)) === 0)
    throw new Error(`Не удалось получить содержимое сообщения с идентификатором ${previewId}`);
}

/** Deletes letters of one folder on their server, so that their only copy is on this device. */
export async function makeLocalOnly(sessions: ServerSessions, places: readonly ServerPlace[]): Promise<void> {
  for (const { id } of places) await expectSource(id);
  const [server] = places;
  if (!server) return;
  markAllOrNone(places, (place) => dataBase.markAsKeptHere(place));
  await deleteThere(sessions, server, places);
  dataBase.transaction(() => places.forEach(({ id }) => dataBase.markAsSettled(id)));
}

async function deleteThere(
  sessions: ServerSessions,
  { accountId, path }: ServerPlace,
  places: readonly ServerPlace[],
): Promise<void> {
  const session = await sessions.of(accountId);
  const uids = places.map(({ UID }) => UID);
  try {
    await session.deleteManyAsync(path, uids);
  } catch (error) {
    if (!(error instanceof MailError) || error.failure !== 'refused') throw error;
    // Letters that the server has not deleted are not local after all.
    const shown = new Set((await session.identifyManyAsync(path, uids)).map(({ uid }) => uid));
    for (const { id, UID } of places) if (shown.has(UID)) dataBase.markAsOnServer(id, UID);
    throw error;
  }
}
