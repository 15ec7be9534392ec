import { AddressBookType } from '../../constants/addressBooks';
import { findCertificate } from '../../shared/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import { saveLocalContactsToDb } from '../requests/contacts';
import type { AppThunk } from '../state';
import { contactsActions } from './contactsSlice';

/**
 * Contacts keep their certificates when these leave the store. Earlier versions have put them on the cards without their text, which
 * would be gone then: it goes onto the cards.
 */
export const keepOnCards =
  (leaving: readonly PkiItem[]): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const textOf = (one: PkiItem) => (one.x509 ? undefined : findCertificate(leaving, one)?.x509);
    const changed = Object.values(getState().contacts.contacts[AddressBookType.local]).flatMap(
      ({ id, certificates }) =>
        certificates?.some(textOf)
          ? { id, certificates: certificates.map((one) => ({ ...one, x509: one.x509 ?? textOf(one) })) }
          : [],
    );
    if (changed.length === 0) return;
    // All at once: many may be named in hundreds of contacts.
    await saveLocalContactsToDb(changed);
    dispatch(
      contactsActions.changeContacts(
        Object.fromEntries(changed.map(({ id, certificates }) => [id, { certificates }])),
      ),
    );
  };
