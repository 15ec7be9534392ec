// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { expect, it } from 'vitest';
import { AddressBookType } from '../../../constants/addressBooks';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { toEntry } from '../../../store/contacts/loadContacts';
import { createAppStore } from '../../../store/createAppStore';
import type { PkiItem } from '../../../types/pkiItem';
import { AppTheme } from '../../theme/AppTheme';
import { CertificateSearch } from './CertificateSearch';

/**
 * The first person gets the user's own category and the other two come from the address book,
 * which is what the ranking tells apart.
 */
const [anna, boris, vera] = ['Анна', 'Борис', 'Вера'].map((subjectFriendlyName, place) => ({
  id: subjectFriendlyName,
  subjectFriendlyName,
  category: place === 0 ? ('MY' as const) : ('AddressBook' as const),
}));

// Nothing is typed here, so contacts are filtered by whether they have certificates: Дарья stays
// and Глеб drops out. Борис precedes her because certificates of other people come before
// contacts, and Анна follows as the user's own.
it('offers other people before the user, and contacts who have certificates', () => {
  const aContact = (id: number, name: string, certificates?: PkiItem[]) =>
    ({ ...toEntry(AddressBookType.local, { id, name }), certificates }) as ContactEntry;
  const contacts = [aContact(1, 'Глеб'), aContact(2, 'Дарья', [vera!])];
  render(
    <Provider store={createAppStore([])}>
      <AppTheme>
        <CertificateSearch
          certificates={[anna!, boris!]}
          {...{ contacts }}
          choose={() => {}}
          showAll={() => {}}
        />
      </AppTheme>
    </Provider>,
  );
  fireEvent.mouseDown(screen.getByRole('combobox'));
  // Options can hold more text than the name, so the pattern picks out the name alone. The last
  // entry, which opens the full panel, matches no name and gives undefined.
  const offered = screen
    .getAllByRole('option')
    .map(({ textContent }) => /Анна|Борис|Глеб|Дарья/.exec(textContent)?.[0]);
  expect(offered).toEqual(['Борис', 'Дарья', 'Анна', undefined]);
});

// Five certificates and a contact compete for four places. The certificate of 2099 comes first,
// then the contact, and two expired ones fill the rest.
it('offers what can be used before the certificates of past years', () => {
  const certificates = [2021, 2022, 2023, 2024, 2099].map((year) => ({
    id: `${year}`,
    subjectFriendlyName: 'Ёлкина Мария',
    issuerFriendlyName: `УЦ ${year}`,
    notAfter: new Date(year, 1),
  }));
  const contacts = [toEntry(AddressBookType.local, { id: 1, name: 'Мария', surname: 'Ёлкина' })];
  render(
    <Provider store={createAppStore([])}>
      <AppTheme>
        <CertificateSearch {...{ certificates, contacts }} choose={() => {}} showAll={() => {}} />
      </AppTheme>
    </Provider>,
  );
  // Lower case and "е" instead of "ё" must still find "Ёлкина".
  fireEvent.change(screen.getByRole('combobox'), { target: { value: 'елкина' } });
  const offered = screen.getAllByRole('option').map(({ textContent }) => textContent);
  // Four found entries and the one that shows all certificates.
  expect(offered).toHaveLength(5);
  expect(offered[0]).toContain('УЦ 2099');
  // The contact has neither e-mail nor organization, so its text ends with the name.
  expect(offered[1]).toMatch(/Ёлкина Мария$/);
});
