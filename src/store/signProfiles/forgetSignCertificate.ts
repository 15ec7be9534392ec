/*
 * Clears one signing certificate from the profiles in the database, then loads them again to
 * replace the copy in the state.
 */
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { loadSignProfiles, saveSignProfileToDb } from './signProfileRequests';
import { signProfilesActions } from './signProfilesSlice';
import { signsWith } from './signsWith';

/** Stored profiles that sign with a certificate are left without one. */
export const forgetSignCertificate =
  (certificate: PkiItem): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { profiles } = await loadSignProfiles();
    const changed = Object.entries(profiles).filter(([, profile]) => signsWith(profile, certificate));
    // Without a match, nothing is written and the state stays as it is.
    if (changed.length === 0) return;
    for (const [id, profile] of changed) {
      // An empty record means that no certificate is chosen, as in a new profile.
      await saveSignProfileToDb(Number(id), { ...profile, selectedCertificateOfSign: {} });
    }
    dispatch(signProfilesActions.saveAllProfiles((await loadSignProfiles()).profiles));
  };
