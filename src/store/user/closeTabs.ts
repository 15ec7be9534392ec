import { requestMain } from '../requests/requestMain';
import type { AppThunk, RootState } from '../state';
import { selectCurrentRoute } from './selectors';
import { userActions } from './userSlice';
import type { AskedClosing, Closing } from './userState';

/** Routes of the open tabs that have unsaved changes. */
export function selectChangedTabs({ user }: Pick<RootState, 'user'>): ReadonlySet<string> {
  const changed = new Set(Object.values(user.changedForms));
  return new Set(user.userTabs.flatMap(({ route }) => (changed.has(route) ? route : [])));
}

/** Names the tabs whose changes would be lost. Empty if it is only the current tab, undefined if none is being closed. */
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

/**
 * Closes tabs, and asks the user first if changes or a run would be lost. `isRunning` tells whether a tab has a run in progress.
 */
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

/** Quits the program, and asks the user first if there are unsaved changes. */
export const quit = (): AppThunk => (dispatch, getState) => {
  if (selectChangedTabs(getState()).size === 0) void requestMain('quit', true);
  else dispatch(userActions.askBeforeClosing({ routes: [], questions: ['changes'], isQuitting: true }));
};

/** Called when the user confirms the first question: asks the next one, or else closes the tabs or the program. */
export const confirmClosing =
  ({ questions: [, ...questions], ...closing }: AskedClosing): AppThunk =>
  (dispatch) => {
    dispatch(userActions.askBeforeClosing(questions.length > 0 ? { ...closing, questions } : undefined));
    if (questions.length > 0) return;
    if (closing.isQuitting) void requestMain('quit', true);
    else dispatch(userActions.closeTabs(closing));
  };
