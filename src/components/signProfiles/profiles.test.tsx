// @vitest-environment jsdom
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { Provider } from 'react-redux';
import { beforeEach, expect, it, vi } from 'vitest';
import { certificatesSlice } from '../../store/certificates/certificatesSlice';
import { type AppStore, createAppStore } from '../../store/createAppStore';
import { documentsActions, documentsSlice } from '../../store/documents/documentsSlice';
import { openSignTab } from '../../store/documents/openTabs';
import { hasAttorneyExpired } from '../../store/documents/powerOfAttorney';
import { requestMain } from '../../store/requests/requestMain';
import { addContactsToProfile } from '../../store/signProfiles/addContactsToProfile';
import { chooseProfile } from '../../store/signProfiles/chooseProfile';
import { nameOfProfile } from '../../store/signProfiles/nameOfProfile';
import { addProfile, editProfile } from '../../store/signProfiles/profileTabs';
import { loadSignProfiles } from '../../store/signProfiles/signProfileRequests';
import { signProfilesActions, signProfilesSlice } from '../../store/signProfiles/signProfilesSlice';
import { signsWith } from '../../store/signProfiles/signsWith';
import { selectChangedTabs } from '../../store/user/closeTabs';
import { TabPlace } from '../shell/tabPlace';
import { AppTheme } from '../theme/AppTheme';
import { SignProfileSettingsScreen } from './editor/SignProfileSettingsScreen';
import { MchdPanel } from './powerOfAttorney/MchdPanel';
import { timestampErrors } from './timestampErrors';

// Stands in for the main process. The bare mock returns undefined, so a test that needs an answer
// sets one before it triggers the request.
vi.mock('../../store/requests/requestMain', () => ({ requestMain: vi.fn() }));
// Answers the certificate checks by hash alone: "revoked" is the one hash that gets data false,
// and "signing" the one that is marked as not for encryption. A hash such as "good" passes both.
vi.mock('../../store/requests/invokeBackend', () => ({
  invokeBackend: (_: string, { hash }: { hash?: string }) =>
    Promise.resolve({ data: hash !== 'revoked', isNotForEncryption: hash === 'signing' }),
}));

/**
 * Tab of the profile with key 2. That is the number the first addProfile() of a test gets, because
 * beforeEach stores profile 1.
 */
const R = '/signProfileSettings/:2';
/**
 * Builds a file whose path doubles as its id and whose name lacks the leading slash: "/мчд.xml" is
 * named "мчд.xml". The cast to never lets it pass for whatever file type a caller expects.
 */
const file = (path: string) => ({ id: path, path, name: path.slice(1) }) as never;
let store: AppStore;
/**
 * Reads the store anew on every call, so it shows the state after the latest dispatch. It needs an
 * open draft 2, so a test must add the profile first.
 */
const draft = () => store.getState().settings.settingsProfileDraft[2]!;
const press = (name: string, role = 'button') => fireEvent.click(screen.getByRole(role, { name }));
const type = (name: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } });
/**
 * Texts of the shown alerts. Empty alert elements are dropped, so an empty list means that no
 * message is visible.
 */
const alerts = () =>
  screen
    .queryAllByRole('alert')
    .map(({ textContent }) => textContent)
    .filter(Boolean);

beforeEach(() => {
  // jsdom has no scrollIntoView, so a component calling it would throw without this.
  Element.prototype.scrollIntoView = () => {};
  store = createAppStore([documentsSlice, signProfilesSlice, certificatesSlice]);
  // Profile 1 must exist before a test adds its own, or the new one would not get the number 2
  // that R and draft() rely on.
  store.dispatch(signProfilesActions.saveAllProfiles({ 1: { id: 1, profileName: 'Первый' } }));
});

/**
 * Draws the panel and the screen under the same tab route, so the power of attorney accepted in
 * the panel ends up in the draft that the screen edits.
 */
function draw(): void {
  render(
    <Provider store={store}>
      <AppTheme>
        <TabPlace value={R}>
          <MchdPanel />
          <SignProfileSettingsScreen />
        </TabPlace>
      </AppTheme>
    </Provider>,
  );
}

it('gives each new profile a number of its own, and keeps what is typed in an open one', async () => {
  await store.dispatch(addProfile());
  await store.dispatch(addProfile({ hash: 'a', id: 'a' }));
  store.dispatch(signProfilesActions.changeProfileName({ index: '2', profileName: 'Договоры' }));
  // Opening profile 2 a second time must neither add a tab nor reset the draft, so the typed name
  // is still there below.
  store.dispatch(editProfile('2'));
  const { settings, user } = store.getState();
  // The first tab is there from the start and is skipped. The label stays "Профиль #2" although
  // the name in the draft is already "Договоры".
  expect(user.userTabs.slice(1).map(({ label }) => label)).toEqual(['Профиль #2', 'Профиль #3']);
  // A profile made from a certificate starts with signing switched on, one made without a
  // certificate starts with it off.
  expect(settings.settingsProfileDraft).toMatchObject({
    2: { profileName: 'Договоры', operationSign: false },
    3: { selectedCertificateOfSign: { hash: 'a' }, operationSign: true },
  });
  // A tab may still use the deleted profile 7, so new profiles must not get its id.
  store.dispatch(
    documentsActions.saveProcessSettings({ fullRoute: '/processFileTab/:0', settings: { signProfile: '7' } }),
  );
  // Profiles 1 to 3 exist and a tab refers to 7, so the next number is 8 and not 4.
  await store.dispatch(addProfile());
  expect(store.getState().user.userTabs.at(-1)!.label).toBe('Профиль #8');
});

it('takes over only the good certificates of a contact, and none again that the user has chosen himself', async () => {
  await store.dispatch(addProfile());
  const certificates = ['revoked', 'good'].map((hash) => ({ hash, publicKeyAlgorithm: '1.2.643.7.1.1.1.1' }));
  const chosen = () => draft().selectedCertificatesOfEncryption?.map(({ hash }) => hash);
  await store.dispatch(addContactsToProfile('2', [{ id: 'c', certificates }], R));
  expect(chosen()).toEqual(['good']);
  // The user adds the certificate himself that the check has turned down.
  store.dispatch(
    signProfilesActions.changeCertificateEntryptInProfile({ key: '2', certificate: certificates[0]! }),
  );
  // Adding the same contact again neither doubles "good" nor removes "revoked", which the user has
  // chosen on his own.
  await store.dispatch(addContactsToProfile('2', [{ id: 'c', certificates }], R));
  expect(chosen()).toEqual(['good', 'revoked']);
  // This certificate passes the first check but is not for encryption. Nothing is added then, and
  // a message names the contact.
  const signing = { ...certificates[1], hash: 'signing' };
  await store.dispatch(addContactsToProfile('2', [{ id: 'd', name: 'Зоя', certificates: [signing] }], R));
  expect(chosen()).toEqual(['good', 'revoked']);
  // Searches the whole user state as text, so the test does not depend on where the message is
  // kept.
  expect(JSON.stringify(store.getState().user)).toContain('Нет сертификата для шифрования: Зоя');
});

it('says all that keeps a profile from being saved, and saves nothing then', async () => {
  await store.dispatch(addProfile());
  draw();
  // A name of nothing but spaces counts as missing.
  type('Название профиля', ' ');
  press('Сохранить');
  expect(alerts()).toEqual(['Введите название профиля', 'Выберите хотя бы одну операцию']);
  // The form ignores the button until it has handled the previous click.
  await act(() => Promise.resolve());
  type('Название профиля', 'Договоры');
  press('Подпись', 'checkbox');
  press('Путь для сохранения', 'checkbox');
  // The standard is changed in the store directly. act() lets the drawn form take it over before
  // the button is pressed.
  act(
    () =>
      void store.dispatch(
        signProfilesActions.changeSignatureStandard({ index: '2', signatureStandard: 'CAdES-A' }),
      ),
  );
  press('Сохранить');
  // Saving to a folder is on without a folder, and CAdES-A needs a time stamp server, so both are
  // reported in one go.
  expect(alerts()).toEqual(['Выберите папку', 'Введите адрес TSP сервера']);
  type('Служба штампов времени (TSP)', ' http://tsp ');
  // Switching the folder off again removes its message without another press of the button.
  press('Путь для сохранения', 'checkbox');
  expect(alerts()).toEqual([]);
  // The address is stored without the spaces around it. The time stamp is on although the test
  // never ticked it: the chosen standard brings it along.
  expect(draft().settingsCAdES).toMatchObject({ TSP: 'http://tsp', timestampOnSign: true });
  expect(requestMain).not.toHaveBeenCalled();
});

// Each row holds the port, the message where no proxy is needed, and the message where one is. A
// missing entry means no message. Ports from 1 to 65535 pass, so 0 and 65536 are the nearest wrong
// ones, and "12a" and "1.5" are no whole numbers.
it.each<[string, string?, string?]>([
  ['', undefined, 'Укажите порт'],
  ['1'],
  ['65535'],
  ...['0', '65536', '12a', '1.5'].map((port): [string, string, string] => [
    port,
    'Недопустимый порт',
    'Недопустимый порт',
  ]),
])('says of the port "%s": %s; where the proxy is needed: %s', (proxyPort, free, needed) => {
  // No stamp is needed here, so the two results differ by the need for a proxy alone.
  const errorOf = (isProxyNeeded: boolean) =>
    timestampErrors({ proxyPort }, { isStampNeeded: false, isProxyNeeded }).proxyPort;
  expect([errorOf(false), errorOf(true)]).toEqual([free, needed]);
});

it('gives a sign tab all of a chosen profile, and nobody else', async () => {
  const route = store.dispatch(openSignTab({ files: [] }));
  const contact = { id: 'c', certificates: [{ hash: 'c' }] } as never;
  // The tab first gets a contact, a signing certificate and a selection flag of its own. Profile 2
  // has none of these, so whatever is left of them after the choice would be a mixture of both.
  store.dispatch(documentsActions.changeEncryptCertificates({ index: route, contacts: [contact] }));
  store.dispatch(documentsActions.changeSignCertificate({ index: route, cert: { hash: 'old' } }));
  store.dispatch(
    documentsActions.setSelectedSignAndEncyptDocuments({ fullRoute: route, signCertificate: true }),
  );
  store.dispatch(
    signProfilesActions.saveAllProfiles({
      1: { id: 1 },
      2: { id: 2, operationEncryption: true, selectedCertificatesOfEncryption: [{ hash: 'b' }] },
    }),
  );
  await store.dispatch(chooseProfile(route, '2'));
  const { documents, settings } = store.getState();
  expect(documents.processOperations[route]).toMatchObject({ sign: false, encrypt: true });
  expect(documents.processProps[route]).toMatchObject({
    signProfile: '2',
    signCertificate: {},
    encryptCertificates: [{ hash: 'b' }],
    contacts: [],
  });
  // The flag for the signing certificate is kept apart from the certificate, so it has to be
  // cleared as well.
  expect(documents.selectedSignDocumentsInSignMaster[route]?.signCertificate).toBe(false);
  // Profile 2 was chosen for this tab, and the default profile is still "1".
  expect(settings.defaultProfile).toBe('1');
});

// The last day counts as valid. The clock of the test stands at 23:00 on 31 December 2026, so an
// end on the 30th has passed and one on the 31st has not. The end may stand in either of two
// attributes and may carry a time zone.
it.each([
  ['ДатаКонДовер', '2026-12-30', true],
  ['ДатаКонДовер', '2026-12-30+03:00', true],
  ['ДатаКонДовер', '2026-12-31', false],
  ['СрокДейст', '2026-12-30', true],
  ['СрокДейст', '2026-12-31', false],
])('counts a power of attorney with %s="%s" as expired on the 31st: %s', (name, end, hasExpired) => {
  const xmlObject = { Доверенность: { Срок: [{ $: { [name]: end } }] } };
  // Months count from 0 in Date, so 11 is December.
  expect(hasAttorneyExpired({ fileInfo: file('/a'), xmlObject }, new Date(2026, 11, 31, 23))).toBe(
    hasExpired,
  );
});

it('checks an accepted power of attorney anew, and keeps it until another one is accepted', async () => {
  await store.dispatch(addProfile());
  const { changeOperationSign, saveMCHDToSettingsDraft, saveMCHDSignsToSettingsDraft } = signProfilesActions;
  store.dispatch(changeOperationSign('2'));
  store.dispatch(saveMCHDToSettingsDraft({ index: '2', data: file('/мчд.xml') }));
  // The accepted signature is stored as valid. The new check below finds otherwise, which shows
  // that the panel does not rely on the stored result.
  const sign = { ...(file('/мчд.sig') as object), signProps: [{ isValid: true }] } as never;
  store.dispatch(saveMCHDSignsToSettingsDraft({ index: '2', data: [sign] }));
  const signed = (...signProps: object[]) => ({ data: [{ ...(file('/мчд.sig') as object), signProps }] });
  // Holds back the final answer until the test calls answer(), so that the waiting state can be
  // looked at first.
  let answer!: (found: object) => void;
  const authority = new Promise<object>((resolve) => (answer = resolve));
  // Answers by request: the file itself comes with its content as JSON text, a patient check waits
  // for authority, and any other check gets a quick preliminary result.
  vi.mocked(requestMain).mockImplementation((async (name: string, { isPatient }: { isPatient?: boolean }) => {
    if (name === 'getMCHDFileProps') return { data: [{ fileInfo: file('/мчд.xml'), xmlObject: '{}' }] };
    return isPatient ? authority : signed({ isValid: true, isValidSign: true, isPreliminary: true });
  }) as never);
  draw();
  // Several buttons may bear this name; the last one belongs to the power of attorney.
  fireEvent.click(screen.getAllByRole('button', { name: 'Редактировать' }).at(-1)!);
  await vi.waitFor(() =>
    expect(requestMain).toHaveBeenLastCalledWith(
      expect.anything(),
      expect.objectContaining({ isPatient: true }),
    ),
  );
  // The preliminary answer already says that the signature is valid, but it must not be shown as a
  // verdict.
  expect(screen.getByText('Проверяется')).toBeTruthy();
  // The first signer is valid and the second is not. The line has to show the second one, with the
  // reason after the verdict.
  answer(signed({ isValid: true }, { isValid: false, reason: 'Файл изменён' }));
  await screen.findByText('Недействительна · Файл изменён');
  // Accepting a power of attorney with a broken signature asks first. The search for "Отмена" is
  // limited to the dialog, because the panel has a button of that name too.
  press('Добавить');
  expect(screen.getByText('Использовать доверенность при подписи файлов?')).toBeTruthy();
  fireEvent.click(within(screen.getByRole('dialog', { name: 'Предупреждение' })).getByText('Отмена'));

  fireEvent.click(await screen.findByRole('button', { name: 'Удалить доверенность' }));
  // Once the file is removed there is nothing to accept, so the panel stays open with a message.
  press('Добавить');
  expect(alerts()).toEqual(['Выберите файл доверенности']);
  press('Отмена');
  // Removing the file in the panel touched just the panel's own draft. After cancelling, the
  // profile still has the accepted file and its signature as stored.
  expect(draft()).toMatchObject({
    MCHD: { path: '/мчд.xml' },
    MCHDSigns: [{ signProps: [{ isValid: true }] }],
  });
  // The panel's draft is emptied on closing, or it would count as an unsaved change the next time.
  await vi.waitFor(() => expect(store.getState().settings.signProfileMCHDDraft).toEqual({}));
});

it('asks about an unsaved power of attorney only in the tab that it was chosen in', async () => {
  vi.mocked(requestMain).mockResolvedValue({ data: [] } as never);
  // The same tree for any route, so rerender() keeps the panel mounted and changes nothing but its
  // tab, as switching tabs does.
  const panelIn = (route: string) => (
    <Provider store={store}>
      <AppTheme>
        <TabPlace value={route}>
          <MchdPanel />
        </TabPlace>
      </AppTheme>
    </Provider>
  );
  const { rerender } = render(panelIn(R));
  act(() => void store.dispatch(documentsActions.setShowMCHDPanel()));
  const data = { fileInfo: file('/мчд.xml') };
  // Index 2 matches the route R, so the draft counts as a change there and Escape brings up the
  // question instead of closing.
  act(() => void store.dispatch(signProfilesActions.setSignProfileMCHDDraft({ index: '2', data })));
  fireEvent.keyDown(await screen.findByRole('dialog'), { key: 'Escape' });
  expect(screen.getByText(/Изменения не сохранены/)).toBeTruthy();
  // The layout effect of MchdPanel closes the panel when the route changes, and the question has
  // to go with it.
  rerender(panelIn('/signProfileSettings/:1'));
  await vi.waitFor(() => expect(screen.queryByText(/Изменения не сохранены/)).toBeNull());
});

it('notes a changed stamp as unsaved, and not that it was looked at', async () => {
  await store.dispatch(addProfile());
  draw();
  const about = { fullRoute: R, areaType: 'certification' } as const;
  // The picture that the preview stores along with its measures. It is derived from the settings,
  // so storing it must not mark the tab as changed.
  const look = {
    ...about,
    pdfToImg: 'PNG',
    stampImage: 'data:',
    scaleImage: 1,
    stampSize: { width: 9, height: 9 },
  };
  act(() => void store.dispatch(documentsActions.changePdfToImg(look)));
  expect(selectChangedTabs(store.getState()).size).toBe(0);
  const line = {
    fullRoute: R,
    index: 0,
    isEnabled: false,
    isUsedEditedValue: true,
    editedValue: 'Подписано',
  };
  // Text typed by the user for a line of the stamp is a real change, so the tab is listed now.
  act(() => void store.dispatch(documentsActions.setPdfCertRequisiteByIndex(line)));
  expect([...selectChangedTabs(store.getState())]).toEqual([R]);
});

it('takes a profile as an earlier version has stored it, with a number, texts for switches, nothing, and the signer of another', async () => {
  const own = { id: 'MY_a', hash: 'a', category: 'MY' } as const;
  const selectedCertificateOfSign = { ...own, category: 'AddressBook' };
  // Switches stored as text: "0" and "false" must be read as off, although both are truthy strings
  // in JavaScript.
  const off = { deleteSourceFiles: '0', settingsCMS: { timestampOnSign: 'false' } };
  // Empty values in several forms. An empty object and null become undefined, and the null inside
  // the list is dropped.
  const nothing = { MCHD: {}, MCHDSigns: null, selectedCertificatesOfEncryption: [null] };
  const profile = { profileName: 2024, selectedCertificateOfSign, operationSign: '1', ...off, ...nothing };
  vi.mocked(requestMain).mockResolvedValueOnce([{ id: 1, profile: JSON.stringify(profile) }] as never);
  const { profiles } = await loadSignProfiles();
  expect(nameOfProfile('1', profiles[1])).toBe('2024');
  const read = { operationSign: true, deleteSourceFiles: false, settingsCMS: { timestampOnSign: false } };
  const none = { MCHD: undefined, MCHDSigns: undefined, selectedCertificatesOfEncryption: [] };
  expect(profiles[1]).toMatchObject({ ...read, ...none });
  // The stored signer has the category of the address book but the hash of the user's own
  // certificate. The own certificate counts as used by the profile, the address book entry with
  // the same hash does not.
  const removed = [own, { ...own, category: 'AddressBook' }] as const;
  expect(removed.map((certificate) => signsWith(profiles[1]!, certificate))).toEqual([true, false]);
});
