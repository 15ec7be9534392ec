import { AddressBookType } from '../../constants/addressBooks';
import { addCertificates, withoutCertificates } from '../../shared/certificateLists';
import { contactId, contactType } from '../../shared/contactIds';
import { uuidv4 } from '../../shared/uuidv4';
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import { requestPutContactIntoGroup } from '../requests/addressBooks';
import { saveLocalContactsToDb } from '../requests/contacts';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { tabKey } from '../user/routes';
import { tellFailure } from '../user/tellFailure';
import { selectContact } from './contactLists';
import { contactsActions } from './contactsSlice';
import { toEntry } from './loadContacts';

/** With its own text: a contact keeps its certificates after they have left the store. */
const withText = async (certificate: PkiItem): Promise<PkiItem> => {
  if (certificate.x509) return certificate;
  try {
    return { ...certificate, x509: await invokeBackend('getCertX509', certificate) };
  } catch {
    // It has left the store already, in the time of an earlier version: what is known of it stays.
    return certificate;
  }
};

/** Gives the id of the stored contact. What the record does not name stays as it is. */
const storing =
  (type: AddressBookType, store: (contact: Partial<LocalContact>) => Promise<number>) =>
  (contact: Partial<LocalContact>): AppThunk<Promise<string>> =>
  async (dispatch, getState) => {
    const certificates = contact.certificates && (await Promise.all(contact.certificates.map(withText)));
    const record = { ...contact, ...(certificates && { certificates }) };
    const id = contactId(type, await store(record));
    const before = selectContact(getState(), id);
    dispatch(contactsActions.saveContact(toEntry(type, { ...before, ...record, id })));
    return id;
  };

export const saveLocalContact = storing(
  AddressBookType.local,
  async (contact) => (await saveLocalContactsToDb([contact])).lastInsertRowid!,
);

/** On the server too. `adressBookId` is the account. */
const saveCardDavContact = storing(AddressBookType.cardDav, (contact) =>
  invokeBackend('saveCardDavContact', {
    contact,
    addrBookId: Number(contact.adressBookId),
    editMode: contact.id !== undefined,
  }),
);

/** What a tab has added and taken away, done to the certificates that the contact has by now. */
function changedCertificates(
  now: readonly PkiItem[],
  begun: readonly PkiItem[],
  chosen: readonly PkiItem[],
): readonly PkiItem[] {
  const removed = withoutCertificates(begun, chosen);
  return addCertificates(withoutCertificates(now, removed), withoutCertificates(chosen, begun));
}

/**
 * Stores what a tab has written: a changed contact where it came from, a new one in the address book on the screen; those of
 * directories take none. False when it has failed, and the tab still has everything.
 */
export const saveEditedContact =
  (route: string, form: Partial<LocalContact>): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const index = tabKey(route);
    const { drafts, choosedAdressBook } = getState().contacts;
    const { contact, certificates, groupId } = drafts[index]!;
    const { id: known, UID = uuidv4() } = contact;
    const book =
      known === undefined
        ? choosedAdressBook
        : { type: contactType(known), id: Number(contact.adressBookId) };
    const stored = known === undefined ? undefined : selectContact(getState(), String(known));
    const record = {
      ...form,
      certificates: changedCertificates(stored?.certificates ?? [], contact.certificates ?? [], certificates),
      UID,
      id: known,
    };
    try {
      if (book.type === AddressBookType.cardDav) {
        await dispatch(saveCardDavContact({ ...record, adressBookId: String(book.id) }));
        return true;
      }
      const id = await dispatch(saveLocalContact(record));
      // Should the next step fail, another try changes this contact and makes no second one.
      dispatch(contactsActions.changeContactDraft({ index, contact: { ...contact, id, UID, certificates } }));
      await requestPutContactIntoGroup(id, groupId);
      dispatch(contactsActions.moveInGroupContacts({ ids: [id], groupId }));
      return true;
    } catch (error) {
      dispatch(tellFailure(route, error));
      return false;
    }
  };
