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
import { CONTACTS_ROUTE, existingGroupOrDefault, selectContact, selectWritableAccount } from './contactLists';
import { contactsActions } from './contactsSlice';
import { reloadCardDavContacts, toEntry } from './loadContacts';
import { addedCertificates, applyCertificateChanges, refreshOpenContactForms } from './contactFormRefresh';

/** Adds the encoded certificate (`x509`), so that the contact keeps the certificate even if it is removed from the store. */
const withText = async (certificate: PkiItem): Promise<PkiItem> => {
  if (certificate.x509) return certificate;
  try {
    return { ...certificate, x509: await invokeBackend('getCertX509', certificate) };
  } catch {
    // The certificate is no longer in the store, and earlier versions stored contacts without `x509`. Keep the record as it is.
    return certificate;
  }
};

/**
 * Creates a function that stores a contact. It returns the id, or undefined if the contact was deleted. Properties that `contact`
 * lacks keep their stored values.
 */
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
    dispatch(refreshOpenContactForms());
    return id;
  };

export const saveLocalContact = storing(AddressBookType.local, async (contact) => {
  const { changes, lastInsertRowid } = await saveLocalContactsToDb([contact]);
  return changes > 0 ? lastInsertRowid : undefined;
});

/** Stores a contact on its server and in the database. `adressBookId` is the id of the account. */
const saveCardDavContact = storing(AddressBookType.cardDav, (contact, isOwnId) =>
  invokeBackend('saveCardDavContact', {
    contact,
    isOwnId,
    addrBookId: Number(contact.adressBookId),
    editMode: contact.id !== undefined,
  }),
);

export interface WrittenContact {
  /** All values of the form, for a new contact. */
  readonly whole: Partial<LocalContact>;
  /** Only the changed values, for a stored contact. */
  readonly changes: Partial<LocalContact>;
}

/**
 * Saves the contact of a tab and returns whether that succeeded. If the contact was deleted elsewhere since the tab was opened,
 * it is saved as a new one.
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
      // Save certificates only if the user has changed them in this form, because they may have been renewed elsewhere.
      const areChanged =
        withoutCertificates(begun, certificates).length + addedCertificates(begun, certificates).length > 0;
      const chosen = areChanged && { certificates: applyCertificateChanges(now, begun, certificates) };
      const record = { ...changes, ...chosen, UID, id: known };
      return isInAccount
        ? saveCardDavContact({ ...record, adressBookId: contact.adressBookId })
        : saveLocalContact(record);
    };
    try {
      let id = known === undefined ? undefined : await dispatch(change());
      // If the contact was deleted (`isInTheBasket`) while the form was open, restore it, because the user wants to keep it.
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
      // The contact may have been moved elsewhere, so move it only if the user has chosen another group in this form.
      const staysInPlace = id !== undefined && groupId === begunGroupId;
      id ??= (await dispatch(saveLocalContact(fresh)))!;
      // If the next step fails, a second attempt must change this contact instead of creating another.
      if (id !== known)
        dispatch(
          contactsActions.changeContactDraft({ index, contact: { ...contact, id, UID, certificates } }),
        );
      if (staysInPlace) return true;
      // The chosen group may have been deleted since the form was opened.
      const place = existingGroupOrDefault(getState().contacts, groupId);
      await requestPutContactIntoGroup(id, place);
      dispatch(contactsActions.moveInGroupContacts({ ids: [id], groupId: place }));
      return true;
    } catch (error) {
      dispatch(notifyFailure(route, error));
      // Another device may have changed the contact, so that saving failed. Show the current data in the form.
      if (isInAccount) await dispatch(reloadCardDavContacts());
      return false;
    }
  };
