// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Provider } from 'react-redux';
import { expect, it, vi } from 'vitest';
import { certificatesActions, certificatesSlice } from '../../../store/certificates/certificatesSlice';
import { contactsSlice } from '../../../store/contacts/contactsSlice';
import { createAppStore } from '../../../store/createAppStore';
import { documentsSlice } from '../../../store/documents/documentsSlice';
import { openSignTab } from '../../../store/documents/openTabs';
import { signProfilesSlice } from '../../../store/signProfiles/signProfilesSlice';
import { webApiSlice } from '../../../store/webApi/webApiSlice';
import type { PkiItem } from '../../../types/pkiItem';
import { TabPlace } from '../../shell/tabPlace';
import { AppTheme } from '../../theme/AppTheme';
import { ChooseEncryptCertificates } from './ChooseEncryptCertificates';

// Backend calls resolve at once with an empty object, so the test needs no real backend.
vi.mock('../../../store/requests/invokeBackend', () => ({ invokeBackend: () => Promise.resolve({}) }));

// A fourth recipient is enough to fold the row, and folding removes the search field. The test
// makes sure that the choice itself does not fold it, and that a click elsewhere does.
it('keeps the field for the next name until the user goes elsewhere', async () => {
  const slices = [documentsSlice, signProfilesSlice, webApiSlice, certificatesSlice, contactsSlice];
  const store = createAppStore(slices);
  const people = ['Анна', 'Борис', 'Вера', 'Глеб'].map((subjectFriendlyName): PkiItem => ({
    ...{ id: subjectFriendlyName, hash: subjectFriendlyName, subjectFriendlyName, status: true },
    ...{ type: 'CERTIFICATE', category: 'AddressBook', publicKeyAlgorithm: '1.2.643.7.1.1.1.1' },
  }));
  // The search offers certificates from the store, so Глеб has to be there before he can be found.
  store.dispatch(certificatesActions.saveUserCerts(people));
  // Three recipients are the most that fit without folding, so the field is visible at the start.
  const settings = { encryptCertificates: people.slice(0, 3) };
  const index = store.dispatch(openSignTab({ like: { settings, operations: { encrypt: true } } }));
  render(
    <Provider store={store}>
      <AppTheme>
        <TabPlace value={index}>
          <ChooseEncryptCertificates />
        </TabPlace>
      </AppTheme>
    </Provider>,
  );
  const field = screen.getByPlaceholderText('Выбрать сертификаты');
  fireEvent.change(field, { target: { value: 'Глеб' } });
  fireEvent.click(screen.getByRole('option', { name: /Глеб/ }));
  // Compares the DOM element itself: a field that was removed and created again would fail here,
  // as it would have lost the focus.
  expect(screen.getByPlaceholderText('Выбрать сертификаты')).toBe(field);
  // `ClickAwayListener` starts to react shortly after mounting, so the click is repeated until the
  // row folds. Four recipients minus three visible chips give "Еще 1".
  await waitFor(() => {
    fireEvent.click(document.body);
    screen.getByText('Еще 1');
  });
});
