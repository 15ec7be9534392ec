import { useAppDispatch } from '../../../store/state';
import { closeTabs } from '../../../store/user/closeTabs';
import { tabKey } from '../../../store/user/routes';
import type { Closing } from '../../../store/user/userState';
import { useAreas } from '../joinAreas';

/** Returns a function that closes tabs, after asking about unsaved changes and unfinished runs. */
export function useCloseTabs(): (closing: Closing) => void {
  const dispatch = useAppDispatch();
  const { findScreen } = useAreas();
  return (closing) =>
    dispatch(
      closeTabs(closing, (state, route) => {
        const progress = findScreen(route)?.progress?.(state, tabKey(route));
        return progress !== undefined && progress.percentsOfDone < 100;
      }),
    );
}
