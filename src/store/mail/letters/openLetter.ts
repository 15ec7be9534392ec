/*
 * Opens a letter from the list. A draft is handed to the editor and nothing else happens; any
 * other letter gets a tab first, then its content from the database, and is finally marked as
 * read. The content is stored under the id of the opened letter, even if it is a whole
 * conversation.
 */
import { FolderFlag } from '../../../constants/mailFlags';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { userActions } from '../../user/userSlice';
import { openStoredDraft } from '../drafts/openStoredDraft';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { selectIsGrouped } from './chosenLetters';
import { markRead } from './markRead';

/** Opens a letter in a tab of its own, with its whole conversation where letters are grouped; a draft to be written on. */
export const openLetter =
  (letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { id, threadId, Subject, profileId, Folder_ID } = letter;
    const state = getState();
    const folder = state.messages.folders[profileId]?.find((one) => one.id === Folder_ID);
    // An unknown folder or one without flags counts as 0, so its letter opens for reading.
    if ((folder?.flags ?? 0) & FolderFlag.FolderFlagDrafts) {
      await dispatch(openStoredDraft(letter));
      return;
    }
    const label = Subject || 'Без темы';
    dispatch(userActions.createNewTab({ route: `/viewMessage/:${id}`, label, parentRoute: MAIL_ROUTE }));
    try {
      // Both branches give an array. A letter without a `threadId` is read alone even where
      // letters are grouped.
      const preview =
        selectIsGrouped(state) && threadId
          ? await invokeBackend('getMessageThreadById', threadId)
          : [await invokeBackend('getMessageById', id)];
      dispatch(messagesActions.changeMessagesToView({ key: id, preview }));
      // Only reached once the content has been read, so a letter that failed to load stays unread.
      await dispatch(markRead(MAIL_ROUTE, [letter], true));
    } catch (error) {
      dispatch(tellFailure(MAIL_ROUTE, error));
    }
  };
