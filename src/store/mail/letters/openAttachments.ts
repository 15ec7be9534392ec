import type { ListedAttachment } from '../../../types/messageAttachment';
import { isFileEncrypted, isSignatureExtension } from '../../../shared/files/extensions';
import { contactsActions } from '../../contacts/contactsSlice';
import { listed } from '../../documents/archive';
import { openSignTab, openVerifyTab } from '../../documents/openTabs';
import { requestMain } from '../../requests/requestMain';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import type { AttachedFile } from '../messagesState';
import { type Attachment, extensionOf, writeCopies } from './writeCopies';

/** Where the user wants them; several go into one archive. */
export const saveAttachments = (
  route: string,
  attachedFiles: readonly ListedAttachment[],
): AppThunk<Promise<void>> => withFailureNotice(route, () => requestMain('saveFile', { attachedFiles }));

/** Asks into which address book the contacts of a file are to go. */
export const importAttachedContacts = (
  route: string,
  attachment: ListedAttachment,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    // The letter's own file may be another one's by the time the user has chosen a book.
    const [copy] = await writeCopies([attachment], []);
    if (copy) dispatch(contactsActions.setImportedFile({ path: copy.path }));
  });

/** No other program shows what is in signatures and encrypted files. */
const isForVerifying = (name: string | null | undefined): boolean =>
  isSignatureExtension(extensionOf(name)) || isFileEncrypted(extensionOf(name));

interface FromLetter {
  /** All of its files: the documents of detached signatures lie beside these then. */
  readonly files?: readonly Attachment[];
  readonly wasEncrypted?: boolean;
}

/** Opens copies: with the system's program where that can read them, or in a new tab that signs or verifies them. */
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
    const copies = listed(await writeCopies(chosen, all));
    const files = copies.map((file) => (wasEncrypted ? { ...file, wasEncrypted } : file));
    dispatch(
      how === 'sign'
        ? openSignTab({ files, parentRoute: route, askedIn })
        : openVerifyTab({ files, parentRoute: route, askedIn }),
    );
  });

/** Opens a file that goes with a letter being written, one of the `attached`. */
export const openAttachedFile = (
  route: string,
  { path, name: filename, content, size }: AttachedFile,
  attached: readonly AttachedFile[],
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    if (!path) {
      // What came with another letter is no file of this computer yet.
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
    if (data?.length) dispatch(openVerifyTab({ files: listed(data), parentRoute: route, askedIn }));
  });
