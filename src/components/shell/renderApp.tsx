import { createRoot } from 'react-dom/client';
import { createAppStore, type AppStore } from '../../store/createAppStore';
import { learnDataPaths } from '../../store/dataPaths';
import { requestMain } from '../../store/requests/requestMain';
import { loadUserParam } from '../../store/requests/userParams';
import { loadColumnWidths } from '../../store/user/columnWidths';
import { DEFAULT_HOME_TAB, initialUserState, type UserTab } from '../../store/user/userState';
import { AppRoot } from './AppRoot';
import type { Area } from './area';
import { dispatchReaction } from './dispatchReaction';
import { type Areas, joinAreas } from './joinAreas';
import { isForLater, loadParts } from './lazyParts';
import { subscribeMainProcessEvents } from './subscribeMainProcessEvents';
import { watchClosedTabs } from './watchClosedTabs';

/** The home tab that the user has chosen; nothing when there is none, or it cannot be read. */
async function loadHomeTab(): Promise<UserTab | undefined> {
  try {
    const { route, label } = JSON.parse((await loadUserParam('home_tab')) ?? '{}') as Partial<UserTab>;
    return typeof route === 'string' && typeof label === 'string' ? { route, label } : undefined;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}

/** The window begins with the home tab; without one that this build can show, with the start page. */
async function makeStore({ list, menu, canBeHome, findScreen }: Areas): Promise<AppStore> {
  const [chosen, columnWidths] = await Promise.all([loadHomeTab(), loadColumnWidths()]);
  const homeTab = [chosen, DEFAULT_HOME_TAB, ...menu.map(({ route, label }) => ({ route, label }))].find(
    (tab) => tab && canBeHome(tab.route),
  );
  // The window does not come up without its first screen.
  if (homeTab && isForLater(findScreen(homeTab.route)?.Component)) await loadParts();
  return createAppStore(
    list.flatMap(({ slices = [] }) => slices),
    {
      user: {
        ...initialUserState,
        columnWidths,
        homeTab: homeTab ?? DEFAULT_HOME_TAB,
        userTabs: homeTab ? [homeTab] : [],
        currentTab: homeTab ? 0 : -1,
      },
    },
  );
}

/** Draws the interface into the page and tells the main process that it is ready, once the rest of its code is there, too. */
export async function renderApp(
  list: readonly Area[],
  element: HTMLElement,
  rest?: Promise<unknown>,
): Promise<void> {
  const areas = joinAreas(list);
  const opening = Promise.all([makeStore(areas), learnDataPaths()]).then(([store]) => store);
  // Before anything is waited for: what nobody hears until the page has loaded is given up.
  subscribeMainProcessEvents(list, opening);
  const store = await opening;
  watchClosedTabs(store, list);
  createRoot(element).render(<AppRoot {...{ store, areas }} />);
  for (const { start } of list) dispatchReaction(store, () => start?.());
  // What the program was started with may open any screen.
  await rest;
  await requestMain('pageReady');
}
