import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions } from '../messagesSlice';
import { asNewestVersion } from './asNewestVersion';
import { isInDrafts } from './isInDrafts';
import { letterHasGone, readListsAgain } from './readLetters';

/** Shows what the letter has. When nothing is to be had, what is shown stays: without its files the letter would be another one. */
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
        // It has been sent, or its next version is about to be shown in its place.
        if (isInDrafts(getState(), message)) return;
        throw letterHasGone();
      }
      const title = 'Не удалось прочитать вложения письма';
      if (letter.containAttachments)
        throw [{ title, text: Subject, service: SECTION.mail, timestamp: timestampOf() }];
    }
    dispatch(messagesActions.saveMailAttachFiles({ id, files }));
  });
