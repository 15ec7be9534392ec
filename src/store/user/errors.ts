import { findTab, markTab } from './tabs';
import type { ListedNotice, Notice, UserState } from './userState';

/** Where notices are shown: the full route of a tab, or "global" for the whole program. */
export type NoticePlace = string | 'global';

const numbered = (state: UserState, records: readonly Notice[]): ListedNotice[] =>
  records.map((record) => ({ ...record, number: state.noticeCount++ }));

export function saveErrorMsg(
  state: UserState,
  { routeName, errorMsgs }: { routeName: string; errorMsgs: readonly Notice[] },
): void {
  if (errorMsgs.length === 0) return;
  // If another tab has replaced this one, show the errors there.
  const tab = state.userTabs[findTab(state, routeName)];
  // If the tab is closed, show the errors for the whole program, or else the user would not see them. Only a closed home tab
  // keeps its errors, because a mark on the logo shows the user that there are some.
  if (!tab && routeName !== state.homeTab.route) {
    saveGlobalErrors(state, errorMsgs);
    return;
  }
  const route = tab?.route ?? routeName;
  state.errors[route] = [...numbered(state, errorMsgs), ...(state.errors[route] ?? [])];
  state.popUpIsViewed[route] = false;
  if (errorMsgs.every(({ isDone }) => isDone)) return;
  state.hasNewError = true;
  markTab(state, route);
}

export function saveGlobalErrors(state: UserState, errorMsgs: readonly Notice[]): void {
  if (errorMsgs.length === 0) return;
  state.globalErrors = [...numbered(state, errorMsgs), ...state.globalErrors];
  state.popUpIsViewed.global = false;
  state.hasNewError = true;
}

/** Replaces or removes the notice about a temporary state, such as waiting for a server. Each `key` has at most one notice. */
export function changePassingNotice(
  state: UserState,
  { key, notice }: { key: string; notice?: Notice },
): void {
  const isNewest = state.globalErrors[0]?.key === key;
  state.globalErrors = state.globalErrors.filter((record) => record.key !== key);
  if (notice) saveGlobalErrors(state, [{ ...notice, key }]);
  // Mark the pop-up as viewed, or else it would show the next older notice.
  else if (isNewest) state.popUpIsViewed.global = true;
}

/**
 * Returns a reducer that adds errors to a list. With `filteredId`, it removes the errors of that mailing or rule instead.
 * `errorMsgs` must then be the whole list.
 */
export const saveErrorsOf =
  (list: 'mailingErrors' | 'ruleErrors', id: 'idMailing' | 'idRule') =>
  (
    state: UserState,
    { errorMsgs, filteredId }: { errorMsgs: readonly Notice[]; filteredId?: string | number },
  ): void => {
    state[list] =
      filteredId === undefined
        ? [...errorMsgs, ...state[list]]
        : errorMsgs.filter((record) => record[id] !== filteredId);
  };

function changeList(
  state: UserState,
  place: NoticePlace,
  change: (list: ListedNotice[]) => ListedNotice[],
): void {
  if (place === 'global') state.globalErrors = change(state.globalErrors);
  else if (state.errors[place]) state.errors[place] = change(state.errors[place]);
}

export function deleteOneErrorMsg(
  state: UserState,
  { routeName, index }: { routeName: NoticePlace; index: number },
): void {
  changeList(state, routeName, (list) => list.filter((_, place) => place !== index));
}

export function deleteAllErrorMsg(state: UserState, place: NoticePlace): void {
  changeList(state, place, () => []);
}

export function viewAllMsgInTab(state: UserState, place: NoticePlace): void {
  changeList(state, place, (list) => list.map((record) => ({ ...record, viewed: true })));
}
