import type { ErrorMsg } from '../../../types/errors';
import type { MailFolder } from '../../../types/mailFolder';
import { asErrorMsg } from '../../failure';
import { removeSome } from '../messages/removeMessages';
import { newId } from '../newId';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';

/** Runs the change; a failure becomes a record for the caller's list. */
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

/** Says whether the folder exists on the server (0) or only here (1). */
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

export const setMailFolders = (
  store: Store,
  folder: { readonly path: string },
  accountId: number,
  decodedPath: string,
  isLocal: number,
): ErrorMsg | undefined => editMailFolderLocation(store, folder.path, accountId, decodedPath, isLocal);

/**
 * Removes the account's folders of the name with their letters, the local ones or those of the server. Letters whose
 * only copy is here are never removed: their folder stays, as a local one.
 */
export const removeMailFolder = (
  store: Store,
  folder: { readonly name: string },
  accountId: number,
  decodedPath: string,
  local?: boolean,
): ErrorMsg | undefined =>
  attempt(`Не удалось удалить папку ${decodedPath}`, 'removeSpecialUseFolders', () => {
    const folders = store.rows<Pick<MailFolder, 'id'>>(
      'SELECT id FROM Folder WHERE accountId = ? AND name = ? AND local = ?',
      accountId,
      folder.name,
      local ?? false,
    );
    for (const { id } of folders) removeFolder(store, id, local ?? false);
  });

function removeFolder(store: Store, folderId: number, isLocal: boolean): void {
  // No server has what lies in a local folder, marked or not.
  const ofServer = 'SELECT id FROM Preview WHERE folderId = @folderId AND localMessage IS NOT 1';
  if (!isLocal) while (removeSome(store, ofServer, { folderId }));
  store.transaction(() => {
    const isKept = hasRow(store, 'SELECT 1 FROM Preview WHERE folderId = ? LIMIT 1', folderId);
    const change = isKept ? 'UPDATE Folder SET local = 1 WHERE id = ?' : 'DELETE FROM Folder WHERE id = ?';
    store.run(change, folderId);
  });
}
