// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { beforeEach, expect, it, vi } from 'vitest';
import { certificateRemoved } from '../../store/certificateRemoved';
import { certificatesActions, certificatesSlice } from '../../store/certificates/certificatesSlice';
import { type AppStore, createAppStore } from '../../store/createAppStore';
import { requestMain } from '../../store/requests/requestMain';
import { userActions } from '../../store/user/userSlice';
import {
  editTrustedService,
  forgetServiceCertificates,
  saveEditedService,
} from '../../store/webApi/allowedServices';
import { addForExport } from '../../store/webApi/certificateCommands';
import { endCommand, receiveQuestion } from '../../store/webApi/questions';
import { webApiActions, webApiSlice } from '../../store/webApi/webApiSlice';
import type { PkiItem } from '../../types/pkiItem';
import type { ApiQuestionKind, ApiQuestions, APIParams } from '../../types/webApi';
import { CertificatePickerPanel } from '../certificateViews/picker/CertificatePickerPanel';
import { TabPlace } from '../shell/tabPlace';
import { AppTheme } from '../theme/AppTheme';
import { ApiAccessConsentDialog } from './ApiAccessConsentDialog';
import { ApiCertificateExportScreen, ApiCertificateImportScreen } from './CertificateScreens';
import { DiagnosticsConsentDialog } from './DiagnosticsConsentDialog';
import { LocalApiApprovalDialog } from './LocalApiApprovalDialog';

// Vitest moves these mocks above the imports, so the store modules already load with the
// replacements.
vi.mock('../../store/requests/requestMain', () => ({ requestMain: vi.fn() }));
vi.mock('../../store/requests/invokeBackend', () => ({
  invokeBackend: () => Promise.resolve({}),
  // `answers` is declared further down, which works because it is read only when a reply is sent.
  replyToBackendListener: (callId: string, params: unknown) => answers.push([callId, params]),
}));

/**
 * Pairs of callback channel and answer, in the order in which they were sent.
 */
const answers: [string, unknown][] = [];
let store: AppStore;

/**
 * Stores a question as if a service had asked it. `ask('access', 'a', …)` is answered on the
 * channel `access::a`. It skips the `channels` of the area, so letters would not be rebuilt here.
 */
const ask = <K extends ApiQuestionKind>(
  kind: K,
  key: string,
  question: Parameters<ApiQuestions[K]>[0],
  command = 'diagnostics',
) => {
  const parsedURL = { command, key, hostname: `https://${key}.example`, isLocal: false };
  const params = { kind, parsedURL, callbackChannel: `${kind}::${key}`, question } as unknown as APIParams;
  // `void` keeps the callback from returning a promise, which would make `act` asynchronous. The
  // dialog is therefore rendered when `ask` returns.
  act(() => void store.dispatch(receiveQuestion(params)));
};
/**
 * `getByRole` throws unless exactly one element matches, so each press also checks that the
 * control is there.
 */
const press = (name: string | RegExp, role = 'button') => fireEvent.click(screen.getByRole(role, { name }));

/** If a dialog appears while the user is typing, the next key must not answer it. */
function expectNoButtonFocused(): void {
  const { activeElement } = document;
  // The focus must be on the dialog or on an element around it, hence on none of its buttons.
  expect(activeElement?.contains(screen.getByRole('dialog'))).toBe(true);
  // The body contains the dialog too, so the check above would pass even if the focus had never
  // moved.
  expect(activeElement).not.toBe(document.body);
}

/**
 * Reads `aria-disabled`, not `disabled`; a button without that attribute counts as on.
 */
const isOff = (name: string) => screen.getByRole('button', { name }).ariaDisabled === 'true';
/**
 * Adds a tab beside the dialogs from `beforeEach`, on the same store. The end of `route` must be
 * the key given to `ask`.
 */
const renderTab = (route: string, content: React.ReactNode) =>
  render(
    <Provider store={store}>
      <AppTheme>
        <TabPlace value={route}>{content}</TabPlace>
      </AppTheme>
    </Provider>,
  );

beforeEach(() => {
  // jsdom has no ResizeObserver.
  vi.stubGlobal('ResizeObserver', class { observe() {} disconnect() {} }); // prettier-ignore
  answers.length = 0;
  // The reset also drops one-time results that an earlier test left unused. By default, each
  // request then resolves to false.
  vi.mocked(requestMain).mockReset().mockResolvedValue(false);
  store = createAppStore([webApiSlice, certificatesSlice]);
  render(
    <Provider store={store}>
      <AppTheme>
        <LocalApiApprovalDialog />
        <ApiAccessConsentDialog />
        <DiagnosticsConsentDialog />
      </AppTheme>
    </Provider>,
  );
});

it('asks one question after the other, and gives each command one answer', () => {
  ask('localApproval', 'a', {}, 'sendmail');
  // Every plain object inherits a property called `constructor`, so a careless lookup of a
  // command's title would find a function. The dialog must show the name itself.
  ask('localApproval', 'b', {}, 'constructor');
  ask('diagnostics', 'c', { diagnosticBackgroundMode: false });
  screen.getByText(/Новое письмо/);
  expectNoButtonFocused();
  press('Больше не спрашивать', 'checkbox');
  // A real click would focus the button, but `fireEvent.click` does not. Without this line, the
  // check for the next dialog would prove less.
  screen.getByRole('button', { name: 'Разрешить' }).focus();
  press('Разрешить');
  screen.getByText(/constructor/);
  expectNoButtonFocused();
  press('Отменить');
  expectNoButtonFocused();
  press(/фоновом режиме/, 'checkbox');
  press('Разрешить');
  expect(screen.queryByRole('dialog')).toBeNull();
  // Compares the whole list, so a second answer to any command would fail. The tick made for `a`
  // must not carry over to `b`, which was already waiting.
  expect(answers).toEqual([
    ['localApproval::a', { approve: true, areAllLocalAPICallsAllowed: true }],
    ['localApproval::b', { approve: false, areAllLocalAPICallsAllowed: false }],
    ['diagnostics::c', { action: true, diagnosticBackgroundMode: true }],
  ]);
});

it('takes a question back when nobody waits for its answer any more', () => {
  ask('access', 'a', { chain: [] });
  expectNoButtonFocused();
  ask('access', 'b', { chain: [] });
  // Ends the command whose question is on screen; the one waiting behind it must take its place,
  // and neither gets an answer.
  act(() => void store.dispatch(endCommand('a')));
  screen.getByText('https://b.example');
  // These clicks and keys were meant for what the dialog has just covered.
  const beside = screen.getByRole('dialog').parentElement!;
  // MUI treats a click beside a dialog as closing only if the mouse button also went down there,
  // so both events are needed.
  fireEvent.mouseDown(beside);
  fireEvent.click(beside);
  fireEvent.keyDown(beside, { key: 'Escape' });
  expect(answers).toEqual([]);
});

// The expired certificate has `status: true`, so the date alone must make it invalid. The refused
// one must show its own reason instead of a general text.
it.each<[string, PkiItem | undefined, string, string]>([
  [
    'valid',
    { status: true, notAfter: '2999-01-01' },
    'Соединение защищено',
    'Сертификат ресурса действителен',
  ],
  ['expired', { status: true, notAfter: '2001-01-01' }, 'Соединение не защищено', 'Срок действия'],
  ['refused', { status: false, reason: 'Отозван' }, 'Соединение не защищено', 'Отозван'],
  ['missing', undefined, 'Соединение не защищено', 'У ресурса отсутствует сертификат сервера'],
])('says what a %s certificate of a service means, before it is allowed', (_, cert, ...texts) => {
  // Settings the service already had. They must come back in the answer along with the newly
  // ticked option.
  const before = { archivedCopy: true, signCertificate: { hash: 'own' } };
  ask('access', 'a', { cert, chain: [], before });
  for (const text of texts) screen.getByText(new RegExp(text));
  press('Параметры', 'tab');
  press(/проверки подписи/, 'checkbox');
  press('Сохранить');
  expect(answers).toMatchObject([
    [
      'access::a',
      {
        action: true,
        params: { ...before, diagnosticBackgroundMode: false, verifySignBackgroundMode: true },
      },
    ],
  ]);
});

it('opens exactly one of the certificates that a service gets', () => {
  const { systemInfo } = store.getState().user.aboutInfo;
  store.dispatch(userActions.saveSystemInfo({ ...systemInfo, type: 'Windows_NT' }));
  ask('exportCertificates', 'a', { store: ['MY'], multy: true });
  // With two certificates added, the button is on at first; once both are selected, it must go
  // off.
  for (const hash of ['one', 'other']) store.dispatch(addForExport({ hash }, 'a'));
  renderTab('/APIExportCertificate/:a', <ApiCertificateExportScreen />);
  expect(isOff('Открыть')).toBe(false);
  press('Выделить все', 'checkbox');
  expect(isOff('Открыть')).toBe(true);
});

it.each([
  ['a user', () => ({ show: true, typeOperation: 'signTrustedService' })],
  [
    'another service',
    () => {
      // The question itself has to open the panel, since the empty object returned below changes
      // no setting.
      ask('exportCertificates', 'b', { store: ['MY'], multy: false });
      return {};
    },
  ],
])('lets nobody choose for %s over the tab in which a service gets certificates', (_, open) => {
  act(() => void store.dispatch(certificatesActions.changeSettingsCertificatesPanel(open())));
  // A function, because each dispatch may replace the state and an earlier value would be out of
  // date.
  const isShown = () => store.getState().certificate.settingsCertificatesPanel.showPanel;
  expect(isShown()).toBe(true);
  // Merely showing the picker in the tab of `a` must close a panel that was opened for someone
  // else.
  renderTab('/APIExportCertificate/:a', <CertificatePickerPanel />);
  expect(isShown()).toBe(false);
});

it.each([
  ['ROOT', 'AddressBook', /не принадлежит/, true],
  ['ROOT', 'ROOT', /будет помещён/, false],
] as const)('tells whether %s can take a certificate of %s', (storeName, category, note, isRefused) => {
  // In the first row the service names ROOT while the best store is AddressBook, so the import is
  // refused; in the second they agree.
  ask('importCertificate', 'a', { cert: { category }, storeName, bestStore: category });
  renderTab('/APIImportCertificate/:a', <ApiCertificateImportScreen />);
  screen.getByText(note);
  expect(isOff('Выполнить')).toBe(isRefused);
});

it('saves what was changed of a service, and nothing else that it had when the tab was opened', async () => {
  const certificate = { hash: 'old', x509: 'old' };
  const begun = { id: 3, name: 'https://a.example:8443', verifySignBackgroundMode: true, certificate };
  store.dispatch(editTrustedService(begun));
  const key = 'a.example:8443';
  const route = `/trustedServiceSettings/:${key}`;
  store.dispatch(webApiActions.changeTrustedServiceDraft({ key, serviceDraft: { archivedCopy: true } }));
  // The first attempt fails and must keep the draft, or the second would have no change to send.
  vi.mocked(requestMain).mockResolvedValueOnce({ errorMsgs: [{ title: 'Нет места' }] });
  expect(await store.dispatch(saveEditedService(route, begun))).toBe(false);
  vi.mocked(requestMain).mockResolvedValueOnce({ data: {} });
  expect(await store.dispatch(saveEditedService(route, begun))).toBe(true);
  // `verifySignBackgroundMode` and `certificate` are absent because only the changed field goes
  // out, with the id and name.
  expect(requestMain).toHaveBeenNthCalledWith(2, 'saveTrustedService', {
    id: 3,
    name: 'https://a.example:8443',
    archivedCopy: true,
  });
});

it('lets go of the certificate of a service only when it has left the personal ones', async () => {
  const own = { hash: 'a', category: 'MY' as const };
  const service = { id: 3, name: 'https://a.example', signCertificate: own };
  // Answers by request name, since this test does not depend on the order of requests.
  vi.mocked(requestMain).mockImplementation((name) =>
    Promise.resolve(name === 'getTrustedServices' ? [service] : { data: {} }),
  );
  store.dispatch(editTrustedService(service));
  // Gives undefined if the draft is gone, so `toBeNull` below also proves that the draft still
  // exists.
  const signer = () => store.getState().webApi.trustedServiceDrafts['a.example']?.signCertificate;
  const remove = (certificate: PkiItem) => {
    store.dispatch(certificateRemoved(certificate));
    return store.dispatch(forgetServiceCertificates([certificate]));
  };
  // Same hash, but removed from another category: the personal certificate remains, so neither the
  // draft nor the saved service may change.
  await remove({ ...own, category: 'AddressBook' });
  expect(signer()).toEqual(own);
  expect(requestMain).not.toHaveBeenCalledWith('saveTrustedService', expect.anything());
  await remove(own);
  expect(signer()).toBeNull();
  // The null must reach the main process, as a field left out would mean no change.
  expect(requestMain).toHaveBeenCalledWith('saveTrustedService', {
    id: 3,
    name: service.name,
    signCertificate: null,
  });
});
