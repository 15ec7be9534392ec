import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch } from '../../store/state';
import { withFailureNotice } from '../../store/user/withFailureNotice';

/**
 * Returns a function that lets the user choose a folder. It resolves with undefined if the user cancels. Errors are reported in
 * all tabs.
 */
export function useFolderDialog(): () => Promise<string | undefined> {
  const dispatch = useAppDispatch();
  return () => dispatch(withFailureNotice('global', () => requestMain('showOpenDialogSelectPath')));
}
