import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions } from '../messagesSlice';
import { asNewestVersion } from './asNewestVersion';
import { isInDrafts } from './isInDrafts';
import { letterMissingError, readListsAgain } from './readLetters';

/**
 * Loads the list of a letter's attachments. If that fails, the shown list stays, because the letter must not seem to have no
 * attachments.
 */
export const loadAttachments = (route: string, message: MailMessage): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    const { id, containFiles, Subject } = message;
    const files = await invokeBackend('listAttachments', id);
    if (files.length === 0 && containFiles > 0) {
      const newest = await dispatch(asNewestVersion(message));
      if (newest.id !== id) {
        dispatch(readListsAgain());
        return;
      }
      const [letter] = await invokeBackend('getMessagesByIds', [id]).catch(() => []);
      if (!letter) {
        dispatch(readListsAgain());
        // This is no error: the draft was sent, or its next version is about to be shown.
        if (isInDrafts(getState(), message)) return;
        throw letterMissingError();
      }
      const title = 'Не удалось прочитать вложения письма';
      if (letter.containAttachments)
        throw [{ title, text: Subject, service: SECTION.mail, timestamp: timestampOf() }];
    }
    dispatch(messagesActions.saveMailAttachFiles({ id, files }));
  });
