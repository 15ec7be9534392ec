import type { UserState, UserTab } from './userState';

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

/** Shows the open tab of the same route, or opens a new one. */
export function createNewTab(state: UserState, tab: UserTab): void {
  const open = state.userTabs.findIndex(({ route }) => route === tab.route);
  if (open === -1) state.userTabs.push(tab);
  show(state, open === -1 ? state.userTabs.length - 1 : open);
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
