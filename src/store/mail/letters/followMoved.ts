import { PREVIEW_LENGTH, previewToMail } from '../../../shared/mail/mailMessages';
import { letterFingerprint } from '../../../shared/mail/letterFingerprint';
import type { MailMessage } from '../../../types/mailMessage';
import type { ProfileChanges } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { userActions } from '../../user/userSlice';
import { renameRead } from '../list/showLetter';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { isInDrafts } from './isInDrafts';
import { verifyOrDecryptMessage } from './verifyOrDecryptMessage';

const contentOf = ({ From, Subject, Date, preview, content, isDecrypted }: MailMessage): string => {
  // Letters that begin alike may end in other sums.
  const text = preview.length < PREVIEW_LENGTH ? preview : content;
  // What opening an encrypted letter has shown of its text stands in no other row.
  return letterFingerprint(From, Subject, `${Date} ${isDecrypted || text}`);
};

/**
 * What another program moves to another folder comes from there as a new letter, and nothing could be done any more with the old
 * one. Where that is open, the new one takes its place.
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
      // A draft gets a new row each time it is stored, and its editor follows that.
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
      // Senders choose Message-IDs.
      const isSame = opened.some((old) => old.id === previewId && contentOf(old) === contentOf(letter!));
      if (isSame) dispatch(showInPlaceOf(previewId, letter!));
    }
  };

const showInPlaceOf =
  (id: number, letter: MailMessage): AppThunk =>
  (dispatch, getState) => {
    renameRead(id, letter.id);
    dispatch(messagesActions.replaceOpened({ id, letter }));
    const { messageToShow, signDetailsRoute = MAIL_ROUTE } = getState().user;
    if (messageToShow?.id !== id) return;
    // A check of the old one that is under way finds nothing any more.
    dispatch(userActions.setMessageToShow(letter));
    void dispatch(verifyOrDecryptMessage(signDetailsRoute, letter));
  };
