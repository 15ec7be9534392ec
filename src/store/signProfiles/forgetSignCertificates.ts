/*
 * Clears several signing certificates in one pass over the stored profiles, then refreshes the
 * state from the database.
 */
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { loadSignProfiles, saveSignProfileToDb } from './signProfileRequests';
import { signProfilesActions } from './signProfilesSlice';
import { signsWith } from './signsWith';

/** Removes the certificates from stored profiles that use them for signing. */
export const forgetSignCertificates =
  (certificates: readonly PkiItem[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { profiles } = await loadSignProfiles();
    // A profile is listed once, even if several of the certificates match it, so it is saved only
    // once.
    const changed = Object.entries(profiles).filter(([, profile]) =>
      certificates.some((certificate) => signsWith(profile, certificate)),
    );
    if (changed.length === 0) return;
    for (const [id, profile] of changed) {
      // Saves run one after another; if one rejects, the rest are skipped and so is the refresh.
      await saveSignProfileToDb(Number(id), { ...profile, selectedCertificateOfSign: {} });
    }
    dispatch(signProfilesActions.saveAllProfiles((await loadSignProfiles()).profiles));
  };
