// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Provider } from 'react-redux';
import { beforeEach, expect, it, vi } from 'vitest';
import { certificatesSlice } from '../../../store/certificates/certificatesSlice';
import { chooseStoreForService, importCertificate } from '../../../store/certificates/importCertificate';
import { type AppStore, createAppStore } from '../../../store/createAppStore';
import { userActions } from '../../../store/user/userSlice';
import type { CertificateStoreName, CertificateImportResult } from '../../../types/certificates';
import { theme } from '../../theme/theme';
import { CertificateImportDialog } from './CertificateImportDialog';

/**
 * vi.mock calls are moved above the imports, so their factories can use only what vi.hoisted has
 * created by then. Every answer of the main process in these tests is queued on this one mock.
 */
const ask = vi.hoisted(() => vi.fn<(name: string, params: unknown) => Promise<unknown>>());
vi.mock('../../../store/requests/requestMain', () => ({ requestMain: ask }));
// The backend answers with an empty list, so nothing that the store reads from it can add to what
// a test expects.
vi.mock('../../../store/requests/invokeBackend', () => ({
  invokeBackend: () => Promise.resolve({ data: [] }),
}));

/**
 * Made anew before each test, because the errors gathered in one test would otherwise show up in
 * the expectations of the next.
 */
let store: AppStore;
/** Starts an import into a section. The main process returns `answers` one after another. */
const begin = (section: string, ...answers: (CertificateImportResult | undefined)[]) => {
  // Drops both the answers left over from an earlier import and the recorded calls, so call counts
  // start at zero with every begin. A request beyond the queued answers gets undefined.
  ask.mockReset();
  for (const answer of answers) ask.mockResolvedValueOnce(answer);
  // The promise of the import is wrapped in an object on purpose. Returned bare from the async
  // callback, it would be awaited by act, and an import that waits for an answer in the dialog
  // would block the test before it could press a button.
  return act(async () => ({ ended: store.dispatch(importCertificate({ store: section })) }));
};
/**
 * The async act also lets the promises settle that the click has set off, so the next line of a
 * test already sees the following question or request.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
/**
 * Second argument of the latest request, that is its parameters. It throws if no request has been
 * made since the last reset.
 */
const lastOrder = () => ask.mock.lastCall![1];
const file = { success: true, itemType: 'cer', certificate: 'CN=Анна' } as const;

/**
 * An answer that imports nothing yet but names a better store. The path and digest must come back
 * in the second request, which several tests check.
 */
const proposal = (bestStore: CertificateStoreName) => {
  const certificate = { subjectFriendlyName: 'УЦ', hash: 'ab12' };
  return { success: false, path: '/a', digest: 'd', bestStore, certificate } as const;
};

// Only the import dialog is rendered, with the certificates slice in the store, so whatever is
// found on the screen belongs to the dialog.
beforeEach(() => {
  store = createAppStore([certificatesSlice]);
  render(
    <ThemeProvider theme={theme}>
      <Provider store={store}>
        <CertificateImportDialog />
      </Provider>
    </ThemeProvider>,
  );
});

// The three answers are a locked file without an attempt, a wrong password, and success. Both
// later requests must carry the same path, so the user does not pick the file again.
it('asks for the password until it is right, and keeps the file', async () => {
  const locked = { success: false, path: '/ключ.pfx', digest: 'd' } as const;
  const { ended } = await begin(
    'MyAll',
    { ...locked, isPasswordWrong: false },
    { ...locked, isPasswordWrong: true },
    { ...file, others: [{ itemType: 'crl', certificate: 'CN=УЦ' }], damaged: 2 },
  );
  const field = screen.getByPlaceholderText<HTMLInputElement>('Пароль');
  fireEvent.change(field, { target: { value: 'неверный' } });
  await press('Применить');
  expect(lastOrder()).toMatchObject({ path: '/ключ.pfx', password: 'неверный' });
  screen.getByText('Неверный пароль');
  // The wrong password has 8 letters, so a selection from 0 to 8 covers all of it.
  expect([field.selectionStart, field.selectionEnd], 'typing replaces it').toEqual([0, 8]);
  fireEvent.change(field, { target: { value: 'верный' } });
  // The message goes away on the first edit, before the new password is sent.
  expect(screen.queryByText('Неверный пароль')).toBeNull();
  await press('Применить');
  expect(lastOrder()).toMatchObject({ path: '/ключ.pfx', password: 'верный' });
  expect(await ended).toMatchObject({ state: 'imported' });
  // One entry with two notices: the first ends with the number from `damaged`, here 2, and the
  // second names the revocation list from `others`.
  expect(Object.values(store.getState().user.errors)).toMatchObject([
    [
      { title: 'Импортировано не всё: в файле повреждено сертификатов и списков отзыва: 2' },
      { title: 'Из того же файла импортировано: список отзыва «УЦ»', isDone: true },
    ],
  ]);
});

it('asks whether to trust the root of an own certificate, which is imported whatever the answer', async () => {
  const root = { subjectFriendlyName: 'УЦ', hash: 'ab12' };
  for (const [answer, times] of [
    ['Отмена', 1],
    ['Доверять', 2],
  ] as const) {
    // The second answer is meant for the trustRoot request. After a refusal it stays in the queue,
    // and the next begin drops it.
    const { ended } = await begin('MyAll', { ...file, root }, file);
    screen.getByText('Отпечаток: ab12');
    await press(answer);
    expect(await ended).toMatchObject({ state: 'imported' });
    // A refusal leaves the import request as the sole call; consent adds one more, which makes 2.
    expect(ask).toHaveBeenCalledTimes(times);
  }
  expect(ask).toHaveBeenLastCalledWith('trustRoot', root);
});

it.each([
  ['MyAll', 'Поместить сертификат в текущее хранилище', 'MyAll'],
  ['MyAll', 'Поместить в рекомендуемое хранилище "Других пользователей"', 'AddressBook'],
])('proposes another store than %s, and takes "%s" at its word', async (section, choice, chosen) => {
  const { ended } = await begin(section, proposal('AddressBook'), file);
  // The key may be on another computer, where the certificate was requested.
  screen.getByText(/нет его закрытого ключа/);
  // The first row keeps the current section although another store was proposed, the second row
  // accepts the proposal.
  fireEvent.click(screen.getByLabelText(choice));
  await press('Применить');
  // With getBestStore false the main process is told to use the chosen store instead of proposing
  // one again.
  expect(lastOrder()).toMatchObject({ store: chosen, getBestStore: false, path: '/a', digest: 'd' });
  expect(await ended).toMatchObject({ state: 'imported' });
});

it('proposes the store where a certificate is of use, but has nobody trust an authority by mistake', async () => {
  // Value of the ticked radio button, or undefined if none is ticked.
  const chosen = () => screen.getAllByRole<HTMLInputElement>('radio').find(({ checked }) => checked)?.value;
  // This `store` hides the outer one inside the loop, but begin and press still work with the
  // outer one.
  for (const store of ['CA', 'MY'] as const) {
    await begin('AddressBook', proposal(store));
    expect(chosen()).toBe(store);
    await press('Отмена');
  }
  // The user was told to import the certificate there, so that it becomes trusted.
  await begin('CaAndRoot', { ...proposal('MY'), certificate: { isSelfSigned: true } });
  // For a self-signed certificate the current section stays ticked, although MY was proposed.
  expect(chosen()).toBe('CaAndRoot');
  await press('Отмена');

  // The website of the CA sends the certificate that the user has requested there.
  for (const [best, expected] of [
    ['MY', 'MY'],
    ['CA', 'AddressBook'],
  ] as const) {
    // The promise is discarded, so act ends while the dialog is still open and the choice can be
    // read.
    await act(async () => void store.dispatch(chooseStoreForService({ hash: 'ab12' }, best)));
    expect(chosen()).toBe(expected);
    await press('Отмена');
  }

  const { ended } = await begin('AddressBook', proposal('ROOT'), file);
  // A proposal of ROOT is not ticked in advance: the user has to pick it and then confirm the
  // trust in a second question.
  expect(chosen()).toBe('AddressBook');
  fireEvent.click(screen.getByLabelText(/рекомендуемое/));
  await press('Применить');
  screen.getByText(/^Вы добавляете «УЦ» в доверенные корневые центры\./);
  screen.getByText('Отпечаток: ab12');
  // The focus is on the refusal, so pressing Enter out of habit does not grant trust.
  expect(document.activeElement?.textContent).toBe('Отмена');
  // Still one call: the import into ROOT is not requested before the user has agreed.
  expect(ask).toHaveBeenCalledOnce();
  await press('Доверять');
  expect(lastOrder()).toMatchObject({ store: 'ROOT', getBestStore: false });
  expect(await ended).toMatchObject({ state: 'imported' });
});

it('asks nothing where only one store is left, but whom to trust, and says where the certificate went', async () => {
  // No button is pressed here: the proposal of MY leads straight to the second request.
  const { ended } = await begin('Request', proposal('MY'), file);
  expect(await ended).toMatchObject({ state: 'imported' });
  expect(lastOrder()).toMatchObject({ store: 'MY', getBestStore: false, path: '/a', digest: 'd' });
  expect(Object.values(store.getState().user.errors)).toMatchObject([
    [{ title: 'Импортирован сертификат «Анна» в хранилище «Личные»', isDone: true }],
  ]);
  const selfSigned = { ...proposal('MY'), certificate: { isSelfSigned: true } };
  // Two cases where the dialog still appears with its single store: a proposal of ROOT, and a
  // self-signed certificate proposed for MY.
  for (const answer of [proposal('ROOT'), selfSigned]) {
    await begin('Request', answer);
    expect(screen.getAllByRole('radio')).toHaveLength(1);
    await press('Отмена');
  }
});

it('asks on the tab that the import was begun on, and on no other', async () => {
  await begin('MyAll', proposal('CA'));
  const route = '/APIImportCertificate/:a';
  act(() => void store.dispatch(userActions.createNewTab({ route, label: '' })));
  // The dialog may leave the page with a delay, so its absence is awaited rather than checked at
  // once.
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  act(() => void store.dispatch(userActions.closeTab(route)));
  // Pressing throws if there is no such button, so this line proves that the question is back
  // after the other tab has closed.
  await press('Отмена');
});

it('ends without a word when the user gives up, and with one when it fails', async () => {
  // Undefined in place of a result means that the user has given up before any question was asked.
  const unasked = await begin('MyAll', undefined);
  expect(await unasked.ended).toEqual({ state: 'cancelled' });
  const { ended } = await begin('MyAll', proposal('CA'));
  await press('Отмена');
  expect(await ended).toEqual({ state: 'cancelled' });
  expect(store.getState().user.errors).toEqual({});
  // Queued by hand, since begin can queue only answers that resolve. The rejected list of notices
  // is expected to reach the user unchanged.
  ask.mockRejectedValueOnce([{ title: 'Файл повреждён' }]);
  expect(await store.dispatch(importCertificate({ store: 'MY' }))).toEqual({ state: 'failed' });
  expect(Object.values(store.getState().user.errors)).toMatchObject([[{ title: 'Файл повреждён' }]]);
});

it('tells of what goes to a section which is not on the screen', async () => {
  const list = { success: true, itemType: 'crl', certificate: 'CN=УЦ' } as const;
  // The inner await waits for act, the outer one for the import itself.
  await (
    await begin('CRL', list)
  ).ended;
  expect(store.getState().user.errors).toEqual({});
  await (
    await begin('MyAll', list)
  ).ended;
  expect(Object.values(store.getState().user.errors)).toMatchObject([
    [{ title: 'Импортирован список отзыва «УЦ»', isDone: true }],
  ]);
  // A file without private keys gets a notice of its own, even though its import counts as a
  // success.
  await (
    await begin('MyAll', { success: true, itemType: 'pfx', hasNoKey: true })
  ).ended;
  expect(JSON.stringify(store.getState().user.errors)).toContain('без закрытых ключей');
});
