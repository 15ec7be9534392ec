import { useLayoutEffect, useRef } from 'react';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { SortParams } from '../../../store/user/userState';
import { userActions } from '../../../store/user/userSlice';
import { useTabRoute } from '../../shell/tabPlace';

/**
 * Returns the sort order of a tab's list for its `DataTable`. That is the column `first` until the user chooses another one, and
 * again if the tab switches to a list that lacks the chosen column.
 */
export function useListSort(columns: readonly { readonly id: string }[], first: string) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const sort = useAppSelector(({ user }) => user.sortParams[route]);
  const isKnown = columns.some(({ id }) => id === sort?.sortBy);
  const onSort = (data: SortParams): void =>
    void dispatch(userActions.changeSortParams({ index: route, data }));
  const hasBegun = useRef(false);
  useLayoutEffect(() => {
    if (hasBegun.current && isKnown) return;
    hasBegun.current = true;
    const data = { sortBy: first, sortDirection: 'ASC' } as const;
    dispatch(userActions.changeSortParams({ index: route, data }));
  }, [dispatch, route, isKnown, first]);
  return { sort: isKnown ? sort : undefined, onSort };
}
