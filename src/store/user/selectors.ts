import type { RootState } from '../state';
import { fullRoute } from './routes';

type WithUser = Pick<RootState, 'user'>;

/** The current tab. Undefined on the start page. */
export const selectCurrentTab = ({ user }: WithUser) => user.userTabs[user.currentTab];

/** Full route of the current tab, or of the start page. */
export const selectCurrentRoute = (state: WithUser): string =>
  selectCurrentTab(state)?.route ?? state.user.startTabRoute;

/** Like `selectCurrentRoute`, but returns the home tab instead of the start page, which has no notices of its own. */
export const selectErrorRoute = (state: WithUser): string =>
  selectCurrentTab(state)?.route ?? state.user.homeTab.route;

/** Whether the crypto provider, which signs and verifies, is missing. False until the system information is loaded. */
export const selectIsProviderMissing = ({ user: { aboutInfo } }: WithUser): boolean =>
  aboutInfo.systemInfo.platform !== '' && !aboutInfo.providerInfo.isCspAvailable;

/** Whether a tab is still open, so that results of its work can be shown. The home tab always counts as open. */
export const selectIsOpen = ({ user }: WithUser, route: string): boolean =>
  user.homeTab.route === route || user.userTabs.some((tab) => tab.route === route);

/** Label of the open tab with this key. `path` is the pattern of its screen. */
export const selectTabLabel = ({ user }: WithUser, path: string, key: string): string =>
  user.userTabs.find(({ route }) => route === fullRoute(path, key))?.label ?? '';

/** Whether the operating system has its own dialog to show a certificate. */
export const selectHasCertificateViewer = ({ user }: WithUser): boolean =>
  user.aboutInfo.systemInfo.type === 'Windows_NT';
