/*
 * Prepares the window once the store exists: installs the click, Enter and focus handling, then
 * starts loading the system information and the user's rating without waiting for either.
 */
import { APP_VERSION } from '../../constants/build';
import { loadUserParam } from '../../store/requests/userParams';
import type { AppThunk } from '../../store/state';
import { loadSystemInformation } from '../../store/user/loadSystemInformation';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { AppEvaluation } from '../../store/user/userState';
import { userActions } from '../../store/user/userSlice';
import { clearSelectionOnClick } from './clearSelectionOnClick';
import { keepFocus } from './keepFocus';
import { pressEnterOnce } from './pressEnterOnce';

/** Returns "3.7" for "3.7.11". */
const edition = (version: unknown): string => String(version).split('.', 2).join('.');

/** Loads the user's rating of the program. Ignores a rating of another minor version, so that the user is asked again. */
const loadEvaluation = (): AppThunk<Promise<void>> => async (dispatch) => {
  const stored = await loadUserParam('appEvaluation');
  if (!stored) return;
  // Malformed JSON throws here and rejects the thunk, which leaves the failure to
  // `withFailureNotice` in `startFrame`.
  const evaluation = JSON.parse(stored) as AppEvaluation;
  const isOfThisEdition = edition(evaluation.version) === edition(APP_VERSION);
  // A rating saved in 3.7.11 still counts in 3.7.12, as both give "3.7", but in 3.8.0 it is
  // replaced by an empty one.
  dispatch(userActions.changeAppEvaluation(isOfThisEdition ? evaluation : { rating: null, disabled: false }));
};

export const startFrame = (): AppThunk => (dispatch) => {
  clearSelectionOnClick();
  pressEnterOnce();
  keepFocus();
  for (const load of [loadSystemInformation, loadEvaluation]) {
    // Each load has its own wrapper, so a failure of one does not stop the other.
    void dispatch(withFailureNotice('global', () => dispatch(load())));
  }
};
