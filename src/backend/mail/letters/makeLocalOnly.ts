import { MailError } from '../../../../platform/mail/connection/MailError';
import { dataBase } from '../../singletons';
import { markAllOrNone } from '../server/markAllOrNone';
import type { ServerPlace } from '../server/placeOf';
import type { ServerSessions } from '../server/ServerSessions';
import { letterSource } from './letterSource';

/** Fetches the sources that are missing, before letters are kept here alone. */
export async function fetchSources(previewIds: readonly number[]): Promise<void> {
  for (const id of previewIds)
    // A letter that cannot be fetched fails later, by itself.
    if ((await dataBase.getSourceSize(id)) === 0) await letterSource(id).catch(() => {});
}

/** Of a letter that shall have no copy on a server. */
export async function expectSource(previewId: number): Promise<void> {
  if ((await dataBase.getSourceSize(previewId)) === 0)
    throw new Error(`Не удалось получить содержимое сообщения с идентификатором ${previewId}`);
}

/** Takes letters of one folder from their server: afterwards their only copy is here. */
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
    // Letters that the server still shows are the server's again.
    const shown = new Set((await session.identifyManyAsync(path, uids)).map(({ uid }) => uid));
    for (const { id, UID } of places) if (shown.has(UID)) dataBase.markAsOnServer(id, UID);
    throw error;
  }
}
