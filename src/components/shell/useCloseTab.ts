import { useState } from 'react';
import { useAppDispatch } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { tabSignal } from '../../store/user/tabSignals';
import { useTabRoute } from './tabPlace';

/** Closes the tab that a form stands in, once it is done. One that the user has closed and opened again meanwhile stays. */
export function useCloseTab(): () => void {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const [visit] = useState(() => tabSignal(route));
  return () => void (visit.aborted || dispatch(userActions.closeTab(route)));
}
