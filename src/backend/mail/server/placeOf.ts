import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { dataBase } from '../../singletons';
import { findAgain } from './findAgain';
import type { ServerSessions } from './ServerSessions';
import { expectNumbers, serverFolder, type ServerFolder } from './serverFolders';
import { isSameLetter, readStoredLetter } from './storedLetter';

/** Where a server has a letter. The first three are what the store wants to be told before the letter goes elsewhere. */
export interface ServerPlace {
  readonly id: number;
  readonly folderId: number;
  readonly UID: number;
  readonly accountId: number;
  /** The server's path of the folder. */
  readonly path: string;
}

/** The number of the letter in its folder, or 0: the stored one, when it is still this letter's. */
export async function locate(session: IMAPSession, folder: ServerFolder, previewId: number): Promise<number> {
  await expectNumbers(session, folder);
  // Read only now: opening the folder may have changed it.
  const uid = dataBase.getUidById(previewId);
  const letter = await readStoredLetter(previewId);
  const shown = uid ? await session.identifyMessageAsync(folder.name, uid) : undefined;
  if (shown && (await isSameLetter(letter, shown, session, folder.name))) return uid;
  return findAgain(session, folder, letter);
}

/**
 * Asked just before each command about a letter: what callers know of its place may be old, and another letter may have its
 * number by now. Nothing when its server does not have it.
 */
export async function placeOf(sessions: ServerSessions, previewId: number): Promise<ServerPlace | undefined> {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  const folder = folderId ? serverFolder(folderId) : undefined;
  if (!folder || dataBase.getMessageIsLocal(previewId)) return undefined;
  const UID = await locate(await sessions.of(folder.accountId), folder, previewId);
  const now = dataBase.getMessagePreviewInfoById(previewId);
  // Another run has moved it meanwhile.
  if (now && now.folderId !== folder.id) return placeOf(sessions, previewId);
  if (!now || !UID) return undefined;
  if (dataBase.getUidById(previewId) !== UID) dataBase.markAsOnServer(previewId, UID);
  return { id: previewId, folderId: folder.id, UID, accountId: folder.accountId, path: folder.name };
}
