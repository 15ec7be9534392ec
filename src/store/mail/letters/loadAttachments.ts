import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { messagesActions } from '../messagesSlice';

export const loadAttachments =
  (route: string, { id }: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      const files = await invokeBackend('listAttachments', id);
      dispatch(messagesActions.saveMailAttachFiles({ id, files }));
    } catch (error) {
      dispatch(tellFailure(route, error));
    }
  };
