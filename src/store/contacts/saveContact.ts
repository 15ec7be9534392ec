import { AddressBookType } from '../../constants/addressBooks';
import { contactId } from '../../shared/contactIds';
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
export const saveLocalContact =
  (contact: Partial<LocalContact>): AppThunk<Promise<string>> =>
  async (dispatch, getState) => {
    const certificates = contact.certificates && (await Promise.all(contact.certificates.map(withText)));
    const record = { ...contact, ...(certificates && { certificates }) };
    const { lastInsertRowid } = await saveLocalContactsToDb([record]);
    const id = contactId(AddressBookType.local, contact.id ?? lastInsertRowid!);
    const before = selectContact(getState(), id);
    dispatch(contactsActions.saveContact(toEntry(AddressBookType.local, { ...before, ...record, id })));
    return id;
  };

/** Stores what a tab has written. False when it has failed, and the tab still has everything. */
export const saveEditedContact =
  (route: string, form: Partial<LocalContact>): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const index = tabKey(route);
    const { contact, certificates, groupId } = getState().contacts.drafts[index]!;
    const { id: known, UID = uuidv4() } = contact;
    try {
      const id = await dispatch(saveLocalContact({ ...form, certificates, UID, id: known }));
      // Should the next step fail, another try changes this contact and makes no second one.
      dispatch(contactsActions.changeContactDraft({ index, contact: { ...contact, id, UID } }));
      await requestPutContactIntoGroup(id, groupId);
      dispatch(contactsActions.moveInGroupContacts({ ids: [id], groupId }));
      return true;
    } catch (error) {
      dispatch(tellFailure(route, error));
      return false;
    }
  };
