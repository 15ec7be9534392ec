// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { afterEach, expect, it, vi } from 'vitest';
import { previewToMail } from '../../../shared/mailMessages';
import { contactsSlice } from '../../../store/contacts/contactsSlice';
import { createAppStore } from '../../../store/createAppStore';
import { mailAccountsSlice } from '../../../store/mail/accounts/mailAccountsSlice';
import { messagesSlice } from '../../../store/mail/messagesSlice';
import type { StoredPreview } from '../../../types/messagePreview';
import { AppTheme } from '../../theme/AppTheme';
import { MessageView } from './MessageView';

vi.mock('../../../store/requests/invokeBackend', () => ({ invokeBackend: vi.fn(async () => ({})) }));
afterEach(cleanup);

it('asks no more about a letter when another one takes its place', () => {
  vi.stubGlobal('ResizeObserver', class { observe() {} disconnect() {} }); // prettier-ignore
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  const view = (id: number) => (
    <Provider store={store}>
      <AppTheme>
        <MessageView
          letters={previewToMail([
            { id, folderId: 3, accountId: 1, references: [] },
          ] as unknown as StoredPreview[])}
        />
      </AppTheme>
    </Provider>
  );
  const { rerender } = render(view(1));
  fireEvent.click(screen.getByRole('button', { name: 'Ещё' }));
  fireEvent.click(screen.getByRole('menuitem', { name: 'Удалить навсегда' }));
  expect(screen.getByRole('dialog')).toBeTruthy();
  rerender(view(2));
  expect(screen.queryByRole('dialog')).toBeNull();
});
