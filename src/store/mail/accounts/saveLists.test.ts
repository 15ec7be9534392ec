/*
 * Runs the store's thunks against a fake worker and checks that overlapping saves keep one
 * another's changes, that a refused save is taken back, which rules reach stored letters, and when
 * a removed certificate leaves an account. `rows` plays the database: `answer` reads and writes
 * it, `stored` turns it back into account records, and `shown` gives what the window holds. The
 * rows must exist before `loadMailAccounts` runs, because the store is filled from them.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { fillAccountFromProfile, fillProfileFromAccount } from '../../../shared/mail/mailAccounts';
import type { MailAccountProfile, MailAccountRecord } from '../../../types/mailAccount';
import type { MailingSettings, MailProcessingRule } from '../../../types/mailRules';
import { certificateRemoved } from '../../certificateRemoved';
import { type AppStore, createAppStore } from '../../createAppStore';
import { userActions } from '../../user/userSlice';
import { messagesSlice } from '../messagesSlice';
import { applyChangedRules } from './applyChangedRules';
import { loadMailAccounts } from './loadMailAccounts';
import { mailAccountsActions, mailAccountsSlice, selectAccount } from './mailAccountsSlice';
import { saveMailings, saveRules } from './saveLists';
import { saveMailAccountSettings } from './saveMailAccountSettings';

/**
 * Vitest moves `vi.mock` calls above the imports, so the mock has to be created by `vi.hoisted` to
 * exist when the factory uses it.
 */
const { ask } = vi.hoisted(() => ({ ask: vi.fn() }));
vi.mock('../../requests/invokeBackend', () => ({ invokeBackend: ask }));
// Both mocks return undefined, so no earlier choice is found and `loadMailAccounts` chooses the
// first account, 1.
vi.mock('../../requests/userParams', () => ({ loadUserParam: vi.fn(), saveUserParam: vi.fn() }));

const ROUTE = '/editMailAccount/:1';
const REFUSAL = { title: 'Нет места' };
/** The accounts as the worker has stored them. */
let rows: MailAccountProfile[];
let store: AppStore;

/**
 * `changes` is spread last and replaces whole fields: `{ action: { markAsRead: true } }` also
 * drops `applyToExisting`.
 */
const aRule = (id: string, changes: Partial<MailProcessingRule> = {}): MailProcessingRule => ({
  ...{ id, enable: true, name: id, conditions: [], action: { applyToExisting: true } },
  ...changes,
});
const aMailing = (id: string) => ({ id, enable: true }) as MailingSettings;
const toRow = (account: MailAccountRecord) => fillProfileFromAccount(account) as MailAccountProfile;
const stored = (id = 1) => fillAccountFromProfile(rows).find((account) => account.id === id)!;
const shown = (id = 1) => selectAccount(store.getState(), id);

/**
 * Merges top-level fields only. As `saveMailConnectionProfile` passes a whole account, a save
 * built on an outdated record would undo lists stored in the meantime, and the first test would
 * notice.
 */
function change(id: number, changes: Partial<MailAccountRecord>): void {
  rows = rows.map((row) => (row.id === id ? toRow({ ...stored(id), ...changes }) : row));
}

async function answer(name: string, request: Record<string, unknown>) {
  // Lets other requests run before each answer.
  await new Promise((resolve) => setImmediate(resolve));
  // The request is missing for `getMailConnectionProfiles`, hence the optional access.
  const id = request?.accountId as number;
  if (name === 'getMailConnectionProfiles') return rows;
  if (name === 'saveMailConnectionProfile') {
    const account = request.connectionParams as MailAccountRecord;
    change(account.id!, account);
  }
  if (name === 'saveMailProcessingRules')
    change(id, { mailProcessingRules: request.rules as MailProcessingRule[] });
  if (name === 'saveMailingSettings')
    change(id, { mailAccountMailings: request.mailingSettings as MailingSettings[] });
  // For `saveMailingSettings`, undefined means success, because `saveMailings` takes a returned
  // record as a refusal.
  return name === 'mailInitialSync' ? {} : undefined;
}

beforeEach(async () => {
  // One test replaces the implementation and another reads the recorded calls, so both are reset
  // before each test.
  ask.mockReset().mockImplementation(answer);
  rows = [1, 2].map((id) =>
    toRow({
      id,
      mailAccountConnectionParams: { mail: `${id}@x.ru`, incoming: {}, outgoing: {} },
      mailAccountSafetyParams: {},
      mailProcessingRules: [aRule('old')],
    }),
  );
  store = createAppStore([mailAccountsSlice, messagesSlice]);
  store.dispatch(userActions.createNewTab({ route: ROUTE, label: '' }));
  await store.dispatch(loadMailAccounts());
});

it('loses nothing of what several forms change at once', async () => {
  const { dispatch } = store;
  const markAsRead = { mailAccountCommonParams: { markAsRead: true } };
  // The saves all start before the first answer arrives. The third works on the result of the
  // first: [new, old] becomes new switched on and old switched off. Had it read the list too
  // early, `new` would be lost.
  await Promise.all([
    dispatch(saveRules(ROUTE, 1, (rules) => [aRule('new'), ...rules])),
    dispatch(saveMailAccountSettings(ROUTE, 1, markAsRead)),
    dispatch(saveRules(ROUTE, 1, (rules) => rules.map((rule) => ({ ...rule, enable: rule.id === 'new' })))),
    dispatch(saveMailings(ROUTE, 1, (mailings) => [...mailings, aMailing('files')])),
    dispatch(saveRules(ROUTE, 2, () => [])),
    dispatch(
      saveMailAccountSettings(ROUTE, 1, {
        mailAccountSignParams: [{ id: 's', name: 'Подпись', signTextHtml: '' }],
      }),
    ),
  ]);
  expect(stored()).toMatchObject({
    ...markAsRead,
    mailAccountSignParams: [{ id: 's' }],
    mailProcessingRules: [
      { id: 'new', enable: true },
      { id: 'old', enable: false },
    ],
    mailAccountMailings: [{ id: 'files' }],
  });
  expect(stored(2).mailProcessingRules).toEqual([]);
  // Once all saves have settled, the window must agree with the database for both accounts.
  expect([shown(), shown(2)]).toEqual([stored(), stored(2)]);
});

it('shows a mailing as it is when its change is refused', async () => {
  await store.dispatch(saveMailings(ROUTE, 1, () => [aMailing('files')]));
  // The worker answers with an error record here instead of rejecting, which is the other way in
  // which `write` can report a failure.
  ask.mockImplementation((name: string, request: Record<string, unknown>) =>
    name === 'saveMailingSettings' ? Promise.resolve(REFUSAL) : answer(name, request),
  );
  const stop = store.dispatch(saveMailings(ROUTE, 1, () => [{ ...aMailing('files'), enable: false }]));
  // Checked before `stop` is awaited, since the change has to be visible while the request is
  // still under way.
  expect(shown()?.mailAccountMailings).toMatchObject([{ enable: false }]);
  expect(await stop).toBe(false);
  expect(shown()?.mailAccountMailings).toMatchObject([{ enable: true }]);
  expect(store.getState().user.errors[ROUTE]).toMatchObject([REFUSAL]);
});

// Each row gives the title, the rules being saved, the ids expected to be applied and, optionally,
// an id for the set passed to `applyChangedRules`. The first two rows differ in that id alone:
// `off` goes from disabled to enabled in both, but is applied only when the set names it.
it.each<[string, readonly MailProcessingRule[], readonly string[], string?]>([
  ['nothing that is only switched on again', [aRule('off')], []],
  ['what is saved as it was, and so switched on again', [aRule('off')], ['off'], 'off'],
  ['new rules', [aRule('new'), aRule('old')], ['new']],
  ['changed rules', [aRule('old', { isAtLeastOne: true })], ['old']],
  ['nothing after a failure was marked', [aRule('old', { error: true })], []],
  ['nothing that is switched off', [aRule('new', { enable: false })], []],
  ['nothing that is for new letters alone', [aRule('new', { action: { markAsRead: true } })], []],
])('applies %s to stored letters', async (_, rules, applied, saved = '') => {
  // The list to compare with: `old` as loaded, plus a disabled `off` that the store itself does
  // not hold.
  const before = [...shown()!.mailProcessingRules!, aRule('off', { enable: false })];
  // The tab is left before the change is stored.
  void store.dispatch(saveRules(ROUTE, 1, () => rules));
  await store.dispatch(applyChangedRules(1, before, new Set([saved])));
  const requests = ask.mock.calls.filter(([name]) => name === 'applyRulesToIncoming');
  // Collects the ids over all requests, so that sending no request gives an empty list, as the
  // rows starting with "nothing" expect.
  const ids = requests.flatMap(([, request]) =>
    (request as { rules: MailProcessingRule[] }).rules.map(({ id }) => id),
  );
  expect(ids).toEqual(applied);
});

it('lets go of a certificate only when it has left the store that the account took it from', () => {
  const certificate = { hash: 'a', category: 'MY' as const };
  const safety = () => shown()?.mailAccountSafetyParams;
  store.dispatch(
    mailAccountsActions.saveMailAccount([
      { ...shown()!, mailAccountSafetyParams: { certificate, addElectronicSign: true } },
    ]),
  );
  // The hash is the same but the category differs, so this counts as another certificate and the
  // account keeps its own.
  store.dispatch(certificateRemoved({ ...certificate, category: 'AddressBook' }));
  expect(safety()).toMatchObject({ certificate });
  store.dispatch(certificateRemoved(certificate));
  // Only the `certificate` field goes; the other safety settings stay.
  expect(safety()).toEqual({ addElectronicSign: true });
});
