// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AddressBookType } from '../../../constants/addressBooks';
import { FolderFlag, FolderSubtype } from '../../../constants/mailFlags';
import { previewToMail } from '../../../shared/mail/mailMessages';
import { contactsSlice } from '../../../store/contacts/contactsSlice';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { type AppStore, createAppStore } from '../../../store/createAppStore';
import { mailAccountsSlice } from '../../../store/mail/accounts/mailAccountsSlice';
import { messagesActions, messagesSlice } from '../../../store/mail/messagesSlice';
import type { MailFolderEntry } from '../../../store/mail/messagesState';
import type { StoredPreview } from '../../../types/messagePreview';
import { AppTheme } from '../../theme/AppTheme';
import { MessageView } from './MessageView';

// Vitest moves this call above the imports, so the store's modules already get the mock. Each
// request then resolves to an empty object.
vi.mock('../../../store/requests/invokeBackend', () => ({ invokeBackend: vi.fn(async () => ({})) }));
// Without this, `screen` would also find the buttons and dialogs left by earlier tests.
afterEach(cleanup);

/**
 * The store is passed in, so that a test can fill it first and can swap the letter with `rerender`
 * in the same tree. Fields of `row` replace the defaults.
 */
const view = (store: AppStore, row: object) => (
  <Provider store={store}>
    <AppTheme>
      <MessageView
        letters={previewToMail([
          { folderId: 3, accountId: 1, references: [], ...row },
        ] as unknown as StoredPreview[])}
      />
    </AppTheme>
  </Provider>
);

// jsdom has no `ResizeObserver`, so creating one would throw. This stub never reports a size.
beforeEach(() => {
  vi.stubGlobal('ResizeObserver', class { observe() {} disconnect() {} }); // prettier-ignore
});

// Guards the `key` with the letter's id on `MessageActions`. Without it, the hook would keep its
// `asked` state, and the dialog opened for letter 1 would go on to delete letter 2.
it('asks no more about a letter when another one takes its place', () => {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  const { rerender } = render(view(store, { id: 1 }));
  fireEvent.click(screen.getByRole('button', { name: 'Ещё' }));
  // The store holds no folders, hence no trash, so the item deletes for ever and asks first.
  fireEvent.click(screen.getByRole('menuitem', { name: 'Удалить навсегда' }));
  expect(screen.getByRole('dialog')).toBeTruthy();
  rerender(view(store, { id: 2 }));
  expect(screen.queryByRole('dialog')).toBeNull();
});

// In both cases the letter is in folder 3 and the account has a trash folder, so only the folder
// chosen in the list can change the text of the item.
it.each([
  ['Удалить письмо', 'a folder', { id: 3 }],
  ['Удалить навсегда', 'the saved letters', { id: 0, subtype: FolderSubtype.localMail }],
])('offers as the list does: "%s" for a letter of this device alone in %s', (name, _, folder) => {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  const trash = { id: 4, flags: FolderFlag.FolderFlagTrash, parsedFlags: { Trash: true } } as MailFolderEntry;
  store.dispatch(messagesActions.setFolders({ profileId: 1, foldersToSet: [trash] }));
  store.dispatch(messagesActions.chooseFolder(folder));
  render(view(store, { id: 1, localMessage: 1 }));
  fireEvent.click(screen.getByRole('button', { name: 'Ещё' }));
  expect(screen.getByRole('menuitem', { name })).toBeTruthy();
});

// Two contacts have the same address, so the address alone cannot tell who has written; the name
// in the letter has to decide.
it('draws whoever has written as the list does, also when he shares his address', () => {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  const type = AddressBookType.local;
  const email = 'info@firm.ru';
  const contacts = [
    { id: 1, name: 'Мария', surname: 'Семёнова', email, type },
    { id: 2, name: 'Олег', surname: 'Громов', email, type },
  ] as unknown as ContactEntry[];
  store.dispatch(contactsSlice.actions.saveContacts({ type, contacts }));
  render(view(store, { id: 1, from: 'Олег Громов <info@firm.ru>' }));
  // Initials of the second contact. Taking the first one with this address would give those of
  // Мария Семёнова.
  expect(screen.getByText('ОГ')).toBeTruthy();
  expect(screen.queryByText(email)).toBeNull();
});

// The name in `from` is free text, so without a matching contact the reader has to see the address
// itself.
it('shows the address of a sender who is no contact, whatever the letter calls him', () => {
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice]);
  render(view(store, { id: 1, from: 'Олег Громов <mallory@evil.ru>' }));
  expect(screen.getByText('mallory@evil.ru')).toBeTruthy();
});
