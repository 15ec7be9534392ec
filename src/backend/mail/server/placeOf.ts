import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { MessageIdentity } from '../../../../platform/mail/imap/types';
import { dataBase } from '../../singletons';
import { findUidOnServer, type Find } from './findUidOnServer';
import type { ServerSessions } from './ServerSessions';
import { expectNumbers, serverFolder, type ServerFolder } from './serverFolders';
import { isPlainlySame, isSameLetter, readStoredLetter } from './storedLetter';

/** Where a server has a letter. The first three are what the store wants to be told before the letter goes elsewhere. */
export interface ServerPlace {
  readonly id: number;
  readonly folderId: number;
  readonly UID: number;
  readonly accountId: number;
  /** The server's path of the folder. */
  readonly path: string;
}

type Shown = ReadonlyMap<number, MessageIdentity>;

/** What the server shows under the stored numbers of letters, by number. */
async function askFor(session: IMAPSession, folder: ServerFolder, ids: readonly number[]): Promise<Shown> {
  await expectNumbers(session, folder);
  // Read only now: opening the folder may have changed them.
  const uids = ids.map((id) => dataBase.getUidById(id)).filter((uid) => uid > 0);
  const shown = await session.identifyManyAsync(folder.name, uids);
  return new Map(shown.map((letter) => [letter.uid, letter]));
}

/** The number of the letter in its folder, or 0: the stored one, when it is still this letter's. */
export async function locate(
  session: IMAPSession,
  folder: ServerFolder,
  previewId: number,
  known?: Shown,
  find: Find = findUidOnServer,
): Promise<number> {
  const shown = known ?? (await askFor(session, folder, [previewId]));
  const uid = dataBase.getUidById(previewId);
  const found = shown.get(uid);
  if (found && (await isPlainlySame(previewId, found))) return uid;
  const letter = await readStoredLetter(previewId);
  if (found && (await isSameLetter(letter, found, session, folder.name))) return uid;
  return find(session, folder, letter);
}

const folderOf = (previewId: number): ServerFolder | undefined => {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  return folderId && !dataBase.getMessageIsLocal(previewId) ? serverFolder(folderId) : undefined;
};

/**
 * Asked just before each command about a letter: what callers know of its place may be old, and another letter may have its
 * number by now. Nothing when its server does not have it.
 */
export async function placeOf(
  sessions: ServerSessions,
  previewId: number,
  shown?: Shown,
): Promise<ServerPlace | undefined> {
  const folder = folderOf(previewId);
  if (!folder) return undefined;
  const UID = await locate(await sessions.of(folder.accountId), folder, previewId, shown);
  const now = dataBase.getMessagePreviewInfoById(previewId);
  // Another run has moved the letter meanwhile.
  if (now && now.folderId !== folder.id) return placeOf(sessions, previewId);
  if (!now || !UID) return undefined;
  if (dataBase.getUidById(previewId) !== UID) dataBase.markAsOnServer(previewId, UID);
  return { id: previewId, folderId: folder.id, UID, accountId: folder.accountId, path: folder.name };
}

/** The same for many letters of one folder: the server is asked once. Those that it does not have are missing. */
export async function placesOf(
  sessions: ServerSessions,
  previewIds: readonly number[],
): Promise<ServerPlace[]> {
  const folder = previewIds.map(folderOf).find((one) => one !== undefined);
  const shown = folder && (await askFor(await sessions.of(folder.accountId), folder, previewIds));
  const places: ServerPlace[] = [];
  for (const id of previewIds) {
    const place = await placeOf(sessions, id, folderOf(id)?.id === folder?.id ? shown : undefined);
    if (place) places.push(place);
  }
  return places;
}
