/*
 * Checks that an address book whose download hangs does not block later refreshes of the others.
 * The mocked backend records each requested id in `asked`, which is emptied before each test, and
 * the mocked loaders resolve without touching the store, so the two directories saved by the test
 * stay in place.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { LdapProfile } from '../../types/contacts';
import { createAppStore } from '../createAppStore';
import { contactsActions, contactsSlice } from './contactsSlice';
import { refreshAddressBooks } from './remoteBooks';

const asked: number[] = [];
beforeEach(() => void (asked.length = 0));

/** The first directory never answers. */
vi.mock('../requests/invokeBackend', () => ({
  invokeBackend: (_: string, { id }: LdapProfile) => {
    asked.push(id);
    return id === 1 ? new Promise(() => {}) : Promise.resolve();
  },
}));
vi.mock('./loadContacts', async (original) => {
  const load = () => () => Promise.resolve();
  const loads = { loadAllAddressBooks: load, reloadLdapBooks: load, reloadLdapContacts: load };
  return { ...(await original<object>()), ...loads };
});

it('asks the other servers again while one is silent', async () => {
  const store = createAppStore([contactsSlice]);
  const ldapAdressBooks = [{ id: 1 }, { id: 2 }] as LdapProfile[];
  store.dispatch(contactsActions.saveLdapAdressBooks({ ldapAdressBooks, ldapFolders: [] }));
  void store.dispatch(refreshAddressBooks());
  // Directory 2 has finished and left the list, while `LDAP/1` stays because its promise never
  // settles. The second refresh therefore skips 1 and asks only 2, giving 1, 2, 2.
  await vi.waitFor(() => expect(store.getState().contacts.refreshing).toEqual(['LDAP/1']));
  void store.dispatch(refreshAddressBooks());
  await vi.waitFor(() => expect(asked).toEqual([1, 2, 2]));
});
