import { parseCidAddress } from '../../../shared/cidAddress';
import { dataOf } from '../../requests/dataOf';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk } from '../../state';
import { messagesActions } from '../messagesSlice';
import type { AttachedFile } from '../messagesState';

/** Puts a picture of the text among the files of its letter: its own place is lost when the program ends. */
export const keepInserted =
  (index: string, cid: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const question = { signCids: [], messageCids: [cid] };
    const data = dataOf(await requestMain('getInlineAttachesFromDB', question)) ?? [];
    dispatch(messagesActions.saveAttachedFiles({ index, data }));
  };

const isInserted = ({ contentId }: AttachedFile): boolean =>
  Boolean(contentId) && parseCidAddress(`cid:${contentId}`)?.previewId === undefined;

/** Lets the window show the pictures of a letter that the last end of the program has cut off. */
export async function showInsertedAgain(messageId: string, files: readonly AttachedFile[]): Promise<void> {
  const images = files.filter(isInserted).map(({ name, content, contentId, size }) => ({
    ...{ name, content: content ?? '', contentId: contentId!, size: size ?? 0, contentType: '' },
  }));
  if (images.length > 0) await requestMain('restoreInlineImages', { messageId, images });
}
