import { createSelector } from '@reduxjs/toolkit';
import { getEmail, personWithAddress } from '../../../shared/addresses';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { NamedAddress } from '../../../types/mailRules';
import type { PkiItem } from '../../../types/pkiItem';
import { selectKeptContacts } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import type { AppThunk, RootState } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import type { MessageDraft } from '../messagesState';
import type { RecipientField } from './draftReducers';

/** By each of their addresses in small letters; of several with the same one the first counts. */
export const selectContactsByAddress = createSelector(
  [selectKeptContacts],
  (contacts): ReadonlyMap<string, ContactEntry> => {
    const found = new Map<string, ContactEntry>();
    for (const contact of contacts) {
      const email = contact.email?.toLowerCase();
      if (email && !found.has(email)) found.set(email, contact);
    }
    return found;
  },
);

const nameOf = ({ name, middleName, surname }: ContactEntry): string =>
  [name, surname || middleName].filter(Boolean).join(' ');

/** Whoever is typed, pasted or chosen; several can stand in one text. Those who are known get their names. */
export function readRecipients(state: RootState, text: string): readonly Required<NamedAddress>[] {
  const known = selectContactsByAddress(state);
  return addressesIn(text).map((email) => {
    const contact = known.get(email.toLowerCase());
    return { name: contact ? nameOf(contact) : '', email };
  });
}

export const addRecipients =
  (index: string, type: RecipientField, text: string): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const profileId = state.messages.messageDrafts[index]?.message.profileId ?? 0;
    const own = selectAccount(state, profileId)?.mailAccountConnectionParams;
    for (const { name, email: address } of readRecipients(state, text)) {
      const email = personWithAddress(name || (address === own?.mail && own.name) || '', address);
      dispatch(messagesActions.changeMessageEmails({ index, type, action: 'add', email }));
    }
  };

/** "Анна <anna@office>; boris@office" holds two. Of a text without any address all is one, to be put right. */
function addressesIn(text: string): readonly string[] {
  const words = text
    .replace(/"[^"]*"/g, ' ')
    .split(/[\s,;<>]+/)
    .filter(Boolean);
  const addresses = words.filter((word) => word.includes('@'));
  return addresses.length > 0 ? addresses : [text.trim()].filter(Boolean);
}

export const recipientsOf = ({ message: { To = [], Cc, Bcc } }: MessageDraft): readonly string[] =>
  [...To, ...Cc, ...Bcc].filter(Boolean);

/** Whom a letter can be encrypted for: the certificates of each recipient, as the address books have them now. */
export function certificatesOf(
  state: RootState,
  draft: MessageDraft,
): readonly { readonly recipient: string; readonly certificates: readonly PkiItem[] }[] {
  const contacts = selectContactsByAddress(state);
  const own = selectAccount(state, draft.message.profileId);
  return recipientsOf(draft).map((recipient) => {
    const address = getEmail(recipient).toLowerCase();
    const isOwn = own?.mailAccountConnectionParams.mail.toLowerCase() === address;
    const ownOnes = isOwn ? certificateOfAccount(own) : [];
    const known = contacts.get(address)?.certificates ?? [];
    return { recipient, certificates: known.length > 0 ? known : ownOnes };
  });
}

/** Whoever encrypts for himself, too, can read the copy that he keeps. */
export const certificateOfAccount = (account?: MailAccountRecord): readonly PkiItem[] => {
  const { certificate, encryptOutgoingForMyself } = account?.mailAccountSafetyParams ?? {};
  return encryptOutgoingForMyself && certificate?.hash ? [certificate] : [];
};
