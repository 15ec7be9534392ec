// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { it } from 'vitest';
import { certificatesActions, certificatesSlice } from '../../../store/certificates/certificatesSlice';
import { createAppStore } from '../../../store/createAppStore';
import { theme } from '../../theme/theme';
import { CertificateChip } from './CertificateChip';

it('says before a run that the key of a chosen signer has gone', async () => {
  const store = createAppStore([certificatesSlice]);
  const chosen = { hash: 'a', key: 'ключ', status: true, subjectFriendlyName: 'Анна' };
  store.dispatch(certificatesActions.saveUserCerts([{ ...chosen, key: '' }]));
  render(
    <ThemeProvider theme={theme}>
      <Provider store={store}>
        <CertificateChip certificate={chosen} remove={undefined} />
      </Provider>
    </ThemeProvider>,
  );
  fireEvent.mouseOver(screen.getByText('Анна'));
  await screen.findByText(/нет его закрытого ключа/);
});
