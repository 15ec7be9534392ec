import { FolderFlag } from '../../../constants/mailFlags';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { refreshMailCounters } from '../folders/refreshFolders';
import { messagesActions } from '../messagesSlice';

/** Marks letters as read or unread: at once in the window, then in the store and on their servers. False when that fails. */
export const markRead =
  (route: string, letters: readonly MailMessage[], isViewed: boolean): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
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
      const { folders } = getState().messages;
      // In an account with labels other folders show the same letter.
      const hasLabels = changed.some(({ profileId }) =>
        folders[profileId]?.some(({ flags }) => (flags ?? 0) & FolderFlag.FolderFlagAllMail),
      );
      // Whoever has counted meanwhile may have seen only some of them changed.
      if (changed.length > 1 || hasLabels) await dispatch(refreshMailCounters());
      return !errorMsgs?.length;
    } catch (error) {
      dispatch(messagesActions.changeReadMessages({ ids, isViewed: !isViewed }));
      dispatch(tellFailure(route, error));
      return false;
    }
  };
