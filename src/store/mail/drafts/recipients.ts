import { createSelector } from '@reduxjs/toolkit';
import { addressesIn, getEmail, personWithAddress } from '../../../shared/addresses';
import { isPast } from '../../../shared/isPast';
import type { LocalContact } from '../../../types/contacts';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { NamedAddress } from '../../../types/mailRules';
import type { PkiItem } from '../../../types/pkiItem';
import { hasPresentKey } from '../../certificates/lists';
import { selectKeptContacts } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import { loadDirectoryDetails } from '../../contacts/loadContacts';
import type { AppThunk, RootState } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import type { MessageDraft } from '../messagesState';
import type { RecipientField } from './draftReducers';

/** All addresses of a contact, the one that it is known by first. */
export const emailsOf = ({ email, emailArr }: ContactEntry): readonly string[] =>
  email ? [...new Set([email, ...(emailArr ?? []).flatMap(({ value }) => value || [])])] : [];

/** By each of their addresses in small letters. Several address books can have somebody. */
const selectEverybodyByAddress = createSelector(
  [selectKeptContacts],
  (contacts): ReadonlyMap<string, readonly ContactEntry[]> => {
    const found = new Map<string, ContactEntry[]>();
    const add = (contact: ContactEntry, email: string): void => {
      const key = email.toLowerCase();
      const known = found.get(key);
      if (!known) found.set(key, [contact]);
      else if (!known.includes(contact)) known.push(contact);
    };
    for (const contact of contacts) if (contact.email) add(contact, contact.email);
    for (const contact of contacts) for (const email of emailsOf(contact)) add(contact, email);
    return found;
  },
);

/** Of several with the same address the first counts. */
export const selectContactsByAddress = createSelector(
  [selectEverybodyByAddress],
  (found): ReadonlyMap<string, ContactEntry> =>
    new Map([...found].map(([email, [contact]]) => [email, contact!])),
);

/** As letters name a person: "Анна Белова". */
export const nameOf = ({ name, middleName, surname }: LocalContact): string =>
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
    const emails = readRecipients(state, text).map(({ name, email: address }) =>
      personWithAddress(name || (address === own?.mail && own.name) || '', address),
    );
    dispatch(messagesActions.addMessageEmails({ index, type, emails }));
  };

/** Everybody of the contact group that the letter was begun for. */
export const removeGroup =
  (index: string): AppThunk =>
  (dispatch, getState) => {
    const { groupEmails = [] } = getState().messages.messageDrafts[index]?.message ?? {};
    dispatch(messagesActions.removeMessageEmails({ index, type: 'To', emails: groupEmails }));
    dispatch(messagesActions.removeMessageDraftGroupName({ index }));
  };

export const recipientsOf = ({ message: { To = [], Cc, Bcc } }: MessageDraft): readonly string[] =>
  [...To, ...Cc, ...Bcc].filter(Boolean);

/**
 * Without those for other programs, and those that have expired: nobody may have their keys any more. Of the others the ones
 * that were found valid come first.
 */
function holding(certificates: readonly PkiItem[]): readonly PkiItem[] {
  const usable = certificates.filter(hasPresentKey);
  const current = (usable.length > 0 ? usable : certificates).filter(
    ({ notAfter }) => !notAfter || !isPast(notAfter),
  );
  const valid = current.filter(({ status }) => status !== false);
  return valid.length > 0 ? valid : current;
}

/** A directory tells certificates only when it is asked for somebody. */
export const readCertificatesOfRecipients =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const draft = getState().messages.messageDrafts[index];
    if (!draft?.encrypt) return;
    const people = selectEverybodyByAddress(getState());
    const recipients = recipientsOf(draft).flatMap(
      (entry) => people.get(getEmail(entry).toLowerCase()) ?? [],
    );
    const unread = recipients.filter(({ certificates }) => !certificates).map(({ id }) => id);
    await Promise.all([...new Set(unread)].map((id) => dispatch(loadDirectoryDetails(id))));
  };

/**
 * Whom a letter can be encrypted for: the certificates of each recipient, as the first address book that has some has them
 * now.
 */
export function certificatesOf(
  state: RootState,
  draft: MessageDraft,
): readonly { readonly recipient: string; readonly certificates: readonly PkiItem[] }[] {
  const people = selectEverybodyByAddress(state);
  const own = selectAccount(state, draft.message.profileId);
  return recipientsOf(draft).map((recipient) => {
    const address = getEmail(recipient).toLowerCase();
    const isOwn = own?.mailAccountConnectionParams.mail.toLowerCase() === address;
    const ownOnes = isOwn ? certificateOfAccount(own) : [];
    const held = people.get(address)?.map(({ certificates }) => holding(certificates ?? []));
    const known = held?.find(({ length }) => length > 0) ?? [];
    return { recipient, certificates: known.length > 0 ? known : ownOnes };
  });
}

/** Whoever encrypts for himself, too, can read the copy that he keeps. */
export const certificateOfAccount = (account?: MailAccountRecord): readonly PkiItem[] => {
  const { certificate, encryptOutgoingForMyself } = account?.mailAccountSafetyParams ?? {};
  return encryptOutgoingForMyself && certificate?.hash ? [certificate] : [];
};
