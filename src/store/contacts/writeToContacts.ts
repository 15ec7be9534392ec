import { SECTION } from '../../constants/sections';
import { personWithAddress } from '../../shared/mail/addresses';
import { someNames } from '../../shared/text/someNames';
import { timestampOf } from '../../shared/text/timestampOf';
import { selectChosenAccount } from '../mail/accounts/mailAccountsSlice';
import { beginLetter, composeWithFile } from '../mail/drafts/beginLetter';
import { emailsOf, wholeNameOf } from '../mail/drafts/peopleByAddress';
import { requestExportvCard } from '../requests/addressBooks';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { CONTACTS_ROUTE, groupOfContact, selectRecipientCandidates } from './contactLists';
import type { ContactEntry } from './contactsState';
import { groupsWithin } from './groupTree';

/** Opens a new letter to all addresses of the contacts. */
export const writeToContacts = (route: string, contacts: readonly ContactEntry[]): AppThunk => {
  const To = contacts.flatMap((one) =>
    emailsOf(one).map((email) => personWithAddress(wholeNameOf(one), email)),
  );
  return beginLetter(route, { To }, SECTION.contacts);
};

/** Opens a new letter to the main address of a contact. */
export const writeToContact = (route: string, contact: ContactEntry): AppThunk =>
  beginLetter(
    route,
    { To: [personWithAddress(wholeNameOf(contact), contact.email ?? '')] },
    SECTION.contacts,
  );

/**
 * Opens a new letter to all contacts in an address book or group, at any depth. The letter shows the group as one recipient, and
 * a notice lists contacts without an address.
 */
export const writeToGroup =
  ({ id, name }: { readonly id: number; readonly name: string }): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const within = groupsWithin(id, state.contacts.nestedGroups);
    const members = selectRecipientCandidates(state).filter(({ id: contact }) =>
      within.has(groupOfContact(state.contacts, contact)),
    );
    const To = members.flatMap((contact) =>
      contact.email ? personWithAddress(wholeNameOf(contact), contact.email) : [],
    );
    dispatch(
      beginLetter(
        CONTACTS_ROUTE,
        { To, groupName: [name], groupEmails: To, chosenGroupId: id },
        SECTION.contacts,
      ),
    );
    const unreachable = members.filter(({ email }) => !email).map(({ fullName }) => fullName || 'Без имени');
    if (unreachable.length === 0 || !selectChosenAccount(state)) return;
    const title = `Нет адреса электронной почты: ${someNames(unreachable)}`;
    dispatch(notifyFailure('global', [{ title, service: SECTION.contacts, timestamp: timestampOf() }]));
  };

/** Opens a new letter with the contacts attached as a vCard file. */
export const sendContactsAsAttachment = (route: string, ids: readonly string[]): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    const path = await requestExportvCard(ids, true);
    if (path) await dispatch(composeWithFile(route, path, SECTION.contacts));
  });
