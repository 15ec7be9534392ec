import type { UnsettledMessage } from '../../database/messages/unsettledMessages';
import { dataBase } from '../../singletons';
import { scheduleFolderRefresh } from '../sync/notify/folderRefresh';
import { findUidOnServer, createBatchFinder, type Find } from './findUidOnServer';
import { resolveUid } from './locateOnServer';
import { serverFolder } from './serverFolders';
import type { ServerSessions } from './ServerSessions';
import { readStoredLetter } from './storedLetter';

/**
 * Completes an interrupted move or deletion, so that the server and the database agree again. `runLetterAction` calls this before
 * each action, so steps that the server has refused are retried.
 */
export async function finishInterruptedAction(
  sessions: ServerSessions,
  previewId: number,
  find: Find = findUidOnServer,
): Promise<void> {
  const letter = dataBase.getUnsettledMessage(previewId);
  if (!letter) return;
  const search = { sessions, find };
  if (letter.movingTo !== null && (await completeMove(search, letter, letter.movingTo))) return;
  if (letter.localMessage !== 1) await handleUnmoved(search, letter);
  else if (letter.movingTo === null) {
    // The source of the letter is not stored here, so the server has the only copy, which must not be deleted.
    if ((await dataBase.getSourceSize(previewId)) === 0) return keepServerCopy(search, letter);
    await removeServerCopy(search, letter);
  }
  dataBase.markAsSettled(previewId);
}

/** `finishInterruptedAction` for many letters, with one search per folder. Calls `fail` with each error. */
export async function finishInterruptedActions(
  sessions: ServerSessions,
  previewIds: readonly number[],
  fail: (error: unknown) => void,
): Promise<void> {
  const unsettled = previewIds.filter((id) => dataBase.getUnsettledMessage(id));
  const find = createBatchFinder(unsettled);
  for (const id of unsettled) await finishInterruptedAction(sessions, id, find).catch(fail);
}

interface Search {
  readonly sessions: ServerSessions;
  readonly find: Find;
}

/** If the letter has arrived in its new folder, deletes the old copy and stores the new place. Otherwise returns false. */
async function completeMove(search: Search, letter: UnsettledMessage, folderId: number): Promise<boolean> {
  const target = serverFolder(folderId);
  if (!target) return false;
  const session = await search.sessions.of(target.accountId);
  const UID = await search.find(session, target, await readStoredLetter(letter.id));
  if (!UID) return false;
  if (letter.folderId !== folderId) {
    if (letter.localMessage !== 1) await removeServerCopy(search, letter);
    const [failure] = await dataBase.moveMessages([{ previewId: letter.id, UID }], { folderId });
    if (failure) throw new Error(failure.text);
  }
  dataBase.markAsOnServer(letter.id, UID);
  return true;
}

async function removeServerCopy(
  { sessions, find }: Search,
  { id, folderId }: UnsettledMessage,
): Promise<void> {
  const folder = serverFolder(folderId);
  if (!folder) return;
  const session = await sessions.of(folder.accountId);
  const UID = await resolveUid(session, folder, id, undefined, find);
  if (UID) await session.deleteMessageAsync(folder.name, UID);
}

async function keepServerCopy({ sessions, find }: Search, { id, folderId }: UnsettledMessage): Promise<void> {
  const folder = serverFolder(folderId);
  const UID = folder && (await resolveUid(await sessions.of(folder.accountId), folder, id, undefined, find));
  if (UID) dataBase.markAsOnServer(id, UID);
  else dataBase.markAsSettled(id);
}

/**
 * Handles a letter that has not left its folder. If its UID is unknown because the folder got a new UIDVALIDITY, looks the letter
 * up on the server. If it is not there, deletes it here, or keeps it as the only copy if it was being moved to another folder.
 */
async function handleUnmoved(search: Search, letter: UnsettledMessage): Promise<void> {
  const folder = serverFolder(letter.folderId);
  if (dataBase.getUidById(letter.id) || !folder) return;
  // `movingTo` is the letter's own folder if the letter was on the server before the folder got new UIDs. It is no longer there,
  // so another program has deleted or moved it.
  if (letter.movingTo === folder.id) {
    await dataBase.removeMessages([letter.id]);
    // No sync result reports this deletion, so the window would keep showing the letter.
    return scheduleFolderRefresh(folder.accountId, folder.id);
  }
  await keepServerCopy(search, letter);
  // The server does not have the letter, so this is the only copy.
  if (!dataBase.getUidById(letter.id)) dataBase.setMessageIsLocal(letter.id, true);
}
