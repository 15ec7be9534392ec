import { decodeFolderPath } from '../../../../../platform/mail/imap/folderPath';
import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { ServerFolder } from '../../../../../platform/mail/imap/types';
import { FolderFlag, SPECIAL_FOLDERS } from '../../../../constants';
import type { ErrorMsg } from '../../../../types/errors';
import type { MailFolder } from '../../../../types/mailFolder';
import { asErrorMsg } from '../../../failure';
import { dataBase } from '../../../singletons';
import { queueSentForUpload } from '../../sending/queueSentForUpload';
import { shownFolderName } from '../../shownFolderName';
import { adoptRenamedFolders } from './adoptRenamedFolders';

export interface FolderSyncResult {
  readonly errorMsgs: readonly ErrorMsg[];
  /** Whether the list of folders has changed. */
  readonly needToRefreshFolders: boolean;
}

/** Updates the stored folders of the account from the server's list. Rejects if the server does not return one. */
export async function syncFolders(session: IMAPSession, accountId: number): Promise<FolderSyncResult> {
  // Read before the request, so that a folder created during it does not count as deleted on the server.
  const before = dataBase.getMessagesFolders(accountId);
  const shown = await session.fetchAllFoldersAsync().catch((error: unknown) => {
    throw asErrorMsg(error, 'syncFolders', { title: 'Не удалось получить папки почтового аккаунта' });
  });
  const stored = takeSpellings(before, shown);
  const paths = new Set(shown.map(({ path }) => path));
  const missing = stored.filter(({ name }) => !paths.has(name ?? ''));
  const storedPaths = new Set(stored.map(({ name }) => name));
  const renamed = await adoptRenamedFolders(
    session,
    accountId,
    missing.filter(isOrdinary),
    shown.filter(
      (folder) => isOrdinary(folder) && !storedPaths.has(folder.path) && !isInTrash(folder, shown),
    ),
  );
  const gone = missing.filter(({ id }) => !renamed.has(id));
  // No `await` from here until the new folders are stored, or else a parallel sync could add them as well.
  const known = new Set(dataBase.getMessagesFolders(accountId).map(({ name }) => name));
  // Some servers list a folder twice.
  const added = shown.filter(({ path }) => !known.has(path) && known.add(path));
  // With one transaction for each, thousands of folders would take minutes.
  const failures = dataBase.transaction(() => added.map((folder) => addFolder(accountId, folder)));
  const hasOpened = await takeClosed(accountId, shown);
  const hasNewPurposes = await takePurposes(accountId, shown);
  for (const folder of gone) failures.push(await removeFolder(accountId, folder));
  return {
    errorMsgs: failures.filter((failure) => failure !== undefined),
    needToRefreshFolders: failures.length > 0 || renamed.size > 0 || hasOpened || hasNewPurposes,
  };
}

const plainPath = (path: string | null): string =>
  decodeFolderPath(path ?? '')
    .replace(/^[/.\\]/, '')
    .replace(/^inbox$/i, 'INBOX');

/**
 * Updates paths that earlier versions have stored in another spelling, such as "Inbox". Otherwise the folder would be deleted
 * with its letters and added again, and the rules would run on all of them once more.
 */
function takeSpellings<Folder extends Pick<MailFolder, 'id' | 'name'>>(
  stored: readonly Folder[],
  shown: readonly ServerFolder[],
): Folder[] {
  const known = new Set(stored.map(({ name }) => name));
  const paths = new Set<string | null>(shown.map(({ path }) => path));
  const unknown = new Map(
    shown.filter(({ path }) => !known.has(path)).map(({ path }) => [plainPath(path), path]),
  );
  return stored.map((folder) => {
    if (paths.has(folder.name)) return folder;
    const plain = plainPath(folder.name);
    const name = unknown.get(plain);
    if (name === undefined) return folder;
    unknown.delete(plain);
    dataBase.setFolderPath(folder.id, name);
    return { ...folder, name };
  });
}

type SpecialName = keyof typeof SPECIAL_FOLDERS;
const SPECIAL_NAMES = Object.keys(SPECIAL_FOLDERS) as SpecialName[];

const ALL_PURPOSES = Object.values(SPECIAL_FOLDERS).reduce((all, flag) => all | flag, 0);

/** Whether a folder can hold letters and has no special purpose, such as Inbox or Sent. */
const isOrdinary = ({ flags }: Pick<MailFolder, 'flags'>): boolean =>
  ((flags ?? 0) & (ALL_PURPOSES | FolderFlag.FolderFlagNoSelect | FolderFlag.FolderFlagInbox)) === 0;

/**
 * Many programs delete a folder by moving it into the trash. That must not count as renaming, or else rules would keep moving
 * letters there.
 */
const isInTrash = ({ path }: ServerFolder, shown: readonly ServerFolder[]): boolean =>
  shown.some((folder) => folder.flags & FolderFlag.FolderFlagTrash && path.startsWith(folder.path));

const purposesOf = ({ flags }: ServerFolder): SpecialName[] =>
  SPECIAL_NAMES.filter((name) => flags & SPECIAL_FOLDERS[name]);

/** The local folder for a purpose, such as Sent, which is used while the server has none. */
const ownFolder = (accountId: number, purpose: SpecialName | undefined): MailFolder | undefined =>
  dataBase.getFoldersForAccount(accountId).find(({ name, local }) => local === 1 && name === purpose);

function addFolder(accountId: number, folder: ServerFolder): ErrorMsg | undefined {
  const purposes = purposesOf(folder);
  const own = ownFolder(accountId, purposes[0]);
  if (own) {
    dataBase.moveFolderToServer(own.id, folder);
    queueSentForUpload(own);
  } else {
    const failure = dataBase.saveMailFolder(folder, accountId, shownFolderName(folder.path), 0);
    if (failure) return failure;
  }
  purposes.forEach((name) => saveSpecialFoldersParamsDB(accountId, name));
  return undefined;
}

/**
 * Updates which folders can hold letters. A deleted folder may remain as the parent of others, and a mere parent may become a
 * real folder. Deletes the stored letters of a folder that can no longer hold any, except those that are only on this device.
 * Returns whether anything has changed.
 */
async function takeClosed(accountId: number, shown: readonly ServerFolder[]): Promise<boolean> {
  const { FolderFlagNoSelect: mask } = FolderFlag;
  const closed = new Map(shown.map(({ path, flags }) => [path, flags & mask]));
  let hasChanged = false;
  for (const { id, name, flags } of dataBase.getMessagesFolders(accountId)) {
    const known = flags ?? 0;
    const isClosed = closed.get(name ?? '') ?? known & mask;
    if (isClosed === (known & mask)) continue;
    if (isClosed) await dataBase.messageClearFolderData(accountId, id);
    dataBase.setFolderFlags(id, known ^ mask);
    hasChanged = true;
  }
  return hasChanged;
}

/**
 * Updates the purpose of known folders, such as Sent, which some servers report only later. Moves letters from the local folder
 * for the same purpose there. Returns whether anything has changed.
 */
async function takePurposes(accountId: number, shown: readonly ServerFolder[]): Promise<boolean> {
  let hasChanged = false;
  const stored = dataBase.getFoldersForAccount(accountId).filter(({ local }) => local !== 1);
  const flagsOf = new Map(stored.map(({ id, flags }) => [id, flags ?? 0]));
  const setFlags = (id: number, flags: number) => {
    if (flags === flagsOf.get(id)) return;
    dataBase.setFolderFlags(id, flags);
    flagsOf.set(id, flags);
    hasChanged = true;
  };
  for (const folder of shown)
    for (const purpose of purposesOf(folder)) {
      const flag = SPECIAL_FOLDERS[purpose];
      const row = stored.find(({ name }) => name === folder.path);
      if (!row) continue;
      const others = shown.filter(({ flags }) => !(flags & flag)).map(({ path }) => path);
      for (const { id, name } of stored)
        if (others.includes(name ?? '')) setFlags(id, flagsOf.get(id)! & ~flag);
      setFlags(row.id, flagsOf.get(row.id)! | flag);
      const own = ownFolder(accountId, purpose);
      if (!own) continue;
      await takeIn(own, row);
      saveSpecialFoldersParamsDB(accountId, purpose);
      hasChanged = true;
    }
  return hasChanged;
}

/**
 * Moves all letters of a local folder into a folder of the server. Only sent letters are uploaded; the others stay stored only on
 * this computer.
 */
async function takeIn(own: MailFolder, { id: folderId }: MailFolder): Promise<void> {
  const letters = dataBase.getKeptMessages(own.id);
  const [failure] = await dataBase.moveMessages(
    letters.map((previewId) => ({ previewId })),
    { folderId, makeLocal: true },
  );
  if (failure) throw failure;
  queueSentForUpload({ id: folderId, flags: own.flags }, letters);
  // The database deletes the folder only if it contains no letters any more.
  await dataBase.removeMailFolder({ name: own.name ?? '' }, own.accountId, own.decodedName ?? '', true);
}

/** Stores in the settings of the account that its server has a folder for this purpose. */
const saveSpecialFoldersParamsDB = (accountId: number, name: SpecialName): void =>
  dataBase.setMailDefaultFoldersOtherParams(accountId, {
    [name]: {
      name,
      flag: SPECIAL_FOLDERS[name],
      required: true,
      enabled: true,
      changed: false,
      location: 'server',
    },
  });

/**
 * Deletes a folder that the server no longer has, with its letters. Letters that are stored only on this device move to another
 * folder with the same purpose, such as Sent, or else to the inbox.
 */
async function removeFolder(
  accountId: number,
  { id, name, decodedName, flags }: Pick<MailFolder, 'id' | 'name' | 'decodedName' | 'flags'>,
): Promise<ErrorMsg | undefined> {
  const purposes = (flags ?? 0) & ALL_PURPOSES;
  const successor = dataBase
    .getFoldersForAccount(accountId)
    .find((other) => other.id !== id && (other.flags ?? 0) & purposes);
  const [inbox] = dataBase.getFolderIdsByType({ Inbox: true }, accountId);
  const folderId = successor?.id ?? inbox;
  const kept = dataBase.getKeptMessages(id);
  if (folderId)
    await dataBase.moveMessages(
      kept.map((previewId) => ({ previewId })),
      { folderId },
    );
  // Sent letters and drafts that wait for their upload must not appear in the inbox of the server.
  if (!successor) dataBase.transaction(() => kept.forEach((previewId) => dataBase.markAsFiled(previewId)));
  return dataBase.removeMailFolder({ name: name ?? '' }, accountId, decodedName ?? '', false);
}
