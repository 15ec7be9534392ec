/*
 * Tests how certificates are loaded, checked, offered and removed, by dispatching to a real store
 * while `invoke` replaces the backend. Before each test the store is built anew and the mock is
 * reset, so that no list or call count carries over. The loading tests answer `getCerts` at once
 * but decide themselves when and how the check of a single certificate is answered. The others put
 * certificates or verdicts into the state directly and then look at selectors, helpers or the
 * recorded calls.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { PkiItem } from '../../types/pkiItem';
import { type AppStore, createAppStore } from '../createAppStore';
import { withStatusOrImportHint, withCurrentStatus } from './withCurrentStatus';
import { certificatesActions, certificatesSlice } from './certificatesSlice';
import { whyNotToSign } from './checkCertificates';
import { removeContainer } from './keyContainers';
import { removeChosenCertificates } from './removeChosenCertificates';
import { userActions } from '../user/userSlice';
import { selectPickerCertificates, selectRecipients, selectSortedCertificates } from './lists';
import { loadCertificatesWithStatuses, watchCertificates } from './loadCertificatesWithStatuses';

/**
 * Must be hoisted: `vi.mock` is moved above the imports, and its factory would otherwise read
 * `invoke` before it is initialized.
 */
const invoke = vi.hoisted(() => vi.fn<(name: string, params: unknown) => Promise<unknown>>());
vi.mock('../requests/invokeBackend', () => ({ invokeBackend: invoke }));

let store: AppStore;
/**
 * A function, because the store is replaced before each test and each dispatch may produce a new
 * state.
 */
const state = () => store.getState().certificate;
const aCertificate = (hash: string, more: PkiItem = {}): PkiItem => ({
  hash,
  category: 'MY',
  subjectFriendlyName: `Владелец ${hash}`,
  publicKeyAlgorithm: '1.2.643.7.1.1.1.1',
  ...more,
});

beforeEach(() => {
  store = createAppStore([certificatesSlice]);
  invoke.mockReset();
});

it('lists certificates at once, and gives each its own verdict when that comes, whatever moved meanwhile', async () => {
  // Keeps the `resolve` function of each pending check by hash, so that the test can answer them
  // in any order.
  const answers = new Map<string, (answer: object) => void>();
  invoke.mockImplementation((name, params) =>
    name === 'getCerts'
      ? Promise.resolve({ data: [aCertificate('a'), aCertificate('b', { category: 'ROOT' })] })
      : new Promise((resolve) => answers.set((params as PkiItem).hash!, resolve)),
  );
  const loading = store.dispatch(loadCertificatesWithStatuses());
  await vi.waitFor(() => expect(answers.size).toBe(2));
  expect(state().userCertsList.map(({ id, status }) => [id, status])).toEqual([
    ['MY_a', undefined],
    ['ROOT_b', undefined],
  ]);
  // With MY_a gone, ROOT_b moves from index 1 to 0 while both checks are pending. A verdict stored
  // by position would now miss its certificate.
  store.dispatch(certificatesActions.removeUserCert('MY_a'));
  answers.get('b')!({ data: false, reason: 'Срок действия истёк' });
  answers.get('a')!({ data: true });
  await loading;
  expect(state().userCertsList).toMatchObject([
    { id: 'ROOT_b', status: false, reason: 'Срок действия истёк' },
  ]);
  // The same hash in another store, saved without a status, takes over the verdict: it belongs to
  // the hash, not to the id.
  store.dispatch(certificatesActions.saveUserCerts([aCertificate('b')]));
  expect(state().userCertsList).toMatchObject([{ id: 'MY_b', status: false }]);
});

it('forgets the checks of an earlier load', async () => {
  // An array, not a map by hash: both loads ask about the same certificate, and both answers are
  // needed.
  const answers: ((answer: object) => void)[] = [];
  invoke.mockImplementation((name) =>
    name === 'getCerts'
      ? Promise.resolve({ data: [aCertificate('a')] })
      : new Promise((resolve) => answers.push(resolve)),
  );
  const loads = [store.dispatch(loadCertificatesWithStatuses())];
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  loads.push(store.dispatch(loadCertificatesWithStatuses()));
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // The newer load is answered first. If the last answer to arrive won, the outdated `false` would
  // replace `true`.
  answers[1]!({ data: true });
  answers[0]!({ data: false });
  await Promise.all(loads);
  expect(state().userCertsList).toMatchObject([{ status: true }]);
});

it('lets nobody wait for a revocation service that does not answer', async () => {
  // These checks never settle and stand before "a" in the list. A queue that waits for them to
  // finish would not get to "a".
  const silent = Array.from({ length: 17 }, (_, i) => aCertificate(`silent${i}`));
  invoke.mockImplementation((name, params) => {
    if (name === 'getCerts') return Promise.resolve({ data: [...silent, aCertificate('a')] });
    return (params as PkiItem).hash === 'a' ? Promise.resolve({ data: true }) : new Promise(() => {});
  });
  void store.dispatch(loadCertificatesWithStatuses());
  await vi.waitFor(() => expect(state().userCertsList.at(-1)).toMatchObject({ status: true }));
});

it('asks again for an authority that was out of reach, for who expires, and for all after an hour', async () => {
  // Fakes the clock as well as the timers, so advancing the time also changes what `new Date()`
  // returns in the mock.
  vi.useFakeTimers();
  try {
    // Expires 150 s after the start. The first three steps below end at 50, 110 and 155 s, the
    // fourth at 215 s.
    const soon = aCertificate('soon', { notAfter: new Date(Date.now() + 150_000) });
    const asked: string[] = [];
    let isReachable = false;
    invoke.mockImplementation((name, params) => {
      if (name === 'getCerts') return Promise.resolve({ data: [aCertificate('far'), soon] });
      const { hash = '', notAfter } = params as PkiItem;
      asked.push(hash);
      // The verdict on "soon" depends on the clock, the one on "far" on `isReachable`. Only "far"
      // can be reported as unanswered.
      const isValid = notAfter ? new Date(notAfter) > new Date() : isReachable;
      return Promise.resolve({ data: isValid, isUnanswered: !isValid && !notAfter });
    });
    const after = async (seconds: number) => {
      await vi.advanceTimersByTimeAsync(seconds * 1000);
      // `splice(0)` also empties the list, so each result names only the hashes asked for in this
      // step, followed by the statuses in list order.
      return [asked.splice(0).join(' '), ...state().userCertsList.map(({ status }) => status)];
    };
    void store.dispatch(loadCertificatesWithStatuses());
    store.dispatch(watchCertificates());
    expect(await after(50)).toEqual(['far soon', false, true]);
    isReachable = true;
    expect(await after(60)).toEqual(['far', true, true]);
    // At 155 s "soon" is over, but no new check has run, so the list still has its old status.
    // `withCurrentStatus` must see the expiry from the date alone.
    expect(await after(45)).toEqual(['', true, true]);
    // The certificate has expired since its last check.
    expect(withCurrentStatus(store.getState(), soon)).toMatchObject({
      status: false,
      reason: expect.stringContaining('истёк') as string,
    });
    expect(await after(60)).toEqual(['far soon', true, false]);
    expect(await after(3500)).toEqual(['', true, false]);
    // The last round ran between 155 and 215 s. An hour later is between 3755 and 3815 s, which
    // lies within this step from 3715 to 3915 s.
    expect(await after(200)).toEqual(['far soon', true, false]);
    // The clock is set back by an hour and a half.
    vi.setSystemTime(Date.now() - 5_400_000);
    // The clock now stands before the expiry of "soon", so its verdict must turn to valid again.
    // Times of earlier checks lie in the future and must not hold back the new one.
    expect(await after(60)).toEqual(['far soon', true, true]);
    // Starts to be valid after 90 s: the step that ends at 60 s asks nothing and leaves the status
    // open, the one that ends at 120 s asks.
    const notBefore = new Date(Date.now() + 90_000);
    store.dispatch(certificatesActions.saveUserCerts([aCertificate('early', { notBefore })]));
    expect(await after(60)).toEqual(['', undefined]);
    expect(await after(60)).toEqual(['early', true]);

    // `storesChangedAt` is renewed less often than certificates are checked.
    const latestLook = state().storesChangedAt;
    await after(4 * 3600);
    expect(state().storesChangedAt).toBe(latestLook);
    await after(2 * 3600);
    expect(state().storesChangedAt).toBeGreaterThan(latestLook);
  } finally {
    // In `finally`, because a failed expectation would otherwise leave later tests with a clock
    // that stands still.
    vi.useRealTimers();
  }
});

it('says of a kept certificate that no store holds what the last check has found out, not what was known when it was kept', () => {
  const kept = aCertificate('kept', { status: false, isUnproven: true, reason: 'Не удалось узнать' });
  // Stores a verdict by hash, without listing the certificate, and returns what the kept record
  // becomes with it.
  const found = (status: boolean, reason?: string) => {
    store.dispatch(certificatesActions.setUserCertsStatuses([{ hash: 'kept', status, reason }]));
    return withCurrentStatus(store.getState(), kept);
  };
  const valid = found(true);
  // The old `isUnproven` and `reason` must be overwritten too, or a valid certificate would still
  // carry the text of the failed check.
  expect(valid).toEqual({ ...kept, status: true, isUnproven: false, reason: undefined });
  // `toBe` compares identity: an unchanged verdict must give the same object, so that whoever
  // compares by reference sees no change.
  expect(found(true)).toBe(valid);
  expect(found(false, 'Отозван')).toMatchObject({ status: false, isUnproven: false, reason: 'Отозван' });
  // Records of the same certificate keep their own fields.
  expect(withCurrentStatus(store.getState(), { ...kept, id: 'other' })).toMatchObject({
    status: false,
    id: 'other',
  });
  // An expired certificate needs no revocation check.
  const over = { ...kept, hash: 'over', notAfter: '2020-01-31T12:00:00.000Z' };
  expect(withCurrentStatus(store.getState(), over)).toMatchObject({
    isUnproven: false,
    reason: expect.stringContaining('истёк') as string,
  });
});

it('says of a certificate that was kept without its text when the store does not hold it', async () => {
  const kept = aCertificate('kept', { status: true, subjectFriendlyName: 'Анна' });
  const now = (certificate = kept) => withStatusOrImportHint(store.getState(), certificate);
  const listed = (...certificates: PkiItem[]) =>
    void store.dispatch(certificatesActions.saveUserCerts(certificates));
  // No list has been saved yet, so nothing is known about the store and the record stays as it is.
  // An empty list that was saved, as in the loop, does count as proof that the certificate is
  // missing.
  expect(now()).toBe(kept);
  for (const others of [[], [aCertificate('other')]]) {
    listed(...others);
    expect(now()).toMatchObject({ status: false, subjectFriendlyName: 'Анна' });
    expect(await store.dispatch(whyNotToSign(kept))).toContain('нет в хранилище');
  }
  expect(now()).toBe(now());
  // A record that has its `x509` text does not need the store, so it is returned unchanged
  // although the list lacks it.
  const whole = { ...kept, x509: 'MII' };
  expect(now(whole)).toBe(whole);
  listed(kept);
  expect(now()).toMatchObject({ status: true });
});

it('offers for signing what has a key of the present standard, by name, and finds owners in any letter case', () => {
  store.dispatch(
    certificatesActions.saveUserCerts([
      aCertificate('b'),
      aCertificate('a', { key: '1' }),
      aCertificate('c', { key: '1', publicKeyAlgorithm: '1.2.840.113549.1.1.1' }),
      aCertificate('d', { type: 'CRL' }),
    ]),
  );
  const open = certificatesActions.changeSettingsCertificatesPanel;
  const offered = () => selectPickerCertificates(store.getState(), '/a').map(({ hash }) => hash);
  store.dispatch(open({ show: true, typeOperation: 'processSign', typeCertificates: ['MY'] }));
  // "b" has no key, "c" has another key algorithm and "d" is a CRL, so only "a" is left.
  expect(offered()).toEqual(['a']);
  // The panel ignores the sort column of its tab.
  store.dispatch(
    userActions.changeSortParams({ index: '/a', data: { sortBy: 'size', sortDirection: 'DESC' } }),
  );
  store.dispatch(open({ typeOperation: 'processEncrypt' }));
  // Encryption needs no key of one's own, so "b" is offered too. `typeCertificates` is not given
  // again and stays as it was.
  expect(offered().slice(0, 2)).toEqual(['a', 'b']);
  store.dispatch(open({ searchString: 'владелец B' }));
  expect(offered()).toEqual(['b']);
  // The search in the panel does not narrow this list, which leaves out only the CRL.
  expect(selectSortedCertificates(store.getState()).ids).toEqual(['MY_b', 'MY_a', 'MY_c']);
});

it('lists of one owner the newest certificate in force first, wherever he is looked for', () => {
  // All get the same name, so sorting by name leaves a tie that the dates must decide.
  const years = (from: number, to: number) => ({
    subjectFriendlyName: 'Ёлкина Мария',
    notBefore: new Date(from, 0),
    notAfter: new Date(to, 0),
  });
  store.dispatch(
    certificatesActions.saveUserCerts([
      aCertificate('expired', years(2021, 2022)),
      aCertificate('future', years(2098, 2099)),
      aCertificate('old', years(2020, 2090)),
      aCertificate('renewed', years(2022, 2091)),
      // The same certificate in another store is listed only once.
      aCertificate('renewed', { ...years(2022, 2091), category: 'AddressBook' }),
    ]),
  );
  // "renewed" and "old" are both in force, and the later start wins: 2022 before 2020. Then comes
  // the one that is not valid yet, and last the expired one.
  const expected = ['renewed', 'old', 'future', 'expired'];
  const typeCertificates = ['MY', 'AddressBook'];
  const open = { show: true, typeOperation: 'processEncrypt', typeCertificates };
  store.dispatch(certificatesActions.changeSettingsCertificatesPanel(open));
  const data = { sortBy: 'subjectFriendlyName', sortDirection: 'DESC' } as const;
  // Sorting names in descending order must not turn round the order within one owner.
  store.dispatch(userActions.changeSortParams({ index: '/down', data }));
  const state = store.getState();
  const picked = ['/up', '/down'].map((route) => selectPickerCertificates(state, route));
  for (const list of [...picked, selectRecipients(state)])
    expect(list.map(({ hash }) => hash)).toEqual(expected);
});

it('removes no certificate whose key is to go with it, but is refused', async () => {
  store.dispatch(certificatesActions.saveUserCerts([aCertificate('a', { key: 'k' })]));
  const container = { id: 'k', name: 'k', friendlyName: 'k', reader: '', certificate: aCertificate('a') };
  const errorMsgs = [{ title: 'В контейнере теперь другой сертификат' }];
  invoke.mockImplementation((name) => Promise.resolve(name === 'removeContainer' ? { errorMsgs } : {}));
  await store.dispatch(removeContainer('/settings', container, true));
  // The complete list of calls shows that the refusal ends the removal before the backend is asked
  // to remove the certificate.
  expect(invoke.mock.calls.map(([name]) => name)).toEqual(['removeContainer']);
  expect(state().userCertsList).toHaveLength(1);
});

it('removes many certificates in one go: in a pause the whole list would be read anew', async () => {
  const authorities = ['a', 'b', 'c'].map((hash) => aCertificate(hash, { category: 'CA' }));
  store.dispatch(certificatesActions.saveUserCerts(authorities));
  invoke.mockImplementation((_, params) =>
    Promise.resolve((params as PkiItem | undefined)?.hash === 'b' ? { errorMsgs: [{ title: 'Нет' }] } : {}),
  );
  const removal = store.dispatch(removeChosenCertificates('/settings', state().userCertsList));
  // Checked before anything is awaited: all three requests must leave during the dispatch itself.
  // A loop that awaits each answer would have sent one.
  expect(invoke).toHaveBeenCalledTimes(3);
  await removal;
  // Reversing puts the last call first: the cache is cleared after the removals, even though one
  // of them was refused.
  const [last, ...others] = invoke.mock.calls.map(([name]) => name).toReversed();
  expect([last, new Set(others)]).toEqual(['clearDecryptedAttachesCache', new Set(['removeCertificate'])]);
  // Only "b", whose removal was refused, stays in the list.
  expect(state().userCertsList).toMatchObject([{ hash: 'b' }]);
});
