import { initNewMessage } from '../../../shared/mailMessages';
import { uuidv4 } from '../../../shared/uuidv4';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk, RootState } from '../../state';
import { userActions } from '../../user/userSlice';
import { selectAccount, selectChosenAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import type { AttachedFile, ChosenSign, MessageDraft } from '../messagesState';

/** What is known of a letter that somebody begins to write; the account's habits fill the rest. */
export interface NewLetter extends Partial<Omit<MailMessage, 'id' | 'Message_ID'>> {
  /** The quoted letter, as HTML. */
  readonly resendContent?: string;
  readonly files?: readonly AttachedFile[];
}

export const newMessageId = ({ user }: Pick<RootState, 'user'>): string =>
  `${uuidv4()}@${user.aboutInfo.systemInfo.hostname || 'localhost'}`;

/** How an account wants its letters to be sent. */
export const habitsOf = (account?: MailAccountRecord) => ({
  sign: Boolean(account?.mailAccountSafetyParams.addElectronicSign),
  encrypt: Boolean(account?.mailAccountSafetyParams.encryptOutgoingLetters),
  enableDeliveryReport: Boolean(account?.mailAccountCommonParams?.noticeDelivery),
  enableReadReport: Boolean(account?.mailAccountCommonParams?.noticeRead),
});

/** The signature that an account's letters begin with. */
export function signatureOf(account?: MailAccountRecord): ChosenSign | undefined {
  const signature = account?.mailAccountSignParams?.find((one) => one.default);
  if (!signature) return undefined;
  const { id, signTextHtml: html, addBeforeText: beforeText = false } = signature;
  return { id, html, beforeText };
}

/** Opens the composer in a tab of its own. */
export const openNewLetter =
  ({ resendContent, files = [], ...known }: NewLetter = {}, parentRoute?: string): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const account = known.profileId ? selectAccount(state, known.profileId) : selectChosenAccount(state);
    const { sign, encrypt, ...reports } = habitsOf(account);
    const index = newMessageId(state);
    const empty = initNewMessage({ Message_ID: index, profileId: account?.id ?? 0, ...reports });
    const quoted = resendContent === undefined ? {} : { isResend: true, resendContent };
    const draft: MessageDraft = { message: { ...empty, ...known }, sign, encrypt, ...quoted };
    dispatch(messagesActions.saveMessageDraft({ index, draft }));
    if (files.length > 0) dispatch(messagesActions.saveAttachedFiles({ index, data: files }));
    const params = signatureOf(account);
    if (params) dispatch(messagesActions.changeChoosedSign({ index, params }));
    dispatch(
      userActions.createNewTab({ route: `/message/:${index}`, label: 'Новое сообщение', parentRoute }),
    );
  };
