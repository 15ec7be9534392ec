import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { userActions } from '../../user/userSlice';

/** Indexes of the pages in the settings of an account. */
export const AccountPage = { connection: 1, signatures: 3, rules: 4 } as const;

interface SettingsPlace {
  readonly label?: string;
  readonly parentRoute?: string;
  /** The page to show, from `AccountPage`. Default: the page shown last, or else the first one. */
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
