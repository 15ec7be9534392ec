import type { SignProfile } from '../../types/signProfile';
import { documentsActions } from '../documents/documentsSlice';
import type { AppThunk, RootState } from '../state';
import { routeFamily } from '../user/routes';
import { withFailureNotice } from '../user/withFailureNotice';
import { operationsOfProfile, settingsOfProfile } from './settingsOfProfile';
import { chooseDefaultProfile } from './signProfileRequests';

const hasOwnProfile = (route: string): boolean => routeFamily(route) === 'processFileTab';

/** The id of the profile that applies on a tab. */
export const selectChosenProfile = ({ documents, settings }: RootState, route: string): string =>
  (hasOwnProfile(route) && documents.processProps[route]?.signProfile) || settings.defaultProfile;

/**
 * The tab keeps a copy. Its power of attorney, its stamp and whether each result gets an archive of its own stay as they are.
 */
const applyProfile =
  (index: string, id: string, profile: SignProfile): AppThunk =>
  (dispatch) => {
    const { changeEncryptCertificates, changeProcessSettings, changeSignCertificate, setProcessOperations } =
      documentsActions;
    // Nobody has looked at the certificates of the profile: before a run there may be something to say about them.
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

/** On a tab that signs, its settings become those of the profile; everywhere else it becomes the default one. */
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
