// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { certificatesActions, certificatesSlice } from '../../../store/certificates/certificatesSlice';
import { type AppStore, createAppStore } from '../../../store/createAppStore';
import { initialUserState } from '../../../store/user/userState';
import type { PkiItem } from '../../../types/pkiItem';
import certificates from '../../certificates/register';
import { AppRoot } from '../../shell/AppRoot';
import type { Area, ChoicePlace } from '../../shell/area';
import { joinAreas } from '../../shell/joinAreas';

/**
 * The tests count certificates with this algorithm as usable for encryption: those given '1'
 * instead are left out when a contact is ticked.
 */
const KEY = '1.2.643.7.1.1.1.1';
/**
 * The name doubles as the hash, so one string finds a row on the screen and identifies the
 * certificate in `heard`. `more` is spread last and therefore overrides the defaults.
 */
const aCertificate = (name: string, more: PkiItem = {}): PkiItem => ({
  hash: name,
  category: 'MY',
  key: '1',
  publicKeyAlgorithm: KEY,
  subjectFriendlyName: name,
  status: true,
  ...more,
});
const anna = aCertificate('Анна');
const boris = aCertificate('Борис');
/**
 * Known to be invalid, with a reason, so ticking it raises a question. The next one also has a
 * false status, but `isUnproven` lets it be ticked without one.
 */
const vera = aCertificate('Вера', { status: false, reason: 'Сертификат отозван 3 мая 2026 г.' });
const gleb = aCertificate('Глеб', { status: false, isUnproven: true });
/**
 * The certificate itself comes first and its issuers follow, because `useCertificateChain` takes
 * the first element as the certificate's own.
 */
const CHAIN = [
  anna,
  aCertificate('Издатель', { category: 'CA' }),
  aCertificate('Корень', { category: 'ROOT' }),
];

// Vitest moves this call above the imports. `CHAIN` is read only when `invokeBackend` is called,
// by which time the constant has its value. The answer is the same whichever certificate is asked
// about.
vi.mock('../../../store/requests/invokeBackend', () => ({
  invokeBackend: () => Promise.resolve({ data: CHAIN }),
}));

/**
 * Its first certificate has the same hash as `anna`, so ticking `anna` in the list also makes this
 * contact count as ticked. The second one is not usable for encryption and has no say in that.
 */
const colleague = {
  id: 'c',
  certificates: [aCertificate('Анна'), aCertificate('RSA', { publicKeyAlgorithm: '1' })],
};

/** Has no certificate that can be used for encryption. */
const signer = { id: 's', certificates: [aCertificate('RSA', { publicKeyAlgorithm: '1' })] };

/** Calls that the owner of the choice has received. */
let heard: [string, string | undefined, ChoicePlace][];
/**
 * `void` matters here: `push` returns the new length, and the picker would dispatch that number as
 * a reaction.
 */
const tell =
  (what: string) =>
  ({ hash }: PkiItem, place: ChoicePlace) =>
    void heard.push([what, hash, place]);
/**
 * Neither owner has `chosen`, so the picker keeps the ticks in its own part of the store. The
 * contact button toggles `signer` as well, to show that a contact without a usable certificate
 * does not get in the way.
 */
const form: Area = {
  ContactChoice: ({ isChosen, toggle }) => (
    <button onClick={() => toggle([colleague, signer])}>{isChosen(colleague) ? 'Выбран' : 'Коллега'}</button>
  ),
  screens: [{ path: '/editContact/:index', title: 'Анкета', Component: () => <p>Анкета</p> }],
  certificateOwners: {
    signer: { isSingle: true, add: tell('add'), remove: tell('remove') },
    recipients: {
      add: tell('add'),
      remove: tell('remove'),
      contacts: {
        // Reports the certificates one by one, so that `heard` shows which of them were left after
        // the picker had filtered each contact.
        add: (people, place) =>
          void people.forEach(({ certificates }) => certificates?.forEach((one) => tell('add')(one, place))),
        // Reports ids instead of certificates, which tells giving up a contact from giving up
        // single certificates.
        remove: (people, place) => void heard.push(['remove', String(people.map(({ id }) => id)), place]),
      },
    },
  },
};

let store: AppStore;
const ticked = () =>
  screen
    .queryAllByRole('row', { selected: true })
    .map((row) => row.querySelector('.texts')!.firstChild!.textContent);
const pick = (name: string) => fireEvent.click(screen.getByText(name));
/**
 * Opens the picker, or passes it to another owner if it is open already. The tests rely on the
 * default empty `addCert` to clear the ticks of the previous opening.
 */
const open = (typeOperation: string, addCert: PkiItem[] = []) =>
  act(() => {
    store.dispatch(
      certificatesActions.changeSettingsCertificatesPanel({
        ...{ show: true, title: 'Кому', typeCertificates: ['MY'], typeOperation, addCert },
      }),
    );
  });

beforeEach(() => {
  heard = [];
  // jsdom has neither `ResizeObserver` nor `scrollIntoView`, so both get replacements that do
  // nothing.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe(): void {}
      disconnect(): void {}
    },
  );
  Element.prototype.scrollIntoView = () => {};
  Object.assign(window, { quorvex: { isFrameless: false } });
  // The key of this tab is "7". The picker falls back on it when `typeOperation` has no key of its
  // own.
  const home = { route: '/editContact/:7', label: 'Анкета' };
  store = createAppStore([certificatesSlice], {
    user: { ...initialUserState, homeTab: home, userTabs: [home] },
  });
  store.dispatch(certificatesActions.saveUserCerts([anna, boris, vera, gleb]));
  render(<AppRoot store={store} areas={joinAreas([form, certificates])} />);
});

it('tells whoever has opened it of each tick at once, and keeps one certificate where one is wanted', () => {
  const place = { route: '/editContact/:7', key: '7' };
  // "signer" has no key, so the expected place has the tab's key "7". Further down, "recipients.3"
  // brings its own key "3", while the route stays the same.
  open('signer', [boris]);
  expect(ticked()).toEqual(['Борис']);
  // Анна takes the place of Борис, yet `heard` gets no 'remove' for Борис: an owner with
  // `isSingle` is told only of the new certificate.
  pick('Анна');
  expect(ticked()).toEqual(['Анна']);
  pick('Анна');
  expect(ticked()).toEqual([]);
  open('recipients.3');
  pick('Анна');
  pick('Борис');
  expect(ticked()).toEqual(['Анна', 'Борис']);
  expect(heard).toEqual([
    ['add', 'Анна', place],
    ['remove', 'Анна', place],
    ['add', 'Анна', { ...place, key: '3' }],
    ['add', 'Борис', { ...place, key: '3' }],
  ]);
});

it('takes of contacts the certificates that files can be encrypted for, and gives up those who have them', () => {
  open('recipients', [anna]);
  fireEvent.click(screen.getByRole('tab', { name: 'Контакты' }));
  // The colleague is ticked through `anna`, and `signer` cannot be ticked, so the pair counts as
  // wholly ticked and the click removes. Only the ticked contact "c" is passed on.
  fireEvent.click(screen.getByText('Выбран'));
  open('recipients');
  // Now nothing is ticked, so both contacts are added. `signer` arrives with an empty list of
  // certificates and the colleague with Анна alone.
  fireEvent.click(screen.getByText('Коллега'));
  expect(heard.map(([what, id]) => [what, id])).toEqual([
    ['remove', 'c'],
    ['add', 'Анна'],
  ]);
});

it('says of valid certificates that they are for signatures alone where recipients are chosen', () => {
  const checked = [{ hash: 'Борис', status: true, isNotForEncryption: true }];
  act(() => void store.dispatch(certificatesActions.setUserCertsStatuses(checked)));
  open('recipients');
  within(screen.getByRole('row', { name: /Борис/ })).getByText('Не предназначен для шифрования');
  // The status in the store is unchanged; only the owner differs, and for signing the note does
  // not apply.
  open('signer');
  expect(screen.queryByText('Не предназначен для шифрования')).toBeNull();
});

it('says why a certificate is not valid, and takes it only after a question', () => {
  open('recipients');
  screen.getByText(/Сертификат отозван 3 мая 2026 г\./);
  pick('Вера');
  within(screen.getByRole('dialog')).getByText('Сертификат отозван 3 мая 2026 г.');
  fireEvent.click(screen.getByRole('button', { name: 'Отмена' }));
  expect(heard).toEqual([]);
  pick('Вера');
  fireEvent.click(screen.getByRole('button', { name: 'Использовать' }));
  // Unticking asks nothing, even for an invalid certificate.
  pick('Вера');
  // One that could not be checked, as without a network, is not known to be invalid.
  pick('Глеб');
  expect(heard.map(([what, hash]) => [what, hash])).toEqual([
    ['add', 'Вера'],
    ['remove', 'Вера'],
    ['add', 'Глеб'],
  ]);
});

it('shows details over the list, leads along the chain, and forgets the search when it is closed', async () => {
  open('signer');
  fireEvent.change(screen.getByLabelText('Поиск'), { target: { value: 'анн' } });
  expect(screen.queryByText('Борис')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Подробнее: Анна' }));
  // A function, so that each query looks up the region again instead of keeping an element that
  // may have been replaced.
  const chain = () => within(screen.getByRole('region', { name: 'Цепочка сертификации' }));
  await waitFor(() => chain().getByText('Корень'));
  fireEvent.click(chain().getByText('Издатель'));
  // The backend answers with `CHAIN` again, but the hook spreads the requested certificate over
  // the first element, so Издатель stands where Анна was.
  await waitFor(() => expect(chain().queryByText('Анна')).toBeNull());
  fireEvent.click(screen.getByRole('button', { name: 'Назад' }));
  // Looking at details and moving along the chain must not tick anything.
  expect(heard).toEqual([]);
  fireEvent.click(screen.getByRole('button', { name: 'Закрыть' }));
  open('signer');
  // Throws if the search text "анн" has outlived the closing, since it would hide this row.
  screen.getByText('Борис');
});
