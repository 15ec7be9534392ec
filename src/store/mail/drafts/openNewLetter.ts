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

/** What is known of a letter that somebody begins to write; the account's habits fill the rest. */
export interface NewLetter extends Partial<
  Omit<MailMessage, 'id' | 'Message_ID'> & Pick<MessageDraft, 'resendContent' | 'quotedIds'>
> {
  readonly files?: readonly AttachedFile[];
  /** What its tab has to tell from the beginning. */
  readonly failures?: readonly Notice[];
  /** Of the letter's tab; a new one when left out. */
  readonly key?: string;
  /** The account's habit when left out. */
  readonly sign?: boolean;
  readonly encrypt?: boolean;
  /** A web service has begun it, and not the user. */
  readonly isUnasked?: boolean;
  /** What was shown when the user asked for it; what is shown now when left out. */
  readonly askedIn?: string;
}

/** As the store will have it: the name of a computer may have letters that no header can carry. */
export const newMessageId = ({ user }: Pick<RootState, 'user'>): string =>
  `${uuidv4()}@${encodeURIComponent(user.aboutInfo.systemInfo.hostname || 'localhost')}`;

/** How an account wants its letters to be sent. */
export const habitsOf = (account?: MailAccountRecord) => ({
  sign: Boolean(account?.mailAccountSafetyParams.addElectronicSign),
  encrypt: Boolean(account?.mailAccountSafetyParams.encryptOutgoingLetters),
  enableDeliveryReport: Boolean(account?.mailAccountCommonParams?.noticeDelivery),
  enableReadReport: Boolean(account?.mailAccountCommonParams?.noticeRead),
});

/** What came encrypted must not go out in the clear, quoted or attached, whatever the account's habit. */
export const protectionOf = (
  taken: readonly { readonly isDecrypted?: boolean; readonly wasEncrypted?: boolean }[],
): Pick<NewLetter, 'encrypt'> =>
  taken.some(({ isDecrypted, wasEncrypted }) => isDecrypted || wasEncrypted) ? { encrypt: true } : {};

/** Opens the composer in a tab of its own. */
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
    const { sign: signs, encrypt: encrypts, ...reports } = habitsOf(account);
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
