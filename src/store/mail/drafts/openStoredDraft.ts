import type { MailMessage } from '../../../types/mailMessage';
import type { StoredAttachment } from '../../../types/messageAttachment';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { userActions } from '../../user/userSlice';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import { type AttachedFile, MAIL_ROUTE } from '../messagesState';
import { habitsOf } from './openNewLetter';

/** An attachment of a stored letter as one of a letter being written. */
export const toAttachedFile = ({ filename, size, content, contentId }: StoredAttachment): AttachedFile => ({
  name: filename ?? '',
  size: size ?? 0,
  content: content ?? '',
  extname: /\.[^.]*$/.exec(filename ?? '')?.[0] ?? '',
  contentId: contentId ?? undefined,
});

/** The user goes on with a draft. Its tab is known by the stored row: Message-IDs of others can be anything. */
export const openStoredDraft =
  (letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const index = String(letter.id);
    const route = `/messageDraft/:${index}`;
    if (!getState().messages.messageDrafts[index])
      try {
        const [row, content, attachments] = await Promise.all([
          invokeBackend('getMessageById', letter.id),
          invokeBackend('getMessageContentById', letter.id),
          invokeBackend('getAttachments', letter.id),
        ]);
        const { sign, encrypt } = habitsOf(selectAccount(getState(), letter.profileId));
        const message = { ...letter, preview: row.plainText ?? '', content };
        dispatch(messagesActions.saveMessageDraft({ index, draft: { message, sign, encrypt } }));
        dispatch(messagesActions.saveAttachedFiles({ index, data: attachments.map(toAttachedFile) }));
      } catch (error) {
        dispatch(tellFailure(MAIL_ROUTE, error));
        return;
      }
    dispatch(userActions.createNewTab({ route, label: 'Черновик', parentRoute: MAIL_ROUTE }));
  };
