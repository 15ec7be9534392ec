import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';

/**
 * Empties local folders of an account before they are deleted. Their letters are kept on this device (`areKept`) or deleted for
 * ever. Returns the names of folders that could not be emptied.
 */
export const emptyFolders =
  (
    route: string,
    accountId: number,
    names: readonly string[],
    areKept: boolean,
  ): AppThunk<Promise<readonly string[]>> =>
  async (dispatch) => {
    const full: string[] = [];
    for (const name of names)
      try {
        await emptyFolder(accountId, name, areKept);
      } catch (error) {
        dispatch(notifyFailure(route, error));
        full.push(name);
      }
    return full;
  };

async function emptyFolder(accountId: number, name: string, areKept: boolean): Promise<void> {
  const folders = await invokeBackend('getAllMailFolders', accountId);
  const folder = folders.find((one) => one.local && one.name === name);
  if (!folder) return;
  const folderId = folder.id;
  const letters = await invokeBackend('getMessages', { accountId, folderId, isBrief: true });
  if (letters.length === 0) return;
  const refs = letters.map(({ id, messageId }) => ({ id, messageId, folderId, accountId }));
  const { data, errorMsgs = [] } = areKept
    ? await invokeBackend('movingMessagesToFolders', {
        messagesToMove: refs,
        targetFolderId: 0,
        accountId,
        isFolderNotExist: true,
      })
    : await invokeBackend('deleteMessage', { accountId, folderId, messagesToRemove: refs });
  const failures = [...errorMsgs, ...(data?.suberrors ?? [])];
  if (failures.length > 0) throw failures;
}
