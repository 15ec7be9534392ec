import { expect, it, vi } from 'vitest';
import { AddressBookType } from '../../constants/addressBooks';
import { selectContact } from './contactLists';
import { contactsActions, contactsSlice } from './contactsSlice';
import { loadDirectoryDetails, toEntry } from './loadContacts';
import { createAppStore } from '../createAppStore';

const convert = vi.hoisted(() => vi.fn<() => Promise<unknown>>());
vi.mock('../requests/requestMain', () => ({ requestMain: convert }));
vi.mock('../requests/database', () => ({
  queryDatabase: () => Promise.resolve([{ x509: 'a', type: 'mail', email: 'anna@office.ru', number: '1' }]),
}));

it('shows all that can be read of somebody of whose certificates a directory also tells what are none', async () => {
  const store = createAppStore([contactsSlice]);
  const contact = toEntry(AddressBookType.LDAP, { id: 1, name: 'Анна' });
  const { id } = contact;
  store.dispatch(contactsActions.saveContacts({ type: AddressBookType.LDAP, contacts: [contact] }));
  const errorMsgs = [{ title: 'Не удалось конвертировать сертификат ' }];
  const emailArr = [{ value: 'anna@office.ru' }];
  const shown = () => selectContact(store.getState(), id);

  convert.mockResolvedValue({ data: [], errorMsgs });
  await store.dispatch(loadDirectoryDetails([id]));
  expect(shown()).toMatchObject({ emailArr });
  expect(store.getState().user.globalErrors).toMatchObject(errorMsgs);
  convert.mockResolvedValue({ data: [{ hash: 'a' }], errorMsgs });
  await store.dispatch(loadDirectoryDetails([id]));
  expect(shown()).toMatchObject({ emailArr, certificates: [{ hash: 'a' }] });
});

it('tells of all recipients of a letter at once: each change copies everybody, and lists are made anew', async () => {
  const store = createAppStore([contactsSlice]);
  const people = [1, 2, 3].map((id) => toEntry(AddressBookType.LDAP, { id, name: 'Анна' }));
  store.dispatch(contactsActions.saveContacts({ type: AddressBookType.LDAP, contacts: people }));
  convert.mockResolvedValue({ data: [{ hash: 'a' }], errorMsgs: [] });
  const states = new Set([store.getState().contacts.contacts]);
  store.subscribe(() => states.add(store.getState().contacts.contacts));
  await store.dispatch(loadDirectoryDetails(people.map(({ id }) => id)));
  for (const { id } of people)
    expect(selectContact(store.getState(), id)).toMatchObject({ certificates: [{ hash: 'a' }] });
  expect(states.size).toBe(2);
});
