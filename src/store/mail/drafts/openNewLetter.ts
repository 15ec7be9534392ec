import { initNewMessage } from '../../../shared/mail/mailMessages';
import { uuidv4 } from '../../../shared/uuidv4';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk, RootState } from '../../state';
import { openWhenReady } from '../../user/openWhenReady';
import { selectCurrentRoute } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import type { Notice } from '../../user/userState';
import { selectAccount, selectChosenAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import type { AttachedFile, MessageDraft } from '../messagesState';

/** Initial content of a new letter. The defaults of the account fill in the rest. */
export interface NewLetter extends Partial<
  Omit<MailMessage, 'id' | 'Message_ID'> & Pick<MessageDraft, 'resendContent' | 'quotedIds'>
> {
  readonly files?: readonly AttachedFile[];
  /** Errors that the tab of the letter shows when it opens. */
  readonly failures?: readonly Notice[];
  /** Key of the tab of the letter; a new one by default. */
  readonly key?: string;
  /** `sign` and `encrypt` follow the settings of the account by default. */
  readonly sign?: boolean;
  readonly encrypt?: boolean;
  /** The letter was requested by a web service, not by the user. */
  readonly isUnasked?: boolean;
  /** Route of the tab in which the user has asked for the letter; the current one by default. */
  readonly askedIn?: string;
}

/** Encodes the host name, because it may have characters that a header cannot contain. */
export const newMessageId = ({ user }: Pick<RootState, 'user'>): string =>
  `${uuidv4()}@${encodeURIComponent(user.aboutInfo.systemInfo.hostname || 'localhost')}`;

/** The default options of an account for new letters. */
export const defaultOptionsOf = (account?: MailAccountRecord) => ({
  sign: Boolean(account?.mailAccountSafetyParams.addElectronicSign),
  encrypt: Boolean(account?.mailAccountSafetyParams.encryptOutgoingLetters),
  enableDeliveryReport: Boolean(account?.mailAccountCommonParams?.noticeDelivery),
  enableReadReport: Boolean(account?.mailAccountCommonParams?.noticeRead),
});

/** Switches encryption on if a quoted letter or an attached file was encrypted, whatever the default of the account. */
export const protectionOf = (
  taken: readonly { readonly isDecrypted?: boolean; readonly wasEncrypted?: boolean }[],
): Pick<NewLetter, 'encrypt'> =>
  taken.some(({ isDecrypted, wasEncrypted }) => isDecrypted || wasEncrypted) ? { encrypt: true } : {};

export const openNewLetter =
  (
    {
      resendContent,
      quotedIds,
      files = [],
      failures = [],
      key,
      sign,
      encrypt,
      isUnasked,
      askedIn,
      ...known
    }: NewLetter = {},
    parentRoute?: string,
  ): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const account = known.profileId ? selectAccount(state, known.profileId) : selectChosenAccount(state);
    const { sign: signs, encrypt: encrypts, ...reports } = defaultOptionsOf(account);
    const Message_ID = newMessageId(state);
    const index = key ?? Message_ID;
    const empty = initNewMessage({ Message_ID, profileId: account?.id ?? 0, ...reports });
    const quoted = resendContent === undefined ? {} : { isResend: true, resendContent, quotedIds };
    const draft: MessageDraft = {
      message: { ...empty, ...known },
      sign: sign ?? signs,
      encrypt: encrypt ?? encrypts,
      ...quoted,
    };
    dispatch(messagesActions.saveMessageDraft({ index, draft }));
    if (files.length > 0) dispatch(messagesActions.saveAttachedFiles({ index, data: files }));
    const route = `/message/:${index}`;
    const tab = { route, label: 'Новое сообщение', parentRoute, isUnasked };
    dispatch(openWhenReady(tab, askedIn ?? selectCurrentRoute(state)));
    if (failures.length > 0) dispatch(notifyFailure(route, failures));
  };
