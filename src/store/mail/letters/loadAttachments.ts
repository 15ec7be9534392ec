import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { telling } from '../../user/telling';
import { messagesActions } from '../messagesSlice';

export const loadAttachments = (route: string, { id }: MailMessage): AppThunk<Promise<void>> =>
  telling(route, async (dispatch) => {
    const files = await invokeBackend('listAttachments', id);
    dispatch(messagesActions.saveMailAttachFiles({ id, files }));
  });
