import { AddressBookType } from '../../constants/addressBooks';
import { findCertificate } from '../../shared/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { saveLocalContact } from './saveContact';

/**
 * Contacts keep their certificates when these leave the store. Earlier versions have put them on the cards without their text, which
 * would be gone then: it goes onto the cards.
 */
export const keepOnCards =
  (removed: readonly PkiItem[]): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const textOf = (one: PkiItem) => (one.x509 ? undefined : findCertificate(removed, one)?.x509);
    for (const { id, certificates } of Object.values(getState().contacts.contacts[AddressBookType.local])) {
      if (!certificates?.some(textOf)) continue;
      const whole = certificates.map((one) => ({ ...one, x509: one.x509 ?? textOf(one) }));
      await dispatch(saveLocalContact({ id, certificates: whole }));
    }
  };
