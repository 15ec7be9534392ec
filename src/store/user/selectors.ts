import type { RootState } from '../state';
import { fullRoute } from './routes';

type WithUser = Pick<RootState, 'user'>;

/** The shown tab, or nothing on the start page. */
export const selectCurrentTab = ({ user }: WithUser) => user.userTabs[user.currentTab];

/** The full route of what is shown. */
export const selectCurrentRoute = (state: WithUser): string =>
  selectCurrentTab(state)?.route ?? state.user.startTabRoute;

/** The same, but on the start page the home tab stands in: for notices and for screens that need a tab. */
export const selectErrorRoute = (state: WithUser): string =>
  selectCurrentTab(state)?.route ?? state.user.homeTab.route;

/** Nothing can be signed or checked. Before the main process has told anything, nothing is missing. */
export const selectIsProviderMissing = ({ user: { aboutInfo } }: WithUser): boolean =>
  aboutInfo.systemInfo.platform !== '' && !aboutInfo.providerInfo.isCspAvailable;

/** Work for a closed tab is of no use to anybody. */
export const selectIsOpen = ({ user }: WithUser, route: string): boolean =>
  user.homeTab.route === route || user.userTabs.some((tab) => tab.route === route);

/** What the tab of a screen is called: the name of what it shows. */
export const selectTabLabel = ({ user }: WithUser, path: string, key: string): string =>
  user.userTabs.find(({ route }) => route === fullRoute(path, key))?.label ?? '';

/** Only Windows has a dialog of its own for certificates. */
export const selectHasCertificateViewer = ({ user }: WithUser): boolean =>
  user.aboutInfo.systemInfo.type === 'Windows_NT';
