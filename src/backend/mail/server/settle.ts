import type { UnsettledMessage } from '../../database/messages/unsettledMessages';
import { dataBase } from '../../singletons';
import { findAgain } from './findAgain';
import { locate } from './placeOf';
import { serverFolder } from './serverFolders';
import type { ServerSessions } from './ServerSessions';
import { readStoredLetter } from './storedLetter';

/**
 * Ends what was cut off of an action on the letter: afterwards its server holds what the store says. To be called before the
 * next action; `onLetter` does so. A server that refuses is asked again the next time.
 */
export async function settle(sessions: ServerSessions, previewId: number): Promise<void> {
  const letter = dataBase.getUnsettledMessage(previewId);
  if (!letter) return;
  if (letter.movingTo !== null && (await follow(sessions, letter, letter.movingTo))) return;
  if (letter.localMessage !== 1) await stay(sessions, letter);
  else if (letter.movingTo === null) {
    // Without a source here the server's copy is the only one after all.
    if ((await dataBase.getSourceSize(previewId)) === 0) return giveBack(sessions, letter);
    await removeServerCopy(sessions, letter);
  }
  dataBase.markAsSettled(previewId);
}

/** When the copy has arrived, the old one goes and the letter stands in its new place. */
async function follow(
  sessions: ServerSessions,
  letter: UnsettledMessage,
  folderId: number,
): Promise<boolean> {
  const target = serverFolder(folderId);
  if (!target) return false;
  const session = await sessions.of(target.accountId);
  const UID = await findAgain(session, target, await readStoredLetter(letter.id));
  if (!UID) return false;
  if (letter.folderId !== folderId) {
    if (letter.localMessage !== 1) await removeServerCopy(sessions, letter);
    const [failure] = await dataBase.moveMessages([{ previewId: letter.id, UID }], { folderId });
    if (failure) throw new Error(failure.text);
  }
  dataBase.markAsOnServer(letter.id, UID);
  return true;
}

async function removeServerCopy(sessions: ServerSessions, { id, folderId }: UnsettledMessage): Promise<void> {
  const folder = serverFolder(folderId);
  if (!folder) return;
  const session = await sessions.of(folder.accountId);
  const UID = await locate(session, folder, id);
  if (UID) await session.deleteMessageAsync(folder.name, UID);
}

async function giveBack(sessions: ServerSessions, { id, folderId }: UnsettledMessage): Promise<void> {
  const folder = serverFolder(folderId);
  const UID = folder && (await locate(await sessions.of(folder.accountId), folder, id));
  if (UID) dataBase.markAsOnServer(id, UID);
  else dataBase.markAsSettled(id);
}

/** The letter has not gone anywhere. When its folder was numbered anew since, it gets its new number. */
async function stay(sessions: ServerSessions, letter: UnsettledMessage): Promise<void> {
  if (letter.UID || !serverFolder(letter.folderId)) return;
  await giveBack(sessions, letter);
  // The server has it nowhere: then it is kept here.
  if (!dataBase.getUidById(letter.id)) dataBase.setMessageIsLocal(letter.id, true);
}
