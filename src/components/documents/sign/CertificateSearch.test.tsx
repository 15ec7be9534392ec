// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { expect, it } from 'vitest';
import { AddressBookType } from '../../../constants/addressBooks';
import { toEntry } from '../../../store/contacts/loadContacts';
import { createAppStore } from '../../../store/createAppStore';
import { AppTheme } from '../../theme/AppTheme';
import { CertificateSearch } from './CertificateSearch';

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
  fireEvent.change(screen.getByRole('combobox'), { target: { value: 'елкина' } });
  const offered = screen.getAllByRole('option').map(({ textContent }) => textContent);
  expect(offered).toHaveLength(5);
  expect(offered[0]).toContain('УЦ 2099');
  expect(offered[1]).toMatch(/Ёлкина Мария$/);
});
