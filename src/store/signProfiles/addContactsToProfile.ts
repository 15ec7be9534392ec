import { withoutCertificates } from '../../shared/certificateLists';
import type { LocalContact } from '../../types/contacts';
import { checkNow } from '../certificates/checkCertificates';
import { selectCertificatesOf } from '../documents/run/recipients';
import type { AppThunk, RootState } from '../state';
import { signProfilesActions } from './signProfilesSlice';

const { changeCertificateEntryptInProfile: change } = signProfilesActions;

const selectChosen = ({ settings }: RootState, key: string) =>
  settings.settingsProfileDraft[key]?.selectedCertificatesOfEncryption;

/**
 * Takes the certificates of contacts into a profile that is being edited. Those that turn out to be revoked are taken out again
 * where somebody has a good one, as they are left out when documents are encrypted for him.
 */
export const addContactsToProfile =
  (key: string, contacts: readonly LocalContact[]): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const before = selectChosen(getState(), key) ?? [];
    dispatch(change({ key, contacts }));
    const added = contacts.flatMap(({ certificates }) => certificates ?? []);
    await dispatch(checkNow(added));
    const kept = contacts.flatMap((contact) => selectCertificatesOf(getState(), contact));
    const bad = withoutCertificates(added, [...before, ...kept]);
    if (bad.length === 0 || !selectChosen(getState(), key)) return;
    dispatch(change({ key, removeContacts: [{ id: '', certificates: bad }] }));
  };
