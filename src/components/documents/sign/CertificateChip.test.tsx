// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { it } from 'vitest';
import { certificatesActions, certificatesSlice } from '../../../store/certificates/certificatesSlice';
import { type AppStore, createAppStore } from '../../../store/createAppStore';
import type { PkiItem } from '../../../types/pkiItem';
import { theme } from '../../theme/theme';
import { CertificateChip } from './CertificateChip';

const show = (store: AppStore, chosen: PkiItem) =>
  render(
    <ThemeProvider theme={theme}>
      <Provider store={store}>
        <CertificateChip certificate={chosen} remove={undefined} />
      </Provider>
    </ThemeProvider>,
  );

// The chosen record still carries a key, while the store's record with the same hash has an empty
// one. The warning therefore proves that the chip goes by the store and not by the saved choice.
it('says before a run that the key of a chosen signer has gone', async () => {
  const store = createAppStore([certificatesSlice]);
  const chosen = { hash: 'a', key: 'ключ', status: true, subjectFriendlyName: 'Анна' };
  store.dispatch(certificatesActions.saveUserCerts([{ ...chosen, key: '' }]));
  show(store, chosen);
  // The warning is in the tooltip, which has to be opened first and appears with a delay, hence
  // the awaited query.
  fireEvent.pointerMove(screen.getByText('Анна'));
  await screen.findByText(/нет его закрытого ключа/);
});

// The store starts empty and the choice has no name, so the chip first shows the fallback text.
it('names a certificate of an earlier installation as soon as it is there', () => {
  const store = createAppStore([certificatesSlice]);
  const chosen = { id: 'CRYPTOPRO_MY_AB', hash: 'ab', category: 'MY' } as const;
  show(store, chosen);
  screen.getByText('Сертификат не установлен');
  // `act` applies the rerender before the next query, which does not wait.
  act(
    () =>
      void store.dispatch(certificatesActions.saveUserCerts([{ ...chosen, subjectFriendlyName: 'Анна' }])),
  );
  screen.getByText('Анна');
});
