import type { AppThunk } from '../state';
import { selectCurrentRoute, selectErrorRoute } from './selectors';
import type { NewTab } from './tabs';
import { notifySuccess } from './notifySuccess';
import { userActions } from './userSlice';

/**
 * Opens a tab that took a while to get ready since the user has asked for it in the tab of `askedIn`. Whoever has gone on
 * elsewhere is not led away: it waits behind, and a notice says so.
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
