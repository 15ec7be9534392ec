/*
 * Saves a letter as an .eml file: the main process asks for the place, then the backend writes the
 * file there.
 */
import type { MailMessage } from '../../../types/mailMessage';
import { unwrapResult } from '../../requests/unwrapResult';
import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';

export const saveMessageAsEml =
  (route: string, { id, Folder_ID, Subject }: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch) => {
    // These characters are removed because file names cannot contain most of them on Windows: "Re:
    // a/b" is suggested as "Re ab.eml".
    const defaultPath = `${(Subject ?? '').replace(/[\\/|:*?"<>+]/g, '')}.eml`;
    await dispatch(
      withFailureNotice(route, async () => {
        const savePath = await requestMain('showSaveDialog', { defaultPath, title: 'Сохранение сообщения' });
        // Without a path, as when the dialog is cancelled, nothing is written and no failure is
        // shown.
        if (!savePath) return;
        unwrapResult(await invokeBackend('saveMessageToFile', { msgId: id, folderId: Folder_ID, savePath }));
      }),
    );
  };
