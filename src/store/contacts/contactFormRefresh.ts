import { addCertificates, withoutCertificates } from '../../shared/certificates/certificateLists';
import { haveSameJson } from '../../shared/haveSameJson';
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { selectContact } from './contactLists';
import { contactsActions } from './contactsSlice';

/**
 * Returns the certificates that the user has added in the form. Compares objects instead of thumbprints, because a certificate
 * from a file may replace an incomplete record of the same certificate.
 */
export const addedCertificates = (
  begun: readonly PkiItem[],
  chosen: readonly PkiItem[],
): readonly PkiItem[] => chosen.filter((one) => !begun.includes(one));

/** Applies what the user has changed in the form, from `begun` to `chosen`, to `now`, the current certificates of the contact. */
export function applyCertificateChanges(
  now: readonly PkiItem[],
  begun: readonly PkiItem[],
  chosen: readonly PkiItem[],
): readonly PkiItem[] {
  const removed = withoutCertificates(begun, chosen);
  return addCertificates(withoutCertificates(now, removed), addedCertificates(begun, chosen));
}

/**
 * Whether the stored contact is unchanged. Ignores the photo, which lists do not contain, and whether the contact is deleted
 * (`isInTheBasket`), which the form does not show.
 */
const isSame = (begun: Partial<LocalContact>, now: Partial<LocalContact>): boolean =>
  haveSameJson(
    { ...begun, photo: undefined, isInTheBasket: undefined },
    { ...now, photo: undefined, isInTheBasket: undefined },
  );

/**
 * Updates open forms whose contacts have changed elsewhere, or else saving them would undo that change. The user's input stays.
 * `keptInstead` maps the id of each merged contact to the contact that replaces it.
 */
export const refreshOpenContactForms =
  (keptInstead: ReadonlyMap<string, string> = new Map()): AppThunk =>
  (dispatch, getState) => {
    for (const [index, { contact: begun, certificates }] of Object.entries(getState().contacts.drafts)) {
      const id = String(begun.id ?? '');
      const now = selectContact(getState(), id) ?? selectContact(getState(), keptInstead.get(id) ?? '');
      if (!now || isSame(begun, now)) continue;
      dispatch(
        contactsActions.changeContactDraft({
          index,
          // Keep the old `isInTheBasket`: if the contact was deleted after the form was opened, saving the form then restores it.
          contact: { ...now, photo: now.photo ?? begun.photo, isInTheBasket: begun.isInTheBasket },
          certificates: applyCertificateChanges(
            now.certificates ?? [],
            begun.certificates ?? [],
            certificates,
          ),
        }),
      );
    }
  };
