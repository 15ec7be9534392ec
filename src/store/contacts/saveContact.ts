import { AddressBookType } from '../../constants/addressBooks';
import { withoutCertificates } from '../../shared/certificates/certificateLists';
import { contactId, contactType } from '../../shared/contacts/contactIds';
import { uuidv4 } from '../../shared/uuidv4';
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import { requestPutContactIntoGroup } from '../requests/addressBooks';
import { saveLocalContactsToDb } from '../requests/contacts';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { tabKey } from '../user/routes';
import { notifyFailure } from '../user/notifyFailure';
import { changeContactsBasketState } from './changeContacts';
import { CONTACTS_ROUTE, presentGroup, selectContact, selectWritableAccount } from './contactLists';
import { contactsActions } from './contactsSlice';
import { reloadCardDavContacts, toEntry } from './loadContacts';
import { addedCertificates, changedCertificates, renewForms } from './contactFormRefresh';

/** With its own text: a contact keeps its certificates after they have left the store. */
const withText = async (certificate: PkiItem): Promise<PkiItem> => {
  if (certificate.x509) return certificate;
  try {
    return { ...certificate, x509: await invokeBackend('getCertX509', certificate) };
  } catch {
    // The certificate had left the store before contacts kept its text: what is known of it stays.
    return certificate;
  }
};

/** Gives the id of the stored contact, nothing when it has gone meanwhile. What the record does not name stays as it is. */
const storing =
  (
    type: AddressBookType,
    store: (contact: Partial<LocalContact>, isOwnId?: boolean) => Promise<number | undefined>,
  ) =>
  (contact: Partial<LocalContact>, isOwnId?: boolean): AppThunk<Promise<string | undefined>> =>
  async (dispatch, getState) => {
    const certificates = contact.certificates && (await Promise.all(contact.certificates.map(withText)));
    const record = { ...contact, ...(certificates && { certificates }) };
    const row = await store(record, isOwnId);
    if (!row) return undefined;
    const id = contactId(type, row);
    const before = selectContact(getState(), id);
    dispatch(contactsActions.saveContact(toEntry(type, { ...before, ...record, id })));
    dispatch(renewForms());
    return id;
  };

export const saveLocalContact = storing(AddressBookType.local, async (contact) => {
  const { changes, lastInsertRowid } = await saveLocalContactsToDb([contact]);
  return changes > 0 ? lastInsertRowid : undefined;
});

/** On the server too. `adressBookId` is the account. */
const saveCardDavContact = storing(AddressBookType.cardDav, (contact, isOwnId) =>
  invokeBackend('saveCardDavContact', {
    contact,
    isOwnId,
    addrBookId: Number(contact.adressBookId),
    editMode: contact.id !== undefined,
  }),
);

export interface WrittenContact {
  /** All that the form says. */
  readonly whole: Partial<LocalContact>;
  /** What it changes of a contact that is stored. */
  readonly changes: Partial<LocalContact>;
}

/**
 * Stores what a tab has written: a changed contact where it came from, a new one in the address book that was chosen when
 * the tab was opened. One that somebody has deleted meanwhile is stored as a new one. False when it has failed, and the tab
 * still has everything.
 */
export const saveEditedContact =
  (route: string, { whole, changes }: WrittenContact): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const index = tabKey(route);
    const { contact, certificates, groupId, begunGroupId, accountId, formId } =
      getState().contacts.drafts[index]!;
    const { id: known, UID = formId ?? uuidv4() } = contact;
    const isInAccount = known !== undefined && contactType(known) === AddressBookType.cardDav;
    const fresh = { ...whole, certificates, UID, photo: contact.photo };

    const change = (): AppThunk<Promise<string | undefined>> => {
      const begun = contact.certificates ?? [];
      const now = selectContact(getState(), String(known))?.certificates ?? [];
      // Others may have renewed one of them: the record names none that this form has not touched.
      const areChanged =
        withoutCertificates(begun, certificates).length + addedCertificates(begun, certificates).length > 0;
      const chosen = areChanged && { certificates: changedCertificates(now, begun, certificates) };
      const record = { ...changes, ...chosen, UID, id: known };
      return isInAccount
        ? saveCardDavContact({ ...record, adressBookId: contact.adressBookId })
        : saveLocalContact(record);
    };
    try {
      let id = known === undefined ? undefined : await dispatch(change());
      // Whoever saves a contact wants to keep it, though it went to the basket meanwhile.
      if (id && !contact.isInTheBasket && selectContact(getState(), id)?.isInTheBasket)
        await dispatch(changeContactsBasketState(CONTACTS_ROUTE, [id], false));
      if (id && isInAccount) return true;
      if (!id && known !== undefined) dispatch(contactsActions.deleteContacts([String(known)]));
      const account = selectWritableAccount(
        getState(),
        isInAccount ? Number(contact.adressBookId) : accountId,
      );
      if (!id && account) {
        const isOwn = contact.UID === undefined && formId !== undefined;
        await dispatch(saveCardDavContact({ ...fresh, adressBookId: String(account.id) }, isOwn));
        return true;
      }
      // The contact may have been moved elsewhere meanwhile: only a group that was chosen in the form counts.
      const staysInPlace = id !== undefined && groupId === begunGroupId;
      id ??= (await dispatch(saveLocalContact(fresh)))!;
      // Should the next step fail, another try changes this contact and makes no second one.
      if (id !== known)
        dispatch(
          contactsActions.changeContactDraft({ index, contact: { ...contact, id, UID, certificates } }),
        );
      if (staysInPlace) return true;
      // The form may be older than the end of its group.
      const place = presentGroup(getState().contacts, groupId);
      await requestPutContactIntoGroup(id, place);
      dispatch(contactsActions.moveInGroupContacts({ ids: [id], groupId: place }));
      return true;
    } catch (error) {
      dispatch(notifyFailure(route, error));
      // Another device may have changed the contact: the tab then shows what it is now.
      if (isInAccount) await dispatch(reloadCardDavContacts());
      return false;
    }
  };
