import type { ListedAttachment } from '../../../types/messageAttachment';
import { contactsActions } from '../../contacts/contactsSlice';
import { listed } from '../../documents/archive';
import { openSignTab, openVerifyTab } from '../../documents/openTabs';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk } from '../../state';
import { telling } from '../../user/telling';

/** Where the user wants them; several go into one archive. */
export const saveAttachments = (
  route: string,
  attachedFiles: readonly ListedAttachment[],
): AppThunk<Promise<void>> => telling(route, () => requestMain('saveFile', { attachedFiles }));

/** Asks into which address book the contacts of a file are to go. */
export const importAttachedContacts = (
  route: string,
  attachment: ListedAttachment,
): AppThunk<Promise<void>> =>
  telling(route, async (dispatch) => {
    const { contentPath } = attachment;
    if (contentPath) {
      dispatch(contactsActions.setImportedFile({ path: contentPath, isAttachFile: true }));
      return;
    }
    // What came encrypted is stored so.
    const [written] = (await requestMain('saveFileInTmp', { attachedFiles: [attachment] })) ?? [];
    if (written) dispatch(contactsActions.setImportedFile({ path: written.path }));
  });

/** Opens copies: with the system's program, or in a new tab that signs or verifies them. */
export const openAttachments = (
  route: string,
  attachedFiles: readonly ListedAttachment[],
  how: 'system' | 'sign' | 'verify',
): AppThunk<Promise<void>> =>
  telling(route, async (dispatch) => {
    const written = await requestMain('saveFileInTmp', { attachedFiles, justOpen: how === 'system' });
    if (!written) return;
    const files = listed(written);
    dispatch(
      how === 'sign'
        ? openSignTab({ files, parentRoute: route })
        : openVerifyTab({ files, parentRoute: route }),
    );
  });
