import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { SendAnswer } from '../../../types/messages';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { tabSignal } from '../../user/tabSignals';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { applySyncChanges } from '../folders/synchronise';
import { replaceShown } from '../list/showLetter';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { deleteDraftMetadata } from './draftMetadata';
import { lackingCertificates, noticeOfLacking, MISSING_CERTIFICATE_ADVICE } from './checkBeforeSending';
import type { EncryptedFor } from './recipientCertificates';
import { attachmentsFor } from './inlineImages';
import { withCarriedPictures } from './letterPictures';
import { plainLetter } from './plainLetter';
import { certificateOfAccount, recipientsOf } from './recipients';
import { keepBeforeSending, lastVersion, readLetter, sendOnce } from './saveDraft';
import { namedCertificate, signatureHtml, signatureOf, withSignature } from './signature';
import type { DraftSnapshot } from './draftRecovery';

interface Ready extends DraftSnapshot {
  readonly encryptedFor: readonly EncryptedFor[];
  readonly signer: string | undefined;
}

/** Builds the request for the backend worker. */
const toOrder =
  ({ draft, files, sign: chosen, encryptedFor, signer }: Ready): AppThunk<Promise<SendMessageParams>> =>
  async (_dispatch, getState) => {
    const { message, sign, encrypt, resendContent = '', isResend } = draft;
    const state = getState();
    const account = selectAccount(state, message.profileId);
    const ending = chosen ?? signatureOf(account);
    const signature = signatureHtml(ending ?? {}, namedCertificate(draft, account));
    const content = message.content ?? '';
    const isSignatureAbove = Boolean(ending?.beforeText);
    const text = withSignature(content, signature, isSignatureAbove);
    const quoted = isResend ? resendContent : '';
    // Hidden recipients get separate copies, because an encrypted letter names the certificates of all its recipients. If there
    // are no others, the first hidden one gets the letter itself.
    const inView = [...(message.To ?? []), ...message.Cc].filter(Boolean);
    const seen = new Set(inView.length > 0 ? inView : message.Bcc.slice(0, 1));
    // Recipients may have been removed since their certificates were found.
    const wanted = new Set(encrypt ? recipientsOf(draft) : []);
    const known = encryptedFor.filter(({ recipient }) => wanted.has(recipient));
    const recipients = known.flatMap(({ recipient, certificates }) =>
      seen.has(recipient) ? certificates : [],
    );
    const attaches = await attachmentsFor(files, {
      content,
      signature,
      quoted,
      msgId: message.id || undefined,
    });
    return {
      message: {
        ...message,
        preview: plainLetter({ preview: message.preview, content, signature, isSignatureAbove, quoted }),
        content: withCarriedPictures(isResend ? `${text}<blockquote>${quoted}</blockquote>` : text),
      },
      attaches,
      sign,
      signer,
      encrypted: encrypt,
      recipients: encrypt ? [...new Set([...recipients, ...certificateOfAccount(state, account)])] : [],
      hiddenRecipients: known
        .filter(({ recipient }) => !seen.has(recipient))
        .map(({ recipient, certificates }) => ({ recipient, certificates })),
      isDraft: false,
    };
  };

/**
 * If the worker crashes, it may have sent the letter already. `completeInterruptedSend` tells whether it has, and does what is
 * left to do.
 */
async function sendMessage(order: SendMessageParams): Promise<SendAnswer> {
  try {
    return await invokeBackend('sendMessage', order);
  } catch (error) {
    if (await invokeBackend('completeInterruptedSend', order.message))
      return { data: { status: true, suberrors: [] } };
    throw error;
  }
}

const send =
  (index: string, route: string, letter: Ready): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    try {
      await dispatch(keepBeforeSending(index, letter));
      // The last save has given the draft a new row, so use its new ids.
      const { id, Message_ID } = dispatch(lastVersion(index, letter));
      const draft = { ...letter.draft, message: { ...letter.draft.message, id, Message_ID } };
      const { data, errorMsgs = [] } = await sendMessage({
        ...(await dispatch(toOrder({ ...letter, draft }))),
        key: index,
      });
      const isSent = Boolean(data?.status) || errorMsgs.some((error) => error.sent);
      if (errorMsgs.length > 0) dispatch(notifyFailure(isSent ? MAIL_ROUTE : route, errorMsgs));
      if (!isSent) return false;
      void dispatch(replaceShown(id));
      dispatch(applySyncChanges([data]));
      dispatch(messagesActions.setNeedToRefreshFolders(true));
      if (id) void deleteDraftMetadata({ id, Message_ID });
      return true;
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return false;
    }
  };

/**
 * Sends a letter and resolves to whether it was sent. A letter that is being sent, or was sent, is not sent again. If the user
 * closes the tab before everything is ready, `visit` is aborted and the letter is not sent. `found` is the result of
 * `resolveRecipientCertificates`.
 */
export const sendLetter =
  (
    index: string,
    route: string,
    found: readonly EncryptedFor[] = [],
    visit = tabSignal(route),
  ): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    if (visit.aborted || !getState().user.userTabs.some((tab) => tab.route === route)) {
      const text = 'Его вкладка была закрыта раньше, чем всё было готово к отправке.';
      const notice = { title: 'Письмо не отправлено', text, service: SECTION.mail, timestamp: timestampOf() };
      dispatch(notifyFailure(MAIL_ROUTE, [notice]));
      return false;
    }
    for (const { recipient: entry, named: by } of found)
      if (by) dispatch(messagesActions.replaceRecipient({ index, entry, by }));
    const encryptedFor = found.map((one) => ({ ...one, recipient: one.named ?? one.recipient }));
    const letter = dispatch(readLetter(index));
    if (!letter) return false;
    // The user may have added recipients or ticked "Зашифровать" while the certificates were checked.
    const lacking = lackingCertificates(letter.draft, encryptedFor);
    if (lacking.length > 0) {
      const title = noticeOfLacking(lacking, encryptedFor);
      dispatch(notifyFailure(route, [{ title, text: MISSING_CERTIFICATE_ADVICE, timestamp: timestampOf() }]));
      return false;
    }
    const account = selectAccount(getState(), letter.draft.message.profileId);
    const signer = account?.mailAccountSafetyParams.certificate?.hash;
    return sendOnce(index, () => dispatch(send(index, route, { ...letter, encryptedFor, signer })));
  };
