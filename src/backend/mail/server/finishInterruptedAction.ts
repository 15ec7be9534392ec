import type { UnsettledMessage } from '../../database/messages/unsettledMessages';
import { dataBase } from '../../singletons';
import { scheduleFolderRefresh } from '../sync/notify/folderRefresh';
import { findUidOnServer, createBatchFinder, type Find } from './findUidOnServer';
import { locate } from './placeOf';
import { serverFolder } from './serverFolders';
import type { ServerSessions } from './ServerSessions';
import { readStoredLetter } from './storedLetter';

/**
 * Ends what was cut off of an action on the letter: afterwards its server holds what the store says. To be called before the
 * next action; `runLetterAction` does so. A server that refuses is asked again the next time.
 */
export async function finishInterruptedAction(
  sessions: ServerSessions,
  previewId: number,
  find: Find = findUidOnServer,
): Promise<void> {
  const letter = dataBase.getUnsettledMessage(previewId);
  if (!letter) return;
  const search = { sessions, find };
  if (letter.movingTo !== null && (await follow(search, letter, letter.movingTo))) return;
  if (letter.localMessage !== 1) await stay(search, letter);
  else if (letter.movingTo === null) {
    // Without a source here the server's copy is the only one after all.
    if ((await dataBase.getSourceSize(previewId)) === 0) return giveBack(search, letter);
    await removeServerCopy(search, letter);
  }
  dataBase.markAsSettled(previewId);
}

/** The same for many letters: large folders are looked through once for all. Each failure is handed on. */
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

/** When the copy has arrived, the old one goes and the letter stands in its new place. */
async function follow(search: Search, letter: UnsettledMessage, folderId: number): Promise<boolean> {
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
  const UID = await locate(session, folder, id, undefined, find);
  if (UID) await session.deleteMessageAsync(folder.name, UID);
}

async function giveBack({ sessions, find }: Search, { id, folderId }: UnsettledMessage): Promise<void> {
  const folder = serverFolder(folderId);
  const UID = folder && (await locate(await sessions.of(folder.accountId), folder, id, undefined, find));
  if (UID) dataBase.markAsOnServer(id, UID);
  else dataBase.markAsSettled(id);
}

/** The letter has not gone anywhere. When its folder was numbered anew since, it gets its new number. */
async function stay(search: Search, letter: UnsettledMessage): Promise<void> {
  const folder = serverFolder(letter.folderId);
  if (dataBase.getUidById(letter.id) || !folder) return;
  // It was one of the server's letters, and somebody has deleted or moved it there.
  if (letter.movingTo === folder.id) {
    await dataBase.removeMessages([letter.id]);
    // The window would go on showing it: no folder's run tells of it.
    return scheduleFolderRefresh(folder.accountId, folder.id);
  }
  await giveBack(search, letter);
  // The server has it nowhere: then it is kept here.
  if (!dataBase.getUidById(letter.id)) dataBase.setMessageIsLocal(letter.id, true);
}
