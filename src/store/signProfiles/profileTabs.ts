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

/** The only ways into the tabs that edit profiles. */

const routeOf = (id: string): string => fullRoute('/signProfileSettings/:index', id);

/** A tab that is open already is only shown: what was typed there stays. */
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

/** Tabs that were opened with a profile keep its settings when it is deleted: they must not take another one's name. */
const numbersInTabs = ({ documents }: RootState): number[] =>
  [
    ...Object.values(documents.processProps),
    ...Object.values(documents.runs).map(({ order }) => order.settings),
  ]
    .map(({ signProfile }) => Number(signProfile))
    // Web services give names of their own.
    .filter(Number.isInteger);

/** Opens a new profile; given a certificate, one that signs with it. */
export const addProfile =
  (certificate?: PkiItem): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    try {
      // Numbers cannot be given while nobody knows which are taken.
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
    const id = String(Math.max(0, ...taken, ...numbersInTabs(getState())) + 1);
    dispatch(editProfile(id));
    if (certificate) {
      dispatch(signProfilesActions.createSignProfileWithACertificate(id));
      dispatch(signProfilesActions.changeCertificateSignInProfile({ key: id, certificate }));
    }
  };
