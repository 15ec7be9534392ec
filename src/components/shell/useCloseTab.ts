import { useState } from 'react';
import { useAppDispatch } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { tabSignal } from '../../store/user/tabSignals';
import { useTabRoute } from './tabPlace';

/**
 * Returns a function that closes the component's tab, for instance after saving. If the user has closed and reopened the tab in
 * between, it stays open.
 */
export function useCloseTab(): () => void {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [visit] = useState(() => tabSignal(route));
  return () => void (visit.aborted || dispatch(userActions.closeTab(route)));
}
