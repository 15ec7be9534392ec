/*
 * Looks up rows of the Folder table by id, account, letter or kind, and writes nothing. Lookups
 * meant for the server side leave out folders that exist only on this device, so a caller must
 * pick a function by whether those folders count. An unknown id throws no error: it gives
 * undefined, an empty record or flags of 0.
 */
import { parsedFlagsToFlags } from '../../../shared/mail/mailFlags';
import type { FolderKinds, MailFolder } from '../../../types/mailFolder';
import type { Store } from '../Store';

/** The folders of the account that its server has. */
export const getMessagesFolders = (
  store: Store,
  accountId: number,
): Pick<MailFolder, 'id' | 'name' | 'decodedName' | 'flags'>[] =>
  store.rows(
    'SELECT id, name, decodedName, flags FROM Folder WHERE accountId = ? AND local = 0 ORDER BY id',
    accountId,
  );

/**
 * Includes the folders that exist only on this device, unlike `getMessagesFolders`.
 */
export const getFoldersForAccount = (store: Store, accountId: number): MailFolder[] =>
  store.rows('SELECT * FROM Folder WHERE accountId = ? ORDER BY id', accountId);

/**
 * A folder of another account gives undefined, just as an unknown id does.
 */
export const getFolder = (store: Store, folderId: number, accountId: number): MailFolder | undefined =>
  store.row<MailFolder>('SELECT * FROM Folder WHERE id = ? AND accountId = ?', folderId, accountId);

const findById = (store: Store, folderId: number): MailFolder | undefined =>
  store.row<MailFolder>('SELECT * FROM Folder WHERE id = ?', folderId);

/**
 * Both fields are missing for an unknown id, so check them before use.
 */
export function getFolderById(store: Store, folderId: number): Partial<Pick<MailFolder, 'name' | 'local'>> {
  const folder = findById(store, folderId);
  return folder ? { name: folder.name, local: folder.local } : {};
}

/**
 * 0 can mean a folder without flags or an unknown id, so it does not prove that the folder exists.
 */
export const getFolderFlags = (store: Store, folderId: number): number =>
  findById(store, folderId)?.flags ?? 0;

/**
 * The inner join finds no row if the letter or its folder is gone, and the flags are then 0.
 */
export const getMessageFolderFlags = (store: Store, previewId: number): number =>
  store.row<Pick<MailFolder, 'flags'>>(
    `SELECT folder.flags FROM Preview AS letter JOIN Folder AS folder ON folder.id = letter.folderId
     WHERE letter.id = ?`,
    previewId,
  )?.flags ?? 0;

/** Returns the folders of any kind that is set in `flag`, of one account or of all accounts. */
export const getFolderIdsByType = (store: Store, flag: FolderKinds, accountId?: number): number[] =>
  store
    .rows<Pick<MailFolder, 'id'>>(
      'SELECT id FROM Folder WHERE flags & @mask <> 0 AND (@accountId = 0 OR accountId = @accountId) ORDER BY id',
      { mask: parsedFlagsToFlags(flag), accountId: accountId ?? 0 },
    )
    .map(({ id }) => id);

/**
 * Without this check an account id of 0 would select the folders of all accounts, as
 * `getFolderIdsByType` takes 0 for "no limit".
 */
export const getFolderIdsByAccIdAndType = (store: Store, accountId: number, flag: FolderKinds): number[] =>
  accountId ? getFolderIdsByType(store, flag, accountId) : [];

/** Returns undefined for a folder that exists only on this device. */
export function getAccountIdForFolderId(store: Store, folderId: number): number | undefined {
  const folder = findById(store, folderId);
  // An unknown id gives undefined, too, so callers cannot tell it from a local folder.
  return folder?.local ? undefined : folder?.accountId;
}

/** Returns undefined for a folder that exists only on this device, like all folders of POP3 accounts. */
export const getServerFolder = (
  store: Store,
  folderId: number,
): (Pick<MailFolder, 'id' | 'accountId'> & { readonly name: string }) | undefined =>
  store.row(
    `SELECT Folder.id, Folder.accountId, Folder.name FROM Folder JOIN MailAccount ON MailAccount.id = accountId
     WHERE Folder.id = ? AND Folder.name <> '' AND coalesce(local, 0) = 0 AND incomeProtocol IS NOT 'pop'`,
    folderId,
  );

export const getAccountIdForAnyFolderId = (store: Store, folderId: number): number | undefined =>
  findById(store, folderId)?.accountId;
