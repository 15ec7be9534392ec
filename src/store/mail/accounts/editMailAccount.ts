import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { userActions } from '../../user/userSlice';
import { mailAccountsActions } from './mailAccountsSlice';

/** Opens the settings of an account in a tab of its own. */
export const editMailAccount =
  (
    {
      id = 0,
      mailAccountConnectionParams: { name },
      mailAccountSafetyParams: { certificate },
    }: MailAccountRecord,
    { label = name ?? '', parentRoute }: { readonly label?: string; readonly parentRoute?: string } = {},
  ): AppThunk =>
  (dispatch) => {
    const key = String(id);
    dispatch(mailAccountsActions.changeMailAccountCertificate({ key, certificate, openOnEdit: true }));
    dispatch(userActions.createNewTab({ route: `/editMailAccount/:${id}`, label, parentRoute }));
  };
