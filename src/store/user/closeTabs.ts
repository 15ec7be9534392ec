import { requestMain } from '../requests/requestMain';
import type { AppThunk, RootState } from '../state';
import { selectCurrentRoute } from './selectors';
import { userActions } from './userSlice';
import type { AskedClosing, Closing } from './userState';

/** The routes of open tabs with something that is not saved. */
export function selectChangedTabs({ user }: Pick<RootState, 'user'>): ReadonlySet<string> {
  const changed = new Set(Object.values(user.changedForms));
  return new Set(user.userTabs.flatMap(({ route }) => (changed.has(route) ? route : [])));
}

/** Names the tabs that the user is asked about, while he is; nothing when it is the shown one alone. */
export function selectUnsavedPlaces(state: RootState): string | undefined {
  const { closing, userTabs } = state.user;
  if (!closing) return undefined;
  const changed = selectChangedTabs(state);
  const lost = userTabs.filter(
    ({ route }) => changed.has(route) && (closing.isQuitting || closing.routes.includes(route)),
  );
  const isSeen = lost.every(({ route }) => route === selectCurrentRoute(state));
  const names = lost.map(({ label }) => `«${label}»`).join(', ');
  return isSeen ? '' : `Во вкладк${lost.length > 1 ? 'ах' : 'е'} ${names} есть изменения.`;
}

/** Closes tabs for their user, and first asks when something would be lost. `isRunning` tells of a tab whether its run is. */
export const closeTabs =
  (closing: Closing, isRunning: (state: RootState, route: string) => boolean): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const changed = selectChangedTabs(state);
    const questions = [
      ...(closing.routes.some((route) => isRunning(state, route)) ? (['run'] as const) : []),
      ...(closing.routes.some((route) => changed.has(route)) ? (['changes'] as const) : []),
    ];
    dispatch(
      questions.length > 0
        ? userActions.askBeforeClosing({ ...closing, questions })
        : userActions.closeTabs(closing),
    );
  };

/** The program ends, unless the user wants to keep what he has changed. */
export const quit = (): AppThunk => (dispatch, getState) => {
  if (selectChangedTabs(getState()).size === 0) void requestMain('quit', true);
  else dispatch(userActions.askBeforeClosing({ routes: [], questions: ['changes'], isQuitting: true }));
};

/** The user does not mind what the first question was about. */
export const goOnClosing =
  ({ questions: [, ...questions], ...closing }: AskedClosing): AppThunk =>
  (dispatch) => {
    dispatch(userActions.askBeforeClosing(questions.length > 0 ? { ...closing, questions } : undefined));
    if (questions.length > 0) return;
    if (closing.isQuitting) void requestMain('quit', true);
    else dispatch(userActions.closeTabs(closing));
  };
