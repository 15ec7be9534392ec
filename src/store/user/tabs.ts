import type { Closing, UserState, UserTab } from './userState';

/** What the user sees is no longer marked. */
function show(state: UserState, index: number): void {
  state.currentTab = index;
  const tab = state.userTabs[index];
  if (tab) markTab(state, tab.route, false);
  // On the start page the bell tells what happened in the closed home tab.
  else setTabEventLog(state, { index: -1, value: false });
}

/** Marks the tab of a route as one with news of a failure; a closed home tab keeps the mark on the logo. */
export function markTab(state: UserState, route: string, hasNewError = true): void {
  const index = state.userTabs.findIndex((tab) => tab.route === route);
  if (hasNewError && index !== -1 && index === state.currentTab) return;
  if (index !== -1) setTabEventLog(state, { index, value: hasNewError });
  if (state.homeTab.route === route && (index === -1 || !hasNewError)) {
    setTabEventLog(state, { index: -1, value: hasNewError });
  }
}

/** -1 stands for the home tab while it is closed. */
export function setTabEventLog(state: UserState, { index, value }: { index: number; value: boolean }): void {
  const tab = index === -1 ? state.homeTab : state.userTabs[index];
  if (!tab || Boolean(tab.hasNewError) === value) return;
  if (index === -1) state.homeTab = { ...tab, hasNewError: value };
  else state.userTabs[index] = { ...tab, hasNewError: value };
}

export interface NewTab extends UserTab {
  /** The route of an open tab that gives its place to this one, such as a form to its results. */
  readonly takesOver?: string;
  /** Nobody has asked for it just now: it waits behind the shown tab, or whoever types would go on in it. */
  readonly isBehind?: boolean;
  /** The user has done nothing for it. */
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

/** The successor stands where `before` stood, and is shown if that was: nobody is led away from another tab. */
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

/** The tab of a route, or the one that has taken its place. */
export const findTab = (state: UserState, wanted: string | undefined): number => {
  const open = state.userTabs.findIndex(({ route }) => route === wanted);
  return open === -1 ? state.userTabs.findIndex(({ takenOver }) => takenOver?.includes(wanted!)) : open;
};

/** Closes the tab of a route. If it was shown, the one that it was opened from is shown again. */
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

/** Those that have closed in the meantime are passed over. */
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

/** A closed tab is followed by its left neighbour, the first one by the next. */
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

/** `place` is that of an open tab, or the tab's record itself. */
export function setHomeTab(state: UserState, place: number | UserTab): void {
  const tab = typeof place === 'number' ? state.userTabs[place] : place;
  if (tab) state.homeTab = { ...tab };
}
