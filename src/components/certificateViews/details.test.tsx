// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { Provider } from 'react-redux';
import { beforeEach, expect, it, vi } from 'vitest';
import { ONE_DAY } from '../../constants/time';
import { certificatesActions, certificatesSlice } from '../../store/certificates/certificatesSlice';
import { type AppStore, createAppStore } from '../../store/createAppStore';
import type { PkiItem } from '../../types/pkiItem';
import { AreasContext, joinAreas } from '../shell/joinAreas';
import certificates from '../certificates/register';
import { theme } from '../theme/theme';
import { CertificateDetailsView } from './CertificateDetailsView';
import { CertificateInfoPanel } from './CertificateInfoPanel';
import { ContactCertificateCard } from './ContactCertificateCard';

/**
 * `own` and `other` differ only in hash and name, so a test that switches between them shows what
 * is tied to the selected certificate.
 */
const own: PkiItem = { hash: 'own', category: 'MY', key: '1', subjectFriendlyName: 'Анна', status: true };
const other: PkiItem = { ...own, hash: 'other', subjectFriendlyName: 'Борис' };
const root: PkiItem = { hash: 'root', category: 'ROOT', subjectFriendlyName: 'Корень', status: true };
const reason = 'Сертификат отозван 3 мая 2026 г.';

/**
 * `vi.mock` is moved above the imports, so its factories can only use a mock that is created with
 * `vi.hoisted`. Both request functions share it, and tests tell the calls apart by `name`.
 */
const ask = vi.hoisted(() => vi.fn<(name: string, params: PkiItem) => Promise<unknown>>());
vi.mock('../../store/requests/invokeBackend', () => ({ invokeBackend: ask }));
vi.mock('../../store/requests/requestMain', () => ({ requestMain: ask }));

let store: AppStore;
const inWindow = (content: ReactNode) => (
  <ThemeProvider theme={theme}>
    <Provider store={store}>
      <AreasContext value={joinAreas([certificates])}>{content}</AreasContext>
    </Provider>
  </ThemeProvider>
);
const view = (shown: PkiItem) =>
  inWindow(<CertificateDetailsView certsForRender={shown} fullRoute="/settings" />);
const title = () => screen.getByRole('heading', { level: 2 }).textContent;
/**
 * The asynchronous `act` also lets promises settled by the click update the components before the
 * next check.
 */
const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })));

// A new store for each test keeps statuses and notices from leaking. Nothing here resets `ask`, so
// each test sets its own answers.
beforeEach(() => {
  store = createAppStore([certificatesSlice]);
  store.dispatch(certificatesActions.saveUserCerts([own, other]));
});

it('tells lists at once what the check of the chain has found out, and shows issuers until another is selected', async () => {
  // Returns the requested certificate as the first member of its chain, now invalid and in another
  // category than the stored one. The entry in the list must get the new status all the same.
  ask.mockImplementation((_, asked) =>
    Promise.resolve({ data: [{ ...asked, category: 'AddressBook', status: false, reason }, root] }),
  );
  const { rerender } = render(view(own));
  await act(async () => {});
  expect(title()).toBe('Сертификат недействителен');
  expect(screen.getAllByText(reason)).toHaveLength(2);
  // Only the entry that was asked about changes; `other` stays valid until it is shown itself.
  expect(store.getState().certificate.userCertsList).toMatchObject([
    { status: false, reason },
    { status: true },
  ]);
  await press(/Корень/);
  expect(title()).toBe('Сертификат действителен');
  // The issuer selected before must be dropped here. If it stayed selected, the title would still
  // call the certificate valid, since `root` is.
  rerender(view(other));
  await act(async () => {});
  expect(title()).toBe('Сертификат недействителен');
});

it('marks the date of a certificate that has expired or soon will', () => {
  ask.mockResolvedValue({ data: [] });
  // With a limit of 30 days, -1 is past and gives the cross, 9 is near and gives the triangle, and
  // 90 is plain text. There `querySelector` finds no icon, so the optional call yields
  // `undefined`.
  const marks = [-1, 9, 90].map((days) => {
    const { unmount } = render(view({ ...own, notAfter: new Date(Date.now() + days * ONE_DAY) }));
    const mark = screen.getByText('Действителен до').nextElementSibling!.querySelector('svg');
    unmount();
    return mark?.getAttribute('class');
  });
  expect(marks).toEqual([
    expect.stringContaining('circle-x'),
    expect.stringContaining('triangle'),
    undefined,
  ]);
});

it('calls a certificate unchecked, not invalid, when nobody can tell whether it was revoked', async () => {
  // `status` is `false` here too, so only `isUnproven` separates "not checked" from "invalid".
  const unknown = { status: false, isUnproven: true, reason: 'Не удалось узнать, не отозван ли сертификат' };
  ask.mockResolvedValue({ data: [{ ...own, ...unknown }, root] });
  render(view(own));
  await act(async () => {});
  expect(title()).toBe('Сертификат не проверен');
  expect(screen.getByText('Не проверен')).toBeDefined();
});

it('marks the revoked certificate of a contact as such, also when nobody could check it as it was put on his card', async () => {
  const marks: string[] = [];
  // The stored flag is the opposite of the fresh one in both passes: first stored `false` and
  // answered `true`, then stored `true` and answered `undefined`. An icon drawn from the stored
  // certificate would therefore be wrong each time.
  for (const now of [{ isUnproven: true }, { isUnproven: undefined }]) {
    const kept = { ...root, hash: 'kept', x509: 'MII', status: false, isUnproven: !now.isUnproven };
    // The explicit `undefined` matters: it overwrites the `true` that is spread from `kept`.
    ask.mockResolvedValue({ data: [{ ...kept, reason, ...now }] });
    const { container } = render(
      inWindow(<ContactCertificateCard certificate={kept} fullRoute="/contacts" />),
    );
    await act(async () => {});
    // The first card is still mounted in the second pass, so the search is limited to the
    // `container` of this render. The selector takes the status mark beside the category icon.
    marks.push(container.querySelector('article svg + span svg')!.getAttribute('class')!);
  }
  expect(marks).toEqual([expect.stringContaining('minus'), expect.stringMatching(/x$/)]);
});

it('shows what came of the test of a key beside the certificate of that key alone', async () => {
  // Holds one function per started test, so that the result can arrive after the user has moved
  // on.
  const answers: ((certificate: PkiItem) => void)[] = [];
  ask.mockImplementation((name) =>
    name === 'privateKeyContainerTest'
      ? new Promise((resolve) =>
          answers.push((certificate) => resolve({ certificate, success: true, cancel: false })),
        )
      : Promise.resolve({ data: [] }),
  );
  const { rerender } = render(view(own));
  await press('Протестировать');
  // The test of `own` is still running at this point. Its late answer must not appear beside
  // `other`.
  rerender(view(other));
  await act(async () => answers[0]!(own));
  expect(screen.queryByRole('status')).toBeNull();
  await press('Протестировать');
  await act(async () => answers[1]!(other));
  expect(screen.getByRole('status').textContent).toBe('Контейнер закрытого ключа доступен');
  // The key may have been deleted since the test, so the old result must not come back.
  rerender(view(own));
  rerender(view(other));
  expect(screen.queryByRole('status')).toBeNull();
});

it('offers to keep the certificate of a letter until it is kept', async () => {
  const signer: PkiItem = { hash: 'signer', x509: 'MII', subjectFriendlyName: 'Вера' };
  // After saving, the list is read again with `getCerts`, which now contains the signer. Saving
  // itself answers `true`, since a falsy `data` would end it without a notice; other requests get
  // an empty array.
  ask.mockImplementation((name) =>
    Promise.resolve(
      name === 'getCerts'
        ? { data: [{ ...signer, category: 'AddressBook' }] }
        : { data: name === 'addCertToAddressBook' || [] },
    ),
  );
  render(inWindow(<CertificateInfoPanel certForRender={signer} isCertFromMailSign fullRoute="/mail" />));
  await press('Ещё');
  await act(async () => void fireEvent.click(screen.getByRole('menuitem', { name: 'Сохранить сертификат' })));
  expect(ask).toHaveBeenCalledWith('addCertToAddressBook', signer);
  // Successes are kept in the same list as errors and differ by `isDone`.
  expect(store.getState().user.errors['/mail']).toMatchObject([{ isDone: true }]);
  // The signer is now found in the store by hash and category, so the plain refresh button
  // replaces the menu.
  expect(screen.queryByRole('button', { name: 'Ещё' })).toBeNull();
});
