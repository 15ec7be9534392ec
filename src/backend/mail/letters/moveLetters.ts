import { MailError } from '../../../../platform/mail/connection/MailError';
import { isFolderMissing } from '../../../../platform/mail/imap/connect';
import type { MoveTarget } from '../../../types/messageChanges';
import { dataBase } from '../../singletons';
import { uidsOfArrivals } from '../server/findUidOnServer';
import { runBulkAction } from '../server/runBulkAction';
import { markAllOrNone } from '../server/markAllOrNone';
import type { ServerPlace } from '../server/locateOnServer';
import { serverFolder, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { expectSource, fetchSources, makeLocalOnly } from './makeLocalOnly';
import { excludeMovedLetters } from './excludeMovedLetters';

/** Moves letters within their account. Returns the failures by letter id. */
export function moveLetters(
  sessions: ServerSessions,
  previewIds: readonly number[],
  folderId: number,
): Promise<Map<number, unknown>> {
  const target = serverFolder(folderId);
  if (!target) return moveFromServers(sessions, previewIds, folderId);
  return runBulkAction(sessions, previewIds, async (places, elsewhere) => {
    await moveOnServer(sessions, places, target);
    elsewhere.forEach(expectToBeHere);
    await storeMove(
      elsewhere.map((previewId) => ({ previewId })),
      { folderId, makeLocal: true },
    );
  });
}

/** Moves letters to a folder, of any account, whose letters are kept only on this device. Returns the failures by letter id. */
export async function moveFromServers(
  sessions: ServerSessions,
  previewIds: readonly number[],
  folderId: number,
): Promise<Map<number, unknown>> {
  await fetchSources(previewIds);
  const movedOn = new Map<number, unknown>();
  const failures = await runBulkAction(sessions, previewIds, async (places, others) => {
    await makeLocalOnly(sessions, places);
    const elsewhere = await excludeMovedLetters(sessions, others, movedOn);
    for (const id of elsewhere) if (!dataBase.getMessageIsLocal(id)) await expectSource(id);
    await storeMove(
      [...places.map(({ id }) => id), ...elsewhere].map((previewId) => ({ previewId })),
      { folderId, makeLocal: true },
    );
  });
  return new Map([...failures, ...movedOn]);
}

/**
 * Call this for a letter that no server has. Throws unless the letter is stored only on this device: otherwise its server has
 * deleted it, and the next sync deletes it here, too.
 */
function expectToBeHere(previewId: number): void {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  if (folderId && serverFolder(folderId) && !dataBase.getMessageIsLocal(previewId))
    throw new MailError('gone', 'Письма больше нет на сервере');
}

async function moveOnServer(
  sessions: ServerSessions,
  places: readonly ServerPlace[],
  target: ServerFolder,
): Promise<void> {
  const apart = places.filter(({ folderId }) => folderId !== target.id);
  const [from] = apart;
  if (!from) return;
  if (from.accountId !== target.accountId) throw new Error('Сообщение уже в другом аккаунте');
  markAllOrNone(apart, (place) => dataBase.markAsMoving(place, target.id));
  const session = await sessions.of(from.accountId);
  const uids = apart.map(({ UID }) => UID);
  const told = await session.moveManyAsync(from.path, uids, target.name).catch((error: unknown) => {
    // If a folder is missing on the server, nothing was moved, so the marks are removed. Otherwise each later action would first
    // look for the letters in that folder (`finishInterruptedAction`), and fail.
    if (error instanceof MailError && isFolderMissing(error))
      apart.forEach(({ id }) => dataBase.markAsSettled(id));
    throw error;
  });
  const arrived = await uidsOfArrivals(session, target, told, apart);
  for (const [previewId, UID] of arrived) {
    // On servers with labels, the letter may already have a row in the target folder. Delete that row, as two rows must not
    // share a UID.
    const there = dataBase.getPreviewId(target.id, UID);
    if (there && there !== previewId) dataBase.messageRemove(there, target.id);
  }
  await storeMove(
    [...arrived].map(([previewId, UID]) => ({ previewId, UID })),
    { folderId: target.id },
  );
  if (arrived.size < apart.length) throw new MailError('gone', 'Письма больше нет на сервере');
}

/** Moves letters in the store only, without asking a server. */
export async function storeMove(
  letters: Parameters<typeof dataBase.moveMessages>[0],
  target: Pick<MoveTarget, 'folderId' | 'makeLocal'>,
): Promise<void> {
  const [failure] = await dataBase.moveMessages(letters, target);
  if (failure) throw failure;
}
