import type { AppThunk } from '../state';
import { selectCurrentRoute, selectErrorRoute } from './selectors';
import type { NewTab } from './tabs';
import { notifySuccess } from './notifySuccess';
import { userActions } from './userSlice';

/**
 * Opens a tab that took some time to prepare. If the user has left the tab `askedIn` since, the new tab opens in the background,
 * and a notice reports it.
 */
export const openWhenReady =
  (tab: NewTab, askedIn: string): AppThunk =>
  (dispatch, getState) => {
    const isBehind = selectCurrentRoute(getState()) !== askedIn;
    dispatch(userActions.createNewTab({ ...tab, isBehind }));
    if (!isBehind) return;
    const title = `Открыто в своей вкладке: «${tab.label}»`;
    dispatch(notifySuccess(selectErrorRoute(getState()), { title, operation: 'Открытие вкладки' }));
  };
