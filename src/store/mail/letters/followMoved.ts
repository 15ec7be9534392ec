import { PREVIEW_LENGTH, previewToMail } from '../../../shared/mail/mailMessages';
import { letterFingerprint } from '../../../shared/mail/letterFingerprint';
import type { MailMessage } from '../../../types/mailMessage';
import type { ProfileChanges } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { userActions } from '../../user/userSlice';
import { replaceLastReadId } from '../list/showLetter';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { isInDrafts } from './isInDrafts';
import { verifyOrDecryptMessage } from './verifyOrDecryptMessage';

const contentOf = ({ From, Subject, Date, preview, content, isDecrypted }: MailMessage): string => {
  // `preview` is only the beginning of a long letter. Compare the whole text then, because two letters may differ only at the
  // end, for example in a sum.
  const text = preview.length < PREVIEW_LENGTH ? preview : content;
  // Leave out the text of an encrypted letter, because only the opened row has it decrypted.
  return letterFingerprint(From, Subject, `${Date} ${isDecrypted || text}`);
};

/**
 * If another program moves a letter, a sync stores it as a new row and deletes the old one. Where the letter is open, this
 * shows the new row, so that the user can still move or delete it.
 */
export const followMoved =
  (changes: readonly ProfileChanges[]): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const accounts = new Set(
      changes
        .filter(({ folderChanges }) =>
          folderChanges.some(({ recieved, removed }) => recieved.length > 0 || removed.length > 0),
        )
        .map(({ accountId }) => accountId),
    );
    const opened = Object.values(getState().messages.messagesToView)
      .flat()
      // Drafts are left out: each save gives them a new row, and their editor keeps track of it.
      .filter((letter) => accounts.has(letter.profileId) && !isInDrafts(getState(), letter));
    if (opened.length === 0) return;
    const moved = await invokeBackend(
      'findMovedLetters',
      opened.map(({ id, Message_ID, profileId }) => ({
        previewId: id,
        messageId: Message_ID ?? '',
        accountId: profileId,
      })),
    );
    for (const { previewId, preview } of moved) {
      const [letter] = previewToMail([preview]);
      // Compare the content, because senders can choose any Message-ID.
      const isSame = opened.some((old) => old.id === previewId && contentOf(old) === contentOf(letter!));
      if (isSame) dispatch(showInPlaceOf(previewId, letter!));
    }
  };

const showInPlaceOf =
  (id: number, letter: MailMessage): AppThunk =>
  (dispatch, getState) => {
    replaceLastReadId(id, letter.id);
    dispatch(messagesActions.replaceOpened({ id, letter }));
    const { messageToShow, signDetailsRoute = MAIL_ROUTE } = getState().user;
    if (messageToShow?.id !== id) return;
    // Check the new row, because a pending check of the old one will fail.
    dispatch(userActions.setMessageToShow(letter));
    void dispatch(verifyOrDecryptMessage(signDetailsRoute, letter));
  };
