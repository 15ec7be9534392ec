import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { MessageIdentity } from '../../../../platform/mail/imap/types';
import { dataBase } from '../../singletons';
import { findUidOnServer, type Find } from './findUidOnServer';
import type { ServerSessions } from './ServerSessions';
import { ensureFolderOpened, serverFolder, type ServerFolder } from './serverFolders';
import { hasSameIdAndSize, isSameLetter, readStoredLetter } from './storedLetter';

export interface ServerPlace {
  readonly id: number;
  readonly folderId: number;
  readonly UID: number;
  readonly accountId: number;
  /** The path of the folder on the server. */
  readonly path: string;
}

type Shown = ReadonlyMap<number, MessageIdentity>;

/** Asks the server for the letters with the stored UIDs of `ids`. Returns them by UID. */
async function askFor(session: IMAPSession, folder: ServerFolder, ids: readonly number[]): Promise<Shown> {
  await ensureFolderOpened(session, folder);
  // Read the UIDs after the folder is open, because opening it may reset them.
  const uids = ids.map((id) => dataBase.getUidById(id)).filter((uid) => uid > 0);
  const shown = await session.identifyManyAsync(folder.name, uids);
  return new Map(shown.map((letter) => [letter.uid, letter]));
}

/** Returns the UID of the letter in `folder`, or 0. Searches the folder if the stored UID does not belong to this letter. */
export async function resolveUid(
  session: IMAPSession,
  folder: ServerFolder,
  previewId: number,
  known?: Shown,
  find: Find = findUidOnServer,
): Promise<number> {
  const shown = known ?? (await askFor(session, folder, [previewId]));
  const uid = dataBase.getUidById(previewId);
  const found = shown.get(uid);
  if (found && (await hasSameIdAndSize(previewId, found))) return uid;
  const letter = await readStoredLetter(previewId);
  if (found && (await isSameLetter(letter, found, session, folder.name))) return uid;
  return find(session, folder, letter);
}

const folderOf = (previewId: number): ServerFolder | undefined => {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  return folderId && !dataBase.getMessageIsLocal(previewId) ? serverFolder(folderId) : undefined;
};

/**
 * Returns where the letter is now, or undefined if no IMAP server has it. Corrects the stored UID. Call this right before each
 * command about a letter, because stored UIDs may be outdated.
 */
export async function locateOnServer(
  sessions: ServerSessions,
  previewId: number,
  shown?: Shown,
): Promise<ServerPlace | undefined> {
  const folder = folderOf(previewId);
  if (!folder) return undefined;
  const UID = await resolveUid(await sessions.of(folder.accountId), folder, previewId, shown);
  const now = dataBase.getMessagePreviewInfoById(previewId);
  // If the letter was moved during the search, look in its new folder.
  if (now && now.folderId !== folder.id) return locateOnServer(sessions, previewId);
  if (!now || !UID) return undefined;
  if (dataBase.getUidById(previewId) !== UID) dataBase.markAsOnServer(previewId, UID);
  return { id: previewId, folderId: folder.id, UID, accountId: folder.accountId, path: folder.name };
}

/** `locateOnServer` for many letters of one folder, with a single request. Leaves out letters that the server does not have. */
export async function placesOf(
  sessions: ServerSessions,
  previewIds: readonly number[],
): Promise<ServerPlace[]> {
  const folder = previewIds.map(folderOf).find((one) => one !== undefined);
  const shown = folder && (await askFor(await sessions.of(folder.accountId), folder, previewIds));
  const places: ServerPlace[] = [];
  for (const id of previewIds) {
    const place = await locateOnServer(sessions, id, folderOf(id)?.id === folder?.id ? shown : undefined);
    if (place) places.push(place);
  }
  return places;
}
