import type { DocumentFileEntry } from '../../types/documents';
import { tabFolder } from '../../shared/tabFolder';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { routeFamily, tabKey } from '../user/routes';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { checkAttachmentsAvailability } from './attachments';
import { documentsActions } from './documentsSlice';
import { revalidateFiles } from './revalidateFiles';

/**
 * Opens a listed document in the system's default program. For a signed or encrypted file this is its content, extracted into the
 * folder of the tab; for a detached signature, the signed document.
 */
export const openDocument =
  (route: string, file: DocumentFileEntry): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { found, failures } = await checkAttachmentsAvailability([file]);
    dispatch(notifyFailure(route, failures));
    if (found.length === 0) return;
    const [now] = await dispatch(revalidateFiles(route, [file], 'не открыт', { isOpened: true }));
    if (!now) return;
    const { path, signProps } = now;
    const isOpen = await dispatch(
      withFailureNotice(route, async () => {
        await requestMain('openPath', {
          path: signProps?.[0]?.originalFile ?? path,
          tabDirName: tabFolder({ route: routeFamily(route), index: tabKey(route) }),
        });
        return true;
      }),
    );
    if (isOpen) dispatch(documentsActions.noteSeen({ files: [now] }));
  };
