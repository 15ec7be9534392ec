import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { refreshCounts } from '../folders/refreshFolders';
import { messagesActions } from '../messagesSlice';

/** Marks letters as read or unread: at once in the window, then in the store and on their servers. False when that fails. */
export const markRead =
  (route: string, letters: readonly MailMessage[], isViewed: boolean): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    const changed = letters.filter((letter) => letter.isViewed !== isViewed);
    if (changed.length === 0) return true;
    const ids = changed.map(({ id }) => id);
    dispatch(messagesActions.changeReadMessages({ ids, isViewed }));
    try {
      const { errorMsgs } = await invokeBackend(
        'processFlagChanges',
        changed.map(({ id, profileId, Folder_ID }) => ({
          previewId: id,
          accountId: profileId,
          folderId: Folder_ID,
          isViewed,
        })),
      );
      if (errorMsgs?.length) dispatch(tellFailure(route, errorMsgs));
      // Whoever has counted meanwhile may have seen only some of them changed.
      if (changed.length > 1) await dispatch(refreshCounts());
      return !errorMsgs?.length;
    } catch (error) {
      dispatch(messagesActions.changeReadMessages({ ids, isViewed: !isViewed }));
      dispatch(tellFailure(route, error));
      return false;
    }
  };
