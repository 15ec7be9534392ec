import type { PkiItem } from '../../types/pkiItem';
import { documentsActions } from '../documents/documentsSlice';
import type { AppThunk, RootState } from '../state';
import { fullRoute, routeFamily, tabKey } from '../user/routes';
import { selectErrorRoute } from '../user/selectors';
import { notifyFailure } from '../user/notifyFailure';
import { userActions } from '../user/userSlice';
import { nameOfProfile } from './nameOfProfile';
import { readSignProfiles } from './signProfileRequests';
import { signProfilesActions } from './signProfilesSlice';

/** Always open the tabs of profiles with these functions, because they create the drafts that the forms need. */

const routeOf = (id: string): string => fullRoute('/signProfileSettings/:index', id);

/** Opens the form for a profile. If it is already open, shows that tab with the user's changes. */
export const editProfile =
  (id: string): AppThunk =>
  (dispatch, getState) => {
    const route = routeOf(id);
    const { settings, user } = getState();
    const profile = settings.settingsProfile[id];
    if (!user.userTabs.some((tab) => tab.route === route)) {
      dispatch(documentsActions.initPdfStampAreas({ fullRoute: route, imageArea: profile?.imageArea }));
      dispatch(signProfilesActions.createSignProfileDraft(id));
    }
    const label = nameOfProfile(id, profile);
    dispatch(userActions.createNewTab({ route, label, parentRoute: selectErrorRoute(getState()) }));
  };

/**
 * Returns the ids of profiles that open tabs use, even if the profile is deleted. A new profile must not get such an id, or else
 * these tabs would show its name.
 */
const profileIdsInTabs = ({ documents }: RootState): number[] =>
  [
    ...Object.values(documents.processProps),
    ...Object.values(documents.runs).map(({ order }) => order.settings),
  ]
    .map(({ signProfile }) => Number(signProfile))
    // In tabs of web services, `signProfile` is the name of the service.
    .filter(Number.isInteger);

/** Opens the form for a new profile. If `certificate` is given, the profile signs with it. */
export const addProfile =
  (certificate?: PkiItem): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    try {
      // Load the profiles first, to know which ids are in use.
      if (Object.keys(getState().settings.settingsProfile).length === 0) await dispatch(readSignProfiles());
    } catch (error) {
      dispatch(notifyFailure(selectErrorRoute(getState()), error));
      return;
    }
    const { settings, user } = getState();
    const taken = [
      ...Object.keys(settings.settingsProfile),
      ...Object.keys(settings.settingsProfileDraft),
      ...user.userTabs.flatMap(({ route }) =>
        routeFamily(route) === 'signProfileSettings' ? tabKey(route) : [],
      ),
    ].map(Number);
    const id = String(Math.max(0, ...taken, ...profileIdsInTabs(getState())) + 1);
    dispatch(editProfile(id));
    if (certificate) {
      dispatch(signProfilesActions.createSignProfileWithACertificate(id));
      dispatch(signProfilesActions.changeCertificateSignInProfile({ key: id, certificate }));
    }
  };
