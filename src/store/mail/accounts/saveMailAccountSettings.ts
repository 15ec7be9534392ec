import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { fetchInbox } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { changeAccount, isBeingSaved } from './changeAccount';
import { readMailAccounts } from './loadMailAccounts';
import { setUpFolders } from './setUpFolders';
import { type AccountChanges, withChanges } from './withChanges';

/**
 * Stores what a form has changed of an account, and asks its server for mail. The window shows the change at once. When it
 * cannot be stored, the answer is false: the account is shown as it was, and the reason is told in the tab of `route`.
 */
export const saveMailAccountSettings =
  (route: string, id: number, changes: AccountChanges): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    if (changes.mailAccountSignParams?.some(({ name }) => !name.trim())) {
      dispatch(notifyFailure(route, [namelessSignature()]));
      return false;
    }
    const stored = await dispatch(
      changeAccount(id, (account) => withChanges(account, changes), store(route, id, changes)),
    );
    const habits = changes.mailAccountCommonParams ?? {};
    if ('lettersGrouping' in habits || 'hideReports' in habits) dispatch(listAnew());
    if (stored && !isBeingSaved(id)) void dispatch(fetchInbox(id));
    return stored !== undefined;
  };

/** Other letters stand in the lists, and others are counted. */
const listAnew = (): AppThunk => (dispatch) => {
  dispatch(messagesActions.forgetLists());
  dispatch(messagesActions.setNeedToRefreshFolders(true));
};

const namelessSignature = () => ({
  title: 'Укажите название подписи',
  text: 'Укажите название подписи',
  service: SECTION.mailAccounts,
  operation: 'Настройки почтового аккаунта',
  timestamp: timestampOf(),
});

/** Gives the account with its changes, or nothing when they could not be stored or the account has gone. */
const store = (
  route: string,
  id: number,
  changes: AccountChanges,
): AppThunk<Promise<MailAccountRecord | undefined>> =>
  withFailureNotice(route, async (dispatch) => {
    // From the store, not from the window: others have changed the account, too.
    const account = (await readMailAccounts()).find((one) => one.id === id);
    if (!account) return undefined;
    const connectionParams = await dispatch(withCertificateText(route, withChanges(account, changes)));
    await invokeBackend('saveMailConnectionProfile', { connectionParams, editMode: true });
    if (changes.mailAccountConnectionParams?.mailFolders)
      await dispatch(setUpFolders(connectionParams, true));
    return connectionParams;
  });

/** Letters are signed also after the certificate has left its store: the account keeps its text. */
const withCertificateText =
  (route: string, account: MailAccountRecord): AppThunk<Promise<MailAccountRecord>> =>
  async (dispatch) => {
    const { certificate } = account.mailAccountSafetyParams;
    if (!certificate?.id || certificate.x509) return account;
    const x509 = await invokeBackend('getCertX509', certificate).catch((error: unknown) => {
      dispatch(notifyFailure(route, error));
      return '';
    });
    return withChanges(account, { mailAccountSafetyParams: { certificate: { ...certificate, x509 } } });
  };
