import { FolderFlag } from '../../../constants/mailFlags';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { refreshMailCounters } from '../folders/refreshFolders';
import { messagesActions } from '../messagesSlice';
import type { LetterList, ListKey } from '../messagesState';

/**
 * Marks lists for reloading if they still show the old read status of these letters. Changing the status of thousands of letters
 * takes a while, and rows that were loaded in between may be outdated.
 */
const readAgainFromBefore =
  (ids: readonly number[], isViewed: boolean): AppThunk =>
  (dispatch, getState) => {
    const marked = new Set(ids);
    const isFromBefore = (row: MailMessage): boolean => row.isViewed !== isViewed && marked.has(row.id);
    const lists = Object.entries(getState().messages.lists) as [ListKey, LetterList][];
    const stale = lists.flatMap(([key, { rows }]) => (Object.values(rows).some(isFromBefore) ? key : []));
    if (stale.length > 0) dispatch(messagesActions.markListsStale(stale));
  };

/**
 * Marks letters as read or unread: at once in the window, then in the database and on their servers. Returns false if that
 * fails.
 */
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
      if (errorMsgs?.length) dispatch(notifyFailure(route, errorMsgs));
      dispatch(readAgainFromBefore(ids, isViewed));
      const { folders } = getState().messages;
      // Mail services with labels show the same letter in other folders, too, so the counters of those change as well.
      const hasLabels = changed.some(({ profileId }) =>
        folders[profileId]?.some(({ flags }) => (flags ?? 0) & FolderFlag.FolderFlagAllMail),
      );
      // Counters that were loaded during the change may include only some of the letters.
      if (changed.length > 1 || hasLabels) await dispatch(refreshMailCounters());
      return !errorMsgs?.length;
    } catch (error) {
      dispatch(messagesActions.changeReadMessages({ ids, isViewed: !isViewed }));
      dispatch(notifyFailure(route, error));
      return false;
    }
  };
