import { useEffect, useId } from 'react';
import { useAppDispatch } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { useTabRoute } from './tabPlace';

/** For forms: while `hasChanges` is true, the user is asked before the form's tab is closed. */
export function useUnsavedChanges(hasChanges: boolean): void {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const form = useId();
  // No cleanup function: React would also call it when the tab is merely hidden, and the changes would be forgotten.
  useEffect(
    () => void dispatch(userActions.noteForm({ form, ...(hasChanges && { route }) })),
    [dispatch, form, route, hasChanges],
  );
}
