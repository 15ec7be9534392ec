/*
 * Runs `loadDirectoryDetails` against a real store to check partly failed certificate reads,
 * entries that change during a read, and several contacts at once. Only the two request modules
 * are mocked. Each test puts bare LDAP entries into the store, lets the thunk add the details and
 * reads the result from the state. `convert` is shared and keeps its last result, so a test must
 * set its own before loading.
 */
import { expect, it, vi } from 'vitest';
import { AddressBookType } from '../../constants/addressBooks';
import { selectContact } from './contactLists';
import { contactsActions, contactsSlice } from './contactsSlice';
import { loadDirectoryDetails, toEntry } from './loadContacts';
import { createAppStore } from '../createAppStore';

/**
 * Vitest moves `vi.mock` above the imports, so the mock function has to be created in `vi.hoisted`
 * to exist by then.
 */
const convert = vi.hoisted(() => vi.fn<() => Promise<unknown>>());
vi.mock('../requests/requestMain', () => ({ requestMain: convert }));
vi.mock('../requests/database', () => ({
  // The same row answers every query, so it has fields for certificates, e-mail addresses and
  // phones together.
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

  // The error must not cost the contact its e-mail addresses: `readDetails` saves what it has
  // before a failed certificate read throws.
  convert.mockResolvedValue({ data: [], errorMsgs });
  await store.dispatch(loadDirectoryDetails([id]));
  expect(shown()).toMatchObject({ emailArr });
  expect(store.getState().user.globalErrors).toMatchObject(errorMsgs);
  convert.mockResolvedValue({ data: [{ hash: 'a' }], errorMsgs });
  await store.dispatch(loadDirectoryDetails([id]));
  expect(shown()).toMatchObject({ emailArr, certificates: [{ hash: 'a' }] });
});

it('takes no certificates that somebody had before the directory gave him new ones', async () => {
  const store = createAppStore([contactsSlice]);
  const save = (modifyTimeStamp: string) => {
    const contacts = [1, 2].map((id) => toEntry(AddressBookType.LDAP, { id, name: 'Анна' }));
    const [changed, other] = contacts;
    // Only the first person gets a time stamp. The other has none in both calls, so it counts as
    // unchanged.
    const listed = [{ ...changed!, modifyTimeStamp }, other!];
    store.dispatch(contactsActions.saveContacts({ type: AddressBookType.LDAP, contacts: listed }));
    return contacts.map(({ id }) => id);
  };
  const ids = save('20260101000000Z');
  convert.mockResolvedValue({ data: [{ hash: 'old' }], errorMsgs: [] });
  // Not awaited yet: the thunk notes the time stamps synchronously, so the next `save` falls
  // between that and its final comparison.
  const reading = store.dispatch(loadDirectoryDetails(ids));
  save('20270101000000Z');
  await reading;
  const certificates = ids.map((id) => selectContact(store.getState(), id)?.certificates);
  expect(certificates).toEqual([undefined, [{ hash: 'old' }]]);
});

it('tells of all recipients of a letter at once: each change copies everybody, and lists are made anew', async () => {
  const store = createAppStore([contactsSlice]);
  const people = [1, 2, 3].map((id) => toEntry(AddressBookType.LDAP, { id, name: 'Анна' }));
  store.dispatch(contactsActions.saveContacts({ type: AddressBookType.LDAP, contacts: people }));
  convert.mockResolvedValue({ data: [{ hash: 'a' }], errorMsgs: [] });
  // The set compares by identity, so dispatches that leave the contacts untouched add nothing.
  const states = new Set([store.getState().contacts.contacts]);
  store.subscribe(() => states.add(store.getState().contacts.contacts));
  await store.dispatch(loadDirectoryDetails(people.map(({ id }) => id)));
  for (const { id } of people)
    expect(selectContact(store.getState(), id)).toMatchObject({ certificates: [{ hash: 'a' }] });
  // The state before plus one change for all three people; a change for each would give 4.
  expect(states.size).toBe(2);
});
