// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { expect, it } from 'vitest';
import { createAppStore } from '../../../store/createAppStore';
import { documentsActions, documentsSlice } from '../../../store/documents/documentsSlice';
import { openSignTab } from '../../../store/documents/openTabs';
import { signProfilesActions, signProfilesSlice } from '../../../store/signProfiles/signProfilesSlice';
import { webApiSlice } from '../../../store/webApi/webApiSlice';
import { TabPlace } from '../../shell/tabPlace';
import { AppTheme } from '../../theme/AppTheme';
import { OperationsRow } from './OperationsRow';

// Covers both sides of the rule: recipients that are still chosen survive switching encryption off
// and on, and an empty list is refilled from the profile named by the tab.
it('gives a tab the recipients of its own profile again, when none is left', () => {
  const store = createAppStore([documentsSlice, signProfilesSlice, webApiSlice]);
  // Each profile has one certificate with its own hash, so the final check would expose a refill
  // from the wrong profile.
  const profile = (id: number, hash: string) => ({ id, selectedCertificatesOfEncryption: [{ hash }] });
  store.dispatch(signProfilesActions.saveAllProfiles({ 1: profile(1, 'default'), 2: profile(2, 'own') }));
  // The profile is given as the string '2', which finds the numeric key 2, because object keys are
  // strings in JavaScript.
  const settings = { signProfile: '2', encryptCertificates: [{ hash: 'chosen' }] };
  const index = store.dispatch(openSignTab({ like: { settings, operations: { encrypt: true } } }));
  render(
    <Provider store={store}>
      <AppTheme>
        <TabPlace value={index}>
          <OperationsRow areSettingsOpen={false} toggleSettings={() => {}} />
        </TabPlace>
      </AppTheme>
    </Provider>,
  );
  // Encryption starts switched on, so the first click turns it off and the second on again. The
  // state ends as it began, which allows a second call.
  const switchTwice = () => {
    for (const _ of [1, 2]) fireEvent.click(screen.getByRole('switch', { name: 'Зашифровать' }));
    return store.getState().documents.processProps[index]!.encryptCertificates!.map(({ hash }) => hash);
  };
  expect(switchTwice()).toEqual(['chosen']);
  // Empties the list while encryption stays on; the refill happens only at the next click that
  // switches it off.
  store.dispatch(documentsActions.changeEncryptCertificates({ index, removeAll: true }));
  expect(switchTwice()).toEqual(['own']);
});
