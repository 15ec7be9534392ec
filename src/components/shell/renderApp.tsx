import { createRoot } from 'react-dom/client';
import { createAppStore, type AppStore } from '../../store/createAppStore';
import { loadDataPaths } from '../../store/dataPaths';
import { requestMain } from '../../store/requests/requestMain';
import { loadUserParam } from '../../store/requests/userParams';
import { loadColumnWidths } from '../../store/user/columnWidths';
import { DEFAULT_HOME_TAB, initialUserState, type UserTab } from '../../store/user/userState';
import { AppRoot } from './AppRoot';
import type { Area } from './area';
import { dispatchReaction } from './dispatchReaction';
import { type Areas, joinAreas } from './joinAreas';
import { isLazyPart, loadParts } from './lazyParts';
import { subscribeMainProcessEvents } from './subscribeMainProcessEvents';
import { watchClosedTabs } from './watchClosedTabs';

/** Returns the home tab that the user has chosen, or undefined if there is none or it is unreadable. */
async function loadHomeTab(): Promise<UserTab | undefined> {
  try {
    const { route, label } = JSON.parse((await loadUserParam('home_tab')) ?? '{}') as Partial<UserTab>;
    return typeof route === 'string' && typeof label === 'string' ? { route, label } : undefined;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}

/**
 * Creates the store with the home tab open. If this build lacks that tab, opens its first section instead, or the start page if
 * it has no sections.
 */
async function makeStore({ list, menu, canBeHome, findScreen }: Areas): Promise<AppStore> {
  const [chosen, columnWidths] = await Promise.all([loadHomeTab(), loadColumnWidths()]);
  const homeTab = [chosen, DEFAULT_HOME_TAB, ...menu.map(({ route, label }) => ({ route, label }))].find(
    (tab) => tab && canBeHome(tab.route),
  );
  // Load the code of the first screen now, or else the window would open empty.
  if (homeTab && isLazyPart(findScreen(homeTab.route)?.Component)) await loadParts();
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

/** Renders the window, and reports `pageReady` to the main process once `rest`, the code of the other screens, is loaded. */
export async function renderApp(
  list: readonly Area[],
  element: HTMLElement,
  rest?: Promise<unknown>,
): Promise<void> {
  const areas = joinAreas(list);
  const opening = Promise.all([makeStore(areas), loadDataPaths()]).then(([store]) => store);
  // Subscribe before the first `await`: messages without a listener are dropped once the page has loaded.
  subscribeMainProcessEvents(list, opening);
  const store = await opening;
  watchClosedTabs(store, list);
  createRoot(element).render(<AppRoot {...{ store, areas }} />);
  for (const { start } of list) dispatchReaction(store, () => start?.());
  // After `pageReady`, the main process opens files and links from the command line, which may need any screen.
  await rest;
  await requestMain('pageReady');
}
