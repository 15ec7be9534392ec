import { addCertificates, certificateFinder } from '../../shared/certificateLists';
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { loadSignProfiles, saveSignProfileToDb } from './signProfileRequests';
import { signProfilesActions } from './signProfilesSlice';

/**
 * Profiles go on encrypting for others whose certificates leave the store. Earlier versions have put these into them without their
 * text, which would be gone then: it goes into the profiles.
 */
export const keepInProfiles =
  (leaving: readonly PkiItem[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { profiles } = await loadSignProfiles();
    const changed = Object.entries(profiles).flatMap(([id, profile]) => {
      const kept = profile.selectedCertificatesOfEncryption ?? [];
      const selectedCertificatesOfEncryption = addCertificates(kept, leaving.filter(certificateFinder(kept)));
      const isSame = selectedCertificatesOfEncryption === kept;
      return isSame ? [] : [[id, { ...profile, selectedCertificatesOfEncryption }] as const];
    });
    if (changed.length === 0) return;
    for (const [id, profile] of changed) await saveSignProfileToDb(Number(id), profile);
    dispatch(signProfilesActions.saveAllProfiles((await loadSignProfiles()).profiles));
  };
