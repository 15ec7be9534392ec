import { parseCidAddress } from '../../../shared/mail/cidAddress';
import { uuidv4 } from '../../../shared/uuidv4';
import { unwrapResult } from '../../requests/unwrapResult';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk } from '../../state';
import { messagesActions } from '../messagesSlice';
import type { AttachedFile } from '../messagesState';
import { autosaveDraft } from './saveDraft';
import { isFileRecoverable } from './draftRecovery';

/**
 * Adds an inserted picture to the files of its letter, because the database table that the window shows it from is empty after a
 * restart. Must be called before the text shows the picture, or else the text could be stored without it.
 */
export const attachInsertedPicture =
  (index: string, cid: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const question = { signCids: [], messageCids: [cid] };
    const data = unwrapResult(await requestMain('getInlineAttachesFromDB', question)) ?? [];
    // The tab may be closed.
    if (!getState().messages.messageDrafts[index]) return;
    dispatch(messagesActions.saveAttachedFiles({ index, data }));
    await dispatch(autosaveDraft(index));
  };

const isInserted = ({ contentId }: AttachedFile): boolean =>
  Boolean(contentId) && parseCidAddress(`cid:${contentId}`)?.previewId === undefined;

/** Stores inserted pictures in the database table from which the window shows them. After a restart, that table is empty. */
export async function restoreInsertedPictures(
  messageId: string,
  files: readonly AttachedFile[],
): Promise<void> {
  const images = files.filter(isInserted).map(({ name, content, contentId, size }) => ({
    ...{ name, content: content ?? '', contentId: contentId!, size: size ?? 0, contentType: '' },
  }));
  if (images.length > 0) await requestMain('restoreInlineImages', { messageId, images });
}

/** Start of a "data:" address, for the formats that mail programs recognize by the extension of the file name. */
const PASTED = /^data:image\/(png|jpe?g|gif|webp|bmp);base64,/i;

/**
 * Stores a picture that was pasted as a "data:" address and returns the "cid:" address that replaces it in the text. Returns
 * undefined for formats that `PASTED` lacks, or if a crash could still lose the stored picture: the text must then keep the
 * "data:" address, which contains it.
 */
export const storePasted =
  (index: string, address: string): AppThunk<Promise<string | undefined>> =>
  async (dispatch, getState) => {
    const [start, ending] = PASTED.exec(address) ?? [];
    if (!start || !ending || !getState().messages.messageDrafts[index]) return undefined;
    const content = decodeURIComponent(address.slice(start.length));
    const find = () =>
      getState().messages.attachedFiles[index]?.find((file) => isInserted(file) && file.content === content);
    if (!find()) {
      const size = Math.floor((content.length * 3) / 4);
      const picture = { name: `image.${ending.toLowerCase()}`, size, content, contentId: uuidv4() };
      dispatch(messagesActions.saveAttachedFiles({ index, data: [picture] }));
    }
    await dispatch(autosaveDraft(index));
    const picture = find();
    if (!picture || !isFileRecoverable(index, picture)) return undefined;
    await restoreInsertedPictures(index, [picture]);
    return `cid:${picture.contentId}`;
  };
