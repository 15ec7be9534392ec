import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch } from '../../store/state';
import { withFailureNotice } from '../../store/user/withFailureNotice';

/** Lets the user choose a folder of his computer; gives nothing when he did not. Why it failed is told for the whole program. */
export function useFolderDialog(): () => Promise<string | undefined> {
  const dispatch = useAppDispatch();
  return () => dispatch(withFailureNotice('global', () => requestMain('showOpenDialogSelectPath')));
}
