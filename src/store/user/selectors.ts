import type { RootState } from '../state';

type WithUser = Pick<RootState, 'user'>;

/** The shown tab, or nothing on the start page. */
export const selectCurrentTab = ({ user }: WithUser) => user.userTabs[user.currentTab];

/** The full route of what is shown. */
export const selectCurrentRoute = (state: WithUser): string =>
  selectCurrentTab(state)?.route ?? state.user.startTabRoute;

/** The same, but on the start page the home tab stands in: for notices and for screens that need a tab. */
export const selectErrorRoute = (state: WithUser): string =>
  selectCurrentTab(state)?.route ?? state.user.homeTab.route;

/** Nothing can be signed or encrypted. Not so while nobody knows yet. */
export const selectIsProviderMissing = ({ user: { aboutInfo } }: WithUser): boolean =>
  aboutInfo.systemInfo.platform !== '' && !aboutInfo.providerInfo.isCspAvailable;
