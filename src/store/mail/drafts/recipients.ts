import { getEmail, parseRecipient, personWithAddress, recipientsIn } from '../../../shared/mail/addresses';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { NamedAddress } from '../../../types/mailRules';
import type { PkiItem } from '../../../types/pkiItem';
import { selectIsForEncryption } from '../../certificates/lists';
import type { AppThunk, RootState } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import type { MessageDraft } from '../messagesState';
import type { RecipientField } from './draftReducers';
import {
  isEqualName,
  selectAddressee,
  selectNameAt,
  selectRecipientKeys,
  titleOf,
  withoutAddress,
  wordsOf,
} from './peopleByAddress';

/** Keeps the name of a recipient, because it tells which person is meant. An address alone gets the name of its contact. */
const selectNamed = (state: RootState, entry: string, email: string): Required<NamedAddress> => {
  const name = withoutAddress(parseRecipient(entry).name);
  const { contact } = selectAddressee(state, entry);
  const isContact = contact && (!name || isEqualName(wordsOf(name), wordsOf(titleOf(contact))));
  return { name: isContact ? selectNameAt(state, contact, email) : name, email };
};

/** Parses the recipients in a text that was typed, pasted or chosen. */
export const readRecipients = (
  state: RootState,
  text: string | readonly string[],
): readonly Required<NamedAddress>[] =>
  [text]
    .flat()
    .flatMap(recipientsIn)
    .map(({ entry, email }) => selectNamed(state, entry, email));

/** Adds recipients, but no person twice. Several people can have the same address. */
export const addRecipients =
  (index: string, type: RecipientField, text: string | readonly string[]): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const { message } = state.messages.messageDrafts[index] ?? {};
    const own = selectAccount(state, message?.profileId ?? 0)?.mailAccountConnectionParams;
    const before = message?.[type] ?? [];
    const keyIn = selectRecipientKeys(state);
    const known = new Set(before.map(keyIn));
    const addresses = new Set(before.map((entry) => getEmail(entry).toLowerCase()));
    const emails: string[] = [];
    for (const { entry, email } of [text].flat().flatMap(recipientsIn)) {
      const key = keyIn(entry);
      const address = email.toLowerCase();
      // An address without a name means the recipient who is already listed with it.
      if (known.has(key) || (parseRecipient(entry).name === email && addresses.has(address))) continue;
      known.add(key);
      addresses.add(address);
      const { name } = selectNamed(state, entry, email);
      emails.push(personWithAddress(name || (email === own?.mail && own.name) || '', email));
    }
    dispatch(messagesActions.addMessageEmails({ index, type, emails }));
  };

/** Removes the recipients of the contact group for which the letter was started. */
export const removeGroup =
  (index: string): AppThunk =>
  (dispatch, getState) => {
    const { groupEmails = [] } = getState().messages.messageDrafts[index]?.message ?? {};
    dispatch(messagesActions.removeMessageEmails({ index, type: 'To', emails: groupEmails }));
    dispatch(messagesActions.removeMessageDraftGroupName({ index }));
  };

export const recipientsOf = ({
  message: { To = [], Cc, Bcc },
}: Pick<MessageDraft, 'message'>): readonly string[] => [...To, ...Cc, ...Bcc].filter(Boolean);

/** The certificate of the account, if sent letters are also encrypted for the sender, who can then read them. */
export const certificateOfAccount = (state: RootState, account?: MailAccountRecord): readonly PkiItem[] => {
  const { certificate, encryptOutgoingForMyself } = account?.mailAccountSafetyParams ?? {};
  return encryptOutgoingForMyself && certificate?.hash && selectIsForEncryption(state, certificate)
    ? [certificate]
    : [];
};
