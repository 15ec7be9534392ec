/*
 * Checks how a settings form's changes travel through `saveMailAccountSettings`: shown at once,
 * stored in order, and taken back on failure. `worker` maps request names to handlers that a test
 * can replace, `stored` is the single database row, and `shown` reads the same account from the
 * store.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { fillAccountFromProfile, fillProfileFromAccount } from '../../../shared/mail/mailAccounts';
import type { MailAccountProfile, MailAccountRecord } from '../../../types/mailAccount';
import { type AppStore, createAppStore } from '../../createAppStore';
import { userActions } from '../../user/userSlice';
import { messagesSlice } from '../messagesSlice';
import { mailAccountsActions, mailAccountsSlice, selectAccount } from './mailAccountsSlice';
import { saveMailAccountSettings } from './saveMailAccountSettings';
import type { AccountChanges } from './withChanges';

const { worker } = vi.hoisted(() => ({ worker: {} as Record<string, (params: never) => unknown> }));
vi.mock('../../requests/invokeBackend', () => ({
  // Being async, this turns plain return values into promises and anything thrown by a handler
  // into a rejection.
  invokeBackend: async (name: string, params: never) => worker[name]!(params),
}));

const ROUTE = '/editMailAccount/:1';
let store: AppStore;
let stored: MailAccountProfile;

const shown = () => selectAccount(store.getState(), 1)!;
const save = (changes: AccountChanges) => store.dispatch(saveMailAccountSettings(ROUTE, 1, changes));

beforeEach(() => {
  const account: MailAccountRecord = {
    id: 1,
    mailAccountConnectionParams: { mail: 'anna@b.ru', incoming: {}, outgoing: {} },
    mailAccountSafetyParams: {},
  };
  // Rows have a form of their own, which is why the tests expect `addElectronicSign: 1` and
  // `certificate: '{}'` in `stored`.
  const asRow = (record: MailAccountRecord) =>
    ({ ...fillProfileFromAccount(record), photo: null, inactive: 0 }) as MailAccountProfile;
  stored = asRow(account);
  // `worker` is shared by the tests, so handlers replaced by an earlier one are put back here.
  Object.assign(worker, {
    getMailConnectionProfiles: () => [stored],
    saveMailConnectionProfile: (request: { connectionParams: MailAccountRecord }) => {
      stored = asRow(request.connectionParams);
      return 1;
    },
    getCertX509: () => 'PEM',
    mailInitialSync: () => ({}),
  });
  store = createAppStore([mailAccountsSlice, messagesSlice]);
  store.dispatch(userActions.createNewTab({ route: ROUTE, label: '' }));
  // Fills the window from the row itself, so both sides start out equal.
  store.dispatch(mailAccountsActions.saveMailAccount(fillAccountFromProfile([stored])));
});

it('lets the last change win, also over one that waits for the text of its certificate', async () => {
  // All other requests are answered earlier.
  worker.getCertX509 = () => new Promise((resolve) => setTimeout(resolve, 0, 'PEM'));
  // This certificate has an id but no `x509`, so the save waits for `getCertX509`. The removal
  // below has no id and skips that request; if it did not queue behind this save, it would be
  // stored first and then overwritten.
  const choosing = save({ mailAccountSafetyParams: { certificate: { id: 'a' }, addElectronicSign: true } });
  const removing = save({ mailAccountSafetyParams: { certificate: {} } });
  expect(shown().mailAccountSafetyParams).toMatchObject({ certificate: {}, addElectronicSign: true });
  expect(await Promise.all([choosing, removing])).toEqual([true, true]);
  expect(stored).toMatchObject({ certificate: '{}', addElectronicSign: 1 });
});

it('shows a change at once, and takes it back when it cannot be stored', async () => {
  // Rejects with a list of error records, the form in which the reason later appears under the
  // route.
  worker.saveMailConnectionProfile = () => Promise.reject([{ title: 'Нет места на диске' }]);
  const saving = save({ mailAccountCommonParams: { markAsRead: true } });
  expect(shown().mailAccountCommonParams?.markAsRead).toBe(true);
  expect(await saving).toBe(false);
  expect(shown().mailAccountCommonParams?.markAsRead).toBe(false);
  expect(store.getState().user.errors[ROUTE]).toMatchObject([{ title: 'Нет места на диске' }]);
});

it('stores no signature without a name', async () => {
  // The name is a single space, which is empty after trimming. The save ends before anything is
  // shown or sent, so the row keeps its empty signature list.
  const signature = { id: '1', name: ' ', signTextHtml: '<p>Анна</p>' };
  expect(await save({ mailAccountSignParams: [signature] })).toBe(false);
  expect(store.getState().user.errors[ROUTE]).toMatchObject([{ title: 'Укажите название подписи' }]);
  expect(stored.signParams).toBe('[]');
});
