import type { SignProfile } from '../../types/signProfile';
import { documentsActions } from '../documents/documentsSlice';
import type { AppThunk, RootState } from '../state';
import { routeFamily } from '../user/routes';
import { withFailureNotice } from '../user/withFailureNotice';
import { operationsOfProfile, settingsOfProfile } from './settingsOfProfile';
import { chooseDefaultProfile } from './signProfileRequests';

const hasOwnProfile = (route: string): boolean => routeFamily(route) === 'processFileTab';

/** Returns the id of the profile that a tab has chosen, or else of the default one. */
export const selectChosenProfile = ({ documents, settings }: RootState, route: string): string =>
  (hasOwnProfile(route) && documents.processProps[route]?.signProfile) || settings.defaultProfile;

/**
 * Copies the settings of a profile to a tab. The tab keeps its own power of attorney, stamp and `separateArchivesForSignResults`.
 */
const applyProfile =
  (index: string, id: string, profile: SignProfile): AppThunk =>
  (dispatch) => {
    const { changeEncryptCertificates, changeProcessSettings, changeSignCertificate, setProcessOperations } =
      documentsActions;
    // The user has not chosen these certificates on the tab, so warn about invalid ones before the run.
    const marks = { signCertificate: false, encryptionCertificate: false };
    dispatch(documentsActions.setSelectedSignAndEncyptDocuments({ fullRoute: index, ...marks }));
    dispatch(
      changeEncryptCertificates({ index, certs: profile.selectedCertificatesOfEncryption, removeAll: true }),
    );
    dispatch(setProcessOperations({ index, data: operationsOfProfile(profile) }));
    dispatch(changeSignCertificate({ index, cert: profile.selectedCertificateOfSign ?? {} }));
    dispatch(
      changeProcessSettings({
        index,
        ...settingsOfProfile(id, profile),
        MCHD: undefined,
        MCHDSigns: undefined,
        separateArchivesForSignResults: undefined,
      }),
    );
  };

/** Applies a profile to a tab that signs. Everywhere else, makes it the default profile. */
export const chooseProfile =
  (route: string, id: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const profile = getState().settings.settingsProfile[id];
    if (!profile) return;
    if (hasOwnProfile(route)) {
      dispatch(applyProfile(route, id, profile));
      return;
    }
    await dispatch(withFailureNotice(route, () => dispatch(chooseDefaultProfile(id))));
  };
