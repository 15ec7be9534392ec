import type { Closing, UserState, UserTab } from './userState';

/** Shows a tab and removes its error mark. The index -1 means the start page. */
function show(state: UserState, index: number): void {
  state.currentTab = index;
  const tab = state.userTabs[index];
  if (tab) markTab(state, tab.route, false);
  // The start page shows the notices of the closed home tab, so remove the mark of that tab.
  else setTabEventLog(state, { index: -1, value: false });
}

/**
 * Marks a tab with a new error, unless it is shown now. If `hasNewError` is false, removes the mark. If the home tab is closed,
 * its mark is on the logo.
 */
export function markTab(state: UserState, route: string, hasNewError = true): void {
  const index = state.userTabs.findIndex((tab) => tab.route === route);
  if (hasNewError && index !== -1 && index === state.currentTab) return;
  if (index !== -1) setTabEventLog(state, { index, value: hasNewError });
  if (state.homeTab.route === route && (index === -1 || !hasNewError)) {
    setTabEventLog(state, { index: -1, value: hasNewError });
  }
}

/** Sets or removes the error mark of a tab. The index -1 means the closed home tab. */
export function setTabEventLog(state: UserState, { index, value }: { index: number; value: boolean }): void {
  const tab = index === -1 ? state.homeTab : state.userTabs[index];
  if (!tab || Boolean(tab.hasNewError) === value) return;
  if (index === -1) state.homeTab = { ...tab, hasNewError: value };
  else state.userTabs[index] = { ...tab, hasNewError: value };
}

export interface NewTab extends UserTab {
  /** Route of an open tab that this one replaces. For example, the results of a run replace its form. */
  readonly takesOver?: string;
  /** Opens the tab in the background, so that the user does not suddenly type into it. */
  readonly isBehind?: boolean;
  /** The tab was opened by a web service and not by the user. */
  readonly isUnasked?: boolean;
}

/** Shows the open tab of the same route, or opens a new one. */
export function createNewTab(state: UserState, { takesOver, isBehind, isUnasked, ...tab }: NewTab): void {
  const before = state.userTabs.find(({ route }) => route === takesOver && route !== tab.route);
  if (before) {
    takeOver(state, before, tab);
    return;
  }
  const isOpen = state.userTabs.some(({ route }) => route === tab.route);
  if (!isOpen) state.userTabs.push(tab);
  if (isBehind) return;
  const index = state.userTabs.findIndex(({ route }) => route === tab.route);
  const shown = state.userTabs[index]!;
  if (isUnasked && index !== state.currentTab) {
    state.userTabs[index] = { ...shown, timesUnasked: (shown.timesUnasked ?? 0) + 1 };
  }
  show(state, index);
}

/** Replaces the tab `before` at the same position. The new tab is shown only if `before` was. */
function takeOver(state: UserState, before: UserTab, tab: UserTab): void {
  const shown = state.userTabs[state.currentTab]?.route;
  const open = state.userTabs.find(({ route }) => route === tab.route);
  const successor = {
    parentRoute: before.parentRoute,
    ...(open ?? tab),
    takenOver: [...(open?.takenOver ?? []), ...(before.takenOver ?? []), before.route],
  };
  state.userTabs = state.userTabs
    .filter(({ route }) => route !== tab.route)
    .map((one) => (one.route === before.route ? successor : one));
  const next = shown === before.route ? tab.route : shown;
  state.currentTab = state.userTabs.findIndex(({ route }) => route === next);
}

/** Returns the index of the tab with this route, or of the tab that has replaced it. -1 if there is none. */
export const findTab = (state: UserState, wanted: string | undefined): number => {
  const open = state.userTabs.findIndex(({ route }) => route === wanted);
  return open === -1 ? state.userTabs.findIndex(({ takenOver }) => takenOver?.includes(wanted!)) : open;
};

/** Closes the tab of a route. If it was shown, the tab that it was opened from is shown again, if that is still open. */
export function closeTab(state: UserState, route: string): void {
  const index = findTab(state, route);
  const parentRoute = state.userTabs[index]?.parentRoute;
  const parent = findTab(state, parentRoute);
  if (index === state.currentTab && index !== parent) {
    if (parent !== -1) show(state, parent);
    else if (parentRoute === state.homeTab.route) show(state, -1);
  }
  deleteTab(state, index);
}

/** Closes tabs, and skips those that are already closed. */
export function closeTabs(state: UserState, { routes, shown }: Closing): void {
  const next = findTab(state, shown);
  if (shown !== undefined && next !== -1) show(state, next);
  for (const route of routes) if (findTab(state, route) !== -1) closeTab(state, route);
}

export function changeCurrentTab(state: UserState, tab: UserTab): void {
  if (state.userTabs[state.currentTab]) state.userTabs[state.currentTab] = tab;
}

/** -1 shows the start page. */
export function setCurrentTab(state: UserState, index: number): void {
  if (index === -1 || state.userTabs[index]) show(state, index);
}

/** If the closed tab was shown, shows its left neighbour, or the next tab if it was the first. */
export function deleteTab(state: UserState, index: number): void {
  const { currentTab, userTabs } = state;
  if (!userTabs[index]) return;
  userTabs.splice(index, 1);
  if (index < currentTab) state.currentTab--;
  else if (index === currentTab) show(state, userTabs.length === 0 ? -1 : Math.max(currentTab - 1, 0));
}

export function deleteAllExceptThisTab(state: UserState, index: number): void {
  const tab = state.userTabs[index];
  if (!tab) return;
  state.userTabs = [tab];
  show(state, 0);
}

export function deleteTabsStartingFromIndex(state: UserState, index: number): void {
  if (!state.userTabs[index]) return;
  state.userTabs.splice(index);
  show(state, index - 1);
}

/** `place` is the index of an open tab, or the tab itself. */
export function setHomeTab(state: UserState, place: number | UserTab): void {
  const tab = typeof place === 'number' ? state.userTabs[place] : place;
  if (tab) state.homeTab = { ...tab };
}
