import { SECTION } from '../../constants/sections';
import { withoutCertificates } from '../../shared/certificates/certificateLists';
import { someNames } from '../../shared/text/someNames';
import { timestampOf } from '../../shared/text/timestampOf';
import type { LocalContact } from '../../types/contacts';
import { checkCertificatesOnce } from '../certificates/checkCertificates';
import { nameOfRecipient, selectCertificatesOf } from '../documents/run/recipients';
import type { AppThunk, RootState } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { signProfilesActions } from './signProfilesSlice';

const { changeCertificateEntryptInProfile: change } = signProfilesActions;

const selectChosen = ({ settings }: RootState, key: string) =>
  settings.settingsProfileDraft[key]?.selectedCertificatesOfEncryption;

/**
 * Adds the certificates of contacts to a profile that is being edited, and checks them. Then removes those that
 * `selectCertificatesOf` rejects, such as revoked ones if the contact has a valid one. A notice lists contacts that have no
 * certificate for encryption.
 */
export const addContactsToProfile =
  (key: string, contacts: readonly LocalContact[], route: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const before = selectChosen(getState(), key) ?? [];
    dispatch(change({ key, contacts }));
    const added = contacts.flatMap(({ certificates }) => certificates ?? []);
    await dispatch(checkCertificatesOnce(added));
    // The tab may have been closed during the check.
    if (!selectChosen(getState(), key)) return;
    const people = contacts.map((contact) => ({
      name: nameOfRecipient(contact),
      good: selectCertificatesOf(getState(), contact),
    }));
    const kept = people.flatMap(({ good }) => good);
    const bad = withoutCertificates(added, [...before, ...kept]);
    if (bad.length > 0) dispatch(change({ key, removeContacts: [{ id: '', certificates: bad }] }));
    const unreachable = people.filter(({ good }) => good.length === 0).map(({ name }) => name);
    if (unreachable.length === 0) return;
    const title = `Нет сертификата для шифрования: ${someNames(unreachable)}`;
    dispatch(notifyFailure(route, [{ title, service: SECTION.documents, timestamp: timestampOf() }]));
  };
