import { useEffect, useId } from 'react';
import { useAppDispatch } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { useTabRoute } from './tabPlace';

/** For forms: closing the tab of one that holds something unsaved asks first. */
export function useChanges(areThere: boolean): void {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const form = useId();
  // A tab that is not shown runs no effects, and keeps what was noted.
  useEffect(
    () => void dispatch(userActions.noteForm({ form, ...(areThere && { route }) })),
    [dispatch, form, route, areThere],
  );
}
