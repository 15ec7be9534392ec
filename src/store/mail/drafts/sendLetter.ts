import { invokeBackend } from '../../requests/invokeBackend';
import { flushEditor } from '../../richText/openEditors';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { applySyncChanges } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { attachmentsFor } from './inlineImages';
import { certificateOfAccount, certificatesOf } from './recipients';
import { markSent, savesOf } from './saveDraft';
import { signatureHtml, withSignature } from './signature';

/** Sends a letter as it stands in the state; true when it has gone out. What failed is told in its tab. */
export const sendLetter =
  (index: string, route: string): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    try {
      flushEditor(index);
      await savesOf(index);
      const state = getState();
      const draft = state.messages.messageDrafts[index];
      if (!draft) return false;
      const { message, sign, encrypt, resendContent = '', isResend } = draft;
      const account = selectAccount(state, message.profileId);
      const chosen = state.messages.choosedSign[index];
      const signature = signatureHtml(chosen ?? {}, draft, account);
      const text = withSignature(message.content ?? '', signature, Boolean(chosen?.beforeText));
      const content = isResend ? `${text}<blockquote>${resendContent}</blockquote>` : text;
      const files = state.messages.attachedFiles[index] ?? [];
      const attaches = await attachmentsFor(files, {
        content: message.content ?? '',
        signature,
        msgId: message.id || undefined,
      });
      const recipients = certificatesOf(state, draft).flatMap(({ certificates }) => certificates);
      const { data, errorMsgs = [] } = await invokeBackend('sendMessage', {
        message: { ...message, content },
        attaches,
        sign,
        encrypted: encrypt,
        recipients: encrypt ? [...new Set([...recipients, ...certificateOfAccount(account)])] : [],
        isDraft: false,
      });
      const isSent = Boolean(data?.status) || errorMsgs.some((error) => error.sent);
      if (errorMsgs.length > 0) dispatch(tellFailure(isSent ? MAIL_ROUTE : route, errorMsgs));
      if (!isSent) return false;
      markSent(index);
      dispatch(applySyncChanges([data]));
      dispatch(messagesActions.setNeedToRefreshFolders(true));
      return true;
    } catch (error) {
      dispatch(tellFailure(route, error));
      return false;
    }
  };
