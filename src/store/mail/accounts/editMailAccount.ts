import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { userActions } from '../../user/userSlice';

interface SettingsPlace {
  readonly label?: string;
  readonly parentRoute?: string;
  /** The page that is shown. */
  readonly index?: number;
}

/** Opens the settings of an account in a tab of its own. */
export const editMailAccount =
  (
    { id = 0, mailAccountConnectionParams: { name } }: MailAccountRecord,
    { label = name ?? '', parentRoute, index }: SettingsPlace = {},
  ): AppThunk =>
  (dispatch, getState) => {
    dispatch(userActions.createNewTab({ route: `/editMailAccount/:${id}`, label, parentRoute }));
    const { userTabs, currentTab } = getState().user;
    const tab = userTabs[currentTab];
    // The tab may have been open already, on another page.
    if (tab && index !== undefined) dispatch(userActions.changeCurrentTab({ ...tab, index }));
  };
