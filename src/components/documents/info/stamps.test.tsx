// @vitest-environment jsdom
import { ThemeProvider } from '@mui/material/styles';
import { render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { expect, it } from 'vitest';
import { createAppStore } from '../../../store/createAppStore';
import type { TSPProps } from '../../../types/signatures';
import { theme } from '../../theme/theme';
import { SignatureDetails } from './SignatureDetails';

it('tells what speaks against a time stamp or its service from what nobody knows', () => {
  const reason = 'Корневого сертификата «Свой УЦ» нет среди доверенных';
  const stamp = { Type: 2, StampIsValid: true, TSACertIsValid: true } as TSPProps;
  // The stamp's own check has passed, but its service certificate is invalid for a stated reason.
  // That counts against the stamp, so its row must read «Недействителен» and quote the reason.
  const homeMade = { ...stamp, Type: 1, TSACertIsValid: false, TSACertificate: { reason } };
  // The spread replaces `TSACertificate` as a whole, so the reason is gone, and `isUnproven` turns
  // the same `TSACertIsValid: false` into «Не проверен».
  const silent = { ...homeMade, TSACertificate: { isUnproven: true } };
  render(
    <ThemeProvider theme={theme}>
      <Provider store={createAppStore([])}>
        <SignatureDetails sign={{ isValidSign: true, timestamps: [stamp, homeMade, silent] }} />
      </Provider>
    </ThemeProvider>,
  );
  // `textContent` joins the name, the verdict and the reason without spaces.
  expect(screen.getAllByRole('button', { name: /^Штамп/ }).map(({ textContent }) => textContent)).toEqual([
    'Штамп времени на подписьДействителен',
    `Штамп времени на данныеНедействителен${reason}`,
    'Штамп времени на данныеНе проверен',
  ]);
});
