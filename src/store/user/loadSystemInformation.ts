import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { userActions } from './userSlice';

/** What runs on this machine, for the start page and for every screen that needs the crypto provider. */
export const loadSystemInformation = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  const { data, errorMsgs = [] } = await requestMain('getSystemInfo');
  if (data?.systemInfo) dispatch(userActions.saveSystemInfo(data.systemInfo));
  if (data?.providerInfo) dispatch(userActions.saveProviderInfo(data.providerInfo));
  // A part that was missing before and still is has been told already.
  const known = getState().user.globalErrors.map(({ title }) => title);
  dispatch(userActions.saveGlobalErrors(errorMsgs.filter(({ title }) => !known.includes(title))));
};
