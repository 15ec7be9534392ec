import type { ErrorMsg } from '../../../types/errors';
import type { MailFolder } from '../../../types/mailFolder';
import { asErrorMsg } from '../../failure';
import { deleteInBatches } from '../messages/removeMessages';
import { IS_DELETED_WITH_FOLDER } from '../messages/unsettledMessages';
import { newId } from '../newId';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';

/** Runs `change`, and returns an error record if it throws. */
function attempt(title: string, functionName: string, change: () => unknown): ErrorMsg | undefined {
  try {
    change();
    return undefined;
  } catch (error) {
    return asErrorMsg(error, functionName, { title });
  }
}

export const saveMailFolder = (
  store: Store,
  folder: { readonly path: string; readonly flags: number },
  accountId: number,
  decodedPath: string,
  isLocal: number,
): ErrorMsg | undefined =>
  attempt(`Не удалось сохранить папку ${decodedPath}`, 'syncFolders', () =>
    store.transaction(() =>
      insertRow(store, 'Folder', {
        id: newId(store, 'Folder'),
        name: folder.path,
        decodedName: decodedPath,
        flags: folder.flags,
        accountId,
        local: isLocal,
      }),
    ),
  );

/** Sets whether the folder exists on the server (0) or only on this device (1). */
export const editMailFolderLocation = (
  store: Store,
  folderName: string,
  accountId: number,
  decodedPath: string,
  isLocal: number,
): ErrorMsg | undefined =>
  attempt(`Не удалось синхронизировать папку на сервере ${decodedPath}`, 'syncFolders', () =>
    store.run('UPDATE Folder SET local = ? WHERE accountId = ? AND name = ?', isLocal, accountId, folderName),
  );

/**
 * Stores that a folder exists on the server under `path`. Call this when a folder that was only on this device has been created
 * on the server, or when another program has renamed a folder there.
 */
export function moveFolderToServer(
  store: Store,
  folderId: number,
  { path, flags }: { readonly path: string; readonly flags: number },
  decodedName?: string,
): void {
  store.run(
    'UPDATE Folder SET name = ?, flags = ?, local = 0, decodedName = coalesce(?, decodedName) WHERE id = ?',
    path,
    flags,
    decodedName ?? null,
    folderId,
  );
}

export function setFolderFlags(store: Store, folderId: number, flags: number): void {
  store.run('UPDATE Folder SET flags = ? WHERE id = ?', flags, folderId);
}

/** Call this when the server spells the path of a folder differently than the database, such as "INBOX" for "Inbox". */
export function setFolderPath(store: Store, folderId: number, path: string): void {
  store.run('UPDATE Folder SET name = ? WHERE id = ?', path, folderId);
}

export const setMailFolders = (
  store: Store,
  folder: { readonly path: string },
  accountId: number,
  decodedPath: string,
  isLocal: number,
): ErrorMsg | undefined => editMailFolderLocation(store, folder.path, accountId, decodedPath, isLocal);

/**
 * Deletes the account's folders with this name from the database: folders that exist only on this device if `local` is set,
 * otherwise those of the server, with their letters. If a folder has letters that are stored only on this device or are being
 * moved, it stays, as a local folder.
 */
export async function removeMailFolder(
  store: Store,
  folder: { readonly name: string },
  accountId: number,
  decodedPath: string,
  local?: boolean,
): Promise<ErrorMsg | undefined> {
  try {
    const folders = store.rows<Pick<MailFolder, 'id'>>(
      'SELECT id FROM Folder WHERE accountId = ? AND name = ? AND local = ?',
      accountId,
      folder.name,
      local ?? false,
    );
    for (const { id } of folders) await removeFolder(store, id, local ?? false);
    return undefined;
  } catch (error) {
    const title = `Не удалось удалить папку ${decodedPath}`;
    return asErrorMsg(error, 'removeSpecialUseFolders', { title });
  }
}

async function removeFolder(store: Store, folderId: number, isLocal: boolean): Promise<void> {
  const finish = () => {
    const isKept = hasRow(store, 'SELECT 1 FROM Preview WHERE folderId = ? LIMIT 1', folderId);
    const change = isKept ? 'UPDATE Folder SET local = 1 WHERE id = ?' : 'DELETE FROM Folder WHERE id = ?';
    store.run(change, folderId);
  };
  // The letters of a local folder exist only on this device, so none is deleted. `finish` keeps the folder if it has any.
  if (isLocal) return store.transaction(finish);
  const ofServer = `SELECT id FROM Preview WHERE folderId = @folderId AND ${IS_DELETED_WITH_FOLDER}`;
  await deleteInBatches(store, ofServer, { folderId }, finish);
}
