/*
 * Opens a letter in a tab and fills that tab from the database, while drafts go to the editor
 * instead. The tab is created before reading starts, so it is there while the database answers,
 * and is closed again if a later step fails.
 */
import { previewToMail } from '../../../shared/mail/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { openStoredDraft } from '../drafts/openStoredDraft';
import { markOpenedRead } from '../list/showLetter';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { isInDrafts } from './isInDrafts';
import { readLetters, lettersToMarkRead } from './readLetters';

/** Opens a letter in its own tab, with its whole conversation if letters are grouped. Drafts open for editing. */
export const openMessage =
  (letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { id, Subject } = letter;
    if (isInDrafts(getState(), letter)) {
      await dispatch(openStoredDraft(letter));
      return;
    }
    const label = Subject || 'Без темы';
    const route = `/viewMessage/:${id}`;
    dispatch(userActions.createNewTab({ route, label, parentRoute: MAIL_ROUTE }));
    try {
      // Rejects for a letter that no longer exists, after marking the lists for reloading.
      const preview = await dispatch(readLetters(letter));
      dispatch(messagesActions.changeMessagesToView({ key: id, preview }));
      // In a conversation of five, opening the fifth passes on the first, second and fifth letter;
      // opening the third passes on the first three.
      await dispatch(markOpenedRead(letter, lettersToMarkRead(previewToMail(preview), id)));
    } catch (error) {
      dispatch(userActions.closeTab(route));
      dispatch(notifyFailure(MAIL_ROUTE, error));
    }
  };
