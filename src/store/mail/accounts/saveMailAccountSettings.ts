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
 * Shows and stores the changes made in a settings form, then fetches mail. If storing fails, returns false, shows the old
 * settings again and reports the reason in the tab of `route`.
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
    if ('lettersGrouping' in habits || 'hideReports' in habits) dispatch(reloadLists());
    if (stored && !isBeingSaved(id)) void dispatch(fetchInbox(id));
    return stored !== undefined;
  };

/** Drops all lists and reloads the folders, because grouping letters or hiding reports changes what is listed and counted. */
const reloadLists = (): AppThunk => (dispatch) => {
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

/** Returns the changed account, or undefined if it no longer exists or could not be stored. */
const store = (
  route: string,
  id: number,
  changes: AccountChanges,
): AppThunk<Promise<MailAccountRecord | undefined>> =>
  withFailureNotice(route, async (dispatch) => {
    // Apply the changes to the stored account, because the shown one may lack changes made elsewhere.
    const account = (await readMailAccounts()).find((one) => one.id === id);
    if (!account) return undefined;
    const connectionParams = await dispatch(withCertificateText(route, withChanges(account, changes)));
    await invokeBackend('saveMailConnectionProfile', { connectionParams, editMode: true });
    if (changes.mailAccountConnectionParams?.mailFolders)
      await dispatch(setUpFolders(connectionParams, true));
    return connectionParams;
  });

/**
 * Adds the encoded certificate (`x509`) to the account, so that letters can still be signed after the certificate is removed from
 * its store.
 */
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
