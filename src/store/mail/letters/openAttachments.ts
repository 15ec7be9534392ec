import type { ListedAttachment } from '../../../types/messageAttachment';
import { isFileEncrypted, isSignatureExtension } from '../../../shared/files/extensions';
import { contactsActions } from '../../contacts/contactsSlice';
import { withPathAsId } from '../../documents/archive';
import { openSignTab, openVerifyTab } from '../../documents/openTabs';
import { requestMain } from '../../requests/requestMain';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import type { AttachedFile } from '../messagesState';
import { type Attachment, extensionOf, writeCopies } from './writeCopies';

/** Saves attachments where the user chooses; several are saved as one archive. */
export const saveAttachments = (
  route: string,
  attachedFiles: readonly ListedAttachment[],
): AppThunk<Promise<void>> => withFailureNotice(route, () => requestMain('saveFile', { attachedFiles }));

/** Asks the user which address book the contacts of an attachment are to be imported into. */
export const importAttachedContacts = (
  route: string,
  attachment: ListedAttachment,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    // Import a copy, because another file may replace the stored one before the user has chosen an address book.
    const [copy] = await writeCopies([attachment], []);
    if (copy) dispatch(contactsActions.setImportedFile({ path: copy.path }));
  });

/** Whether only this program can show the content: signatures and encrypted files. */
const isForVerifying = (name: string | null | undefined): boolean =>
  isSignatureExtension(extensionOf(name)) || isFileEncrypted(extensionOf(name));

interface FromLetter {
  /** All files of the letter. The documents of detached signatures are copied from these. */
  readonly files?: readonly Attachment[];
  readonly wasEncrypted?: boolean;
}

/**
 * Opens copies of attachments: with the default program of the system, or in a new tab for signing or verifying. Signatures and
 * encrypted files always open in a tab.
 */
export const openAttachments = (
  route: string,
  chosen: readonly Attachment[],
  how: 'system' | 'sign' | 'verify',
  { files: all = chosen, wasEncrypted }: FromLetter = {},
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const justOpen = how === 'system' && !chosen.some(({ filename }) => isForVerifying(filename));
    if (justOpen) {
      await requestMain('saveFileInTmp', { attachedFiles: chosen, justOpen });
      return;
    }
    const copies = withPathAsId(await writeCopies(chosen, all));
    const files = copies.map((file) => (wasEncrypted ? { ...file, wasEncrypted } : file));
    dispatch(
      how === 'sign'
        ? openSignTab({ files, parentRoute: route, askedIn })
        : openVerifyTab({ files, parentRoute: route, askedIn }),
    );
  });

/** Opens one of the files `attached` to a letter being written. */
export const openAttachedFile = (
  route: string,
  { path, name: filename, content, size }: AttachedFile,
  attached: readonly AttachedFile[],
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    if (!path) {
      // Without a path, the file comes from another letter and must be written to disk first.
      const others = attached.filter((one) => !one.path && one.name !== filename);
      const files = others.map((one) => ({ filename: one.name, content: one.content, size: one.size }));
      await dispatch(openAttachments(route, [{ filename, content, size }], 'system', { files }));
      return;
    }
    if (!isForVerifying(filename)) {
      await requestMain('openPath', { path, onlyOpen: true });
      return;
    }
    const askedIn = selectCurrentRoute(getState());
    const { data, errorMsgs } = await invokeBackend('getPropertiesByFilePath', { file: path });
    dispatch(notifyFailure(route, errorMsgs));
    if (data?.length) dispatch(openVerifyTab({ files: withPathAsId(data), parentRoute: route, askedIn }));
  });
