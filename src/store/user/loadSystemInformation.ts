import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { userActions } from './userSlice';

/** Loads information about the operating system and the crypto provider. */
export const loadSystemInformation = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  const { data, errorMsgs = [] } = await requestMain('getSystemInfo');
  if (data?.systemInfo) dispatch(userActions.saveSystemInfo(data.systemInfo));
  if (data?.providerInfo) dispatch(userActions.saveProviderInfo(data.providerInfo));
  // Do not repeat errors that are already shown, such as a component that is still missing.
  const known = getState().user.globalErrors.map(({ title }) => title);
  dispatch(userActions.saveGlobalErrors(errorMsgs.filter(({ title }) => !known.includes(title))));
};
