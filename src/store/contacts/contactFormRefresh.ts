import { addCertificates, withoutCertificates } from '../../shared/certificates/certificateLists';
import { isAlike } from '../../shared/isAlike';
import type { LocalContact } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { selectContact } from './contactLists';
import { contactsActions } from './contactsSlice';

/** What a tab has added. A certificate from a file replaces the record that only names it, so records are compared, not thumbprints. */
export const addedCertificates = (
  begun: readonly PkiItem[],
  chosen: readonly PkiItem[],
): readonly PkiItem[] => chosen.filter((one) => !begun.includes(one));

/** What a tab has added and taken away, done to the certificates that the contact has by now. */
export function changedCertificates(
  now: readonly PkiItem[],
  begun: readonly PkiItem[],
  chosen: readonly PkiItem[],
): readonly PkiItem[] {
  const removed = withoutCertificates(begun, chosen);
  return addCertificates(withoutCertificates(now, removed), addedCertificates(begun, chosen));
}

/** Lists hold no photos, and a form is no other one because its contact went to the basket. */
const isSame = (begun: Partial<LocalContact>, now: Partial<LocalContact>): boolean =>
  isAlike(
    { ...begun, photo: undefined, isInTheBasket: undefined },
    { ...now, photo: undefined, isInTheBasket: undefined },
  );

/**
 * Others change contacts too: another device, a colleague, a merge, a second form. Every open form shows what its contact is
 * now, beside what was typed; saved from an old form, their changes would be undone. `keptInstead` has the id of the contact
 * that each merged one has become a part of.
 */
export const renewForms =
  (keptInstead: ReadonlyMap<string, string> = new Map()): AppThunk =>
  (dispatch, getState) => {
    for (const [index, { contact: begun, certificates }] of Object.entries(getState().contacts.drafts)) {
      const id = String(begun.id ?? '');
      const now = selectContact(getState(), id) ?? selectContact(getState(), keptInstead.get(id) ?? '');
      if (!now || isSame(begun, now)) continue;
      dispatch(
        contactsActions.changeContactDraft({
          index,
          // Whoever saves a contact that went to the basket since the form was opened takes it out again.
          contact: { ...now, photo: now.photo ?? begun.photo, isInTheBasket: begun.isInTheBasket },
          certificates: changedCertificates(now.certificates ?? [], begun.certificates ?? [], certificates),
        }),
      );
    }
  };
