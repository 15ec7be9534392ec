/*
 * Checks how the contacts state behaves as a whole: tests dispatch actions and thunks to a store
 * that is built anew before each of them, then read the result through selectors or straight from
 * the state. Requests to the backend, the database, the contacts and the address books are mocked.
 * `ofAccount` and `meanwhile` steer what a read of the CardDAV account returns and what happens
 * during it, while `readings` and `put` record calls. Unlike the store, these four belong to the
 * module and `beforeEach` does not reset them, so a value set in one test is still there in the
 * next.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { AddressBookType } from '../../constants/addressBooks';
import type { LocalContact } from '../../types/contacts';
import { applySearch } from '../searchActions';
import { type AppStore, createAppStore } from '../createAppStore';
import { userActions } from '../user/userSlice';
import { findContactWithCertificate } from './certificateContacts';
import { deleteContacts } from './changeContacts';
import { DEFAULT_COLUMNS, readColumns, swapColumns, widthsOf, withWidths } from './columns';
import { isWritable, selectChosenContacts, selectContact, selectSortedContacts } from './contactLists';
import { contactsActions, contactsSlice } from './contactsSlice';
import { editContact, openNewContactTab } from './contactTabs';
import { mergeDuplicates } from './duplicates';
import { reloadCardDavContacts, toEntry } from './loadContacts';
import { saveEditedContact } from './saveContact';
import { treeRows } from './treeRows';

/** What the CardDAV account contains for Майя now. */
let ofAccount: Partial<LocalContact> = {};
/**
 * Number of reads of the CardDAV account. A test that counts sets it to 0 first, because reloads
 * in earlier steps are counted too.
 */
let readings = 0;
/** Called after the database is read, but before the window gets the result. */
let meanwhile = (): unknown => undefined;

/** The server deletes only one of two contacts, and so the request fails. */
vi.mock('../requests/invokeBackend', () => ({
  // Rejects with a list of errors instead of an `Error`, so the cast is needed for the type alone.
  // The deletion test looks for this title in `globalErrors`.
  invokeBackend: () => Promise.reject([{ title: 'Сервер отказал' }] as unknown as Error),
}));
// The answers do not depend on the query. `lastInsertRowid` is the row id that a newly saved
// contact gets, hence the `2.local` in the test of new contacts.
vi.mock('../requests/database', () => ({
  queryDatabase: () => Promise.resolve([{ name: 'id' }, { name: 'name' }]),
  changeDatabase: () => Promise.resolve({ changes: 1, lastInsertRowid: 2 }),
}));
// Keeps the real exports of the module and replaces just the reading of the account.
vi.mock('../requests/contacts', async (original) => ({
  ...(await original<object>()),
  loadCardDavContacts: async () => {
    readings++;
    // Built before `meanwhile` runs, so the result is already outdated if that function changes
    // `ofAccount`. This is how a test gets a slow read with old data.
    const found = [{ id: 1, name: 'Майя', adressBookId: '1', ...ofAccount }];
    const happens = meanwhile;
    // Put back before the call, not after it: the function may start a reload itself, and that
    // inner read would otherwise call it again without end.
    meanwhile = () => undefined;
    await happens();
    return found;
  },
}));
/**
 * Vitest moves `vi.mock` calls to the top of the module, and the factory below uses `put` as soon
 * as it runs. `vi.hoisted` creates it early enough. The other variables are used only inside
 * functions that are called later.
 */
const put = vi.hoisted(() => vi.fn<(id: string, groupId: number) => Promise<void>>());
vi.mock('../requests/addressBooks', async (original) => ({
  ...(await original<object>()),
  requestPutContactIntoGroup: put,
  loadLocalAddressBooks: () => Promise.resolve([]),
  // The merged contact has the row id of Анна and a mobile number that neither duplicate has in
  // the merge test, so the test can tell this result from the contacts it started with.
  requestMergeContacts: () =>
    Promise.resolve({ data: [{ id: 1, name: 'Анна', mobileNumber: [{ value: '112' }] }], errorMsgs: [] }),
}));

const { local, LDAP, cardDav } = AddressBookType;
const aGroup = (id: number, parentId: number, name = `Группа ${id}`) => ({ id, parentId, name, UID: '' });

let store: AppStore;
/**
 * Replaces all contacts of the type. A second call within a test therefore also removes those from
 * `beforeEach` that it does not name.
 */
const save = (type: AddressBookType, ...contacts: LocalContact[]) =>
  store.dispatch(
    contactsActions.saveContacts({ type, contacts: contacts.map((contact) => toEntry(type, contact)) }),
  );
/**
 * First names in the order of the table. The table sorts by full name with the surname first, so
 * the expected lists look unsorted: Борис (Ёлкин) comes before Анна (Яшина).
 */
const listed = () => selectSortedContacts(store.getState()).contacts.map(({ name }) => name);
const search = (text: string) => {
  store.dispatch(applySearch({ route: '/contacts', text }));
  return listed();
};

/** Address book 0 with the groups 1 and 10, and group 2 inside group 1; address book 5; an LDAP directory and two accounts. */
beforeEach(() => {
  store = createAppStore([contactsSlice]);
  // Вера has an unfilled phone mask, whose single digit must not make the search for "7" find her.
  // Ева is in the basket from the start, so lists of other places must leave her out.
  save(
    local,
    { id: 1, name: 'Анна', surname: 'Яшина', organization: 'АО «Север»' },
    { id: 2, name: 'Борис', surname: 'Ёлкин', number: '+7 (812) 555-01-48' },
    { id: 3, name: 'Вера', surname: 'Орлова', number: '+7 (___) ___-__-__' },
    {
      id: 4,
      name: 'Глеб',
      surname: 'Жуков',
      title: 'Инженер',
      cityNumber: '+7 (495) 100-00-00',
      extension: '12',
      mobileNumber: [{ value: '112' }, { value: '8 916 123-45-67' }],
      emailArr: [{ value: 'g@x' }, { value: 'second@x' }],
    },
    { id: 6, name: 'Ева', surname: 'Зимина', isInTheBasket: 1 },
  );
  save(LDAP, { id: 7, name: 'Иван', adressBookId: '1' });
  // The row ids 1 and 2 also occur among the local contacts. The suffix of the id keeps them
  // apart: `1.local` and `1.cardDav`.
  save(cardDav, { id: 1, name: 'Майя', adressBookId: '1' }, { id: 2, name: 'Ника', adressBookId: '2' });
  // Groups 20 and 21 are each other's parent, so code that walks up or down the groups must stop
  // at those it has already met.
  store.dispatch(
    contactsActions.saveLocalGroups({
      localAddressBooks: [
        { id: 0, name: 'Контакты' },
        { id: 5, name: 'Работа' },
      ],
      nestedGroups: {
        1: aGroup(1, 0),
        2: aGroup(2, 1),
        10: aGroup(10, 0),
        20: aGroup(20, 21),
        21: aGroup(21, 20),
      },
      // The group of contact 4 no longer exists.
      groupByContact: { '1.local': 1, '2.local': 2, '3.local': 5, '4.local': 99, '6.local': 1 },
    }),
  );
});

describe('the list', () => {
  it('shows what lies in the chosen place, in the order of the names that it shows', () => {
    const show = (place: Parameters<typeof contactsActions.showContacts>[0]) => {
      store.dispatch(contactsActions.showContacts(place));
      return listed();
    };
    // Book 0 includes its groups at any depth: Борис is in group 2 inside group 1, and Глеб counts
    // as being in book 0 because group 99 does not exist. Вера is in book 5.
    expect(show({ kind: 'book' })).toEqual(['Борис', 'Глеб', 'Анна']);
    expect(show({ kind: 'group', id: 1 })).toEqual(['Борис', 'Анна']);
    // Contacts without a surname are sorted by the name they have, among the surnames of the
    // others: Ёлкин, Жуков, Иван, Майя, Ника, Орлова, Яшина.
    expect(show({ kind: 'all' })).toEqual(['Борис', 'Глеб', 'Иван', 'Майя', 'Ника', 'Вера', 'Анна']);
    expect(show({ kind: 'basket' })).toEqual(['Ева']);
    // In a damaged database, two groups may contain each other.
    expect(show({ kind: 'group', id: 20 })).toEqual([]);
    // Choosing a book also leaves group 20, which was shown until now; otherwise the place would
    // not fit the account.
    store.dispatch(contactsActions.changeAdressBook({ type: cardDav, id: 2 }));
    expect(listed()).toEqual(['Ника']);
  });

  it('goes on showing a contact that its server does not delete, and tells why', async () => {
    // The request fails for both contacts together, while the mocked account still returns Майя
    // and no longer Ника. The list has to follow the account, not the failed request.
    await store.dispatch(deleteContacts(['1.cardDav', '2.cardDav']));
    store.dispatch(contactsActions.showContacts({ kind: 'all' }));
    expect(listed()).toContain('Майя');
    expect(listed()).not.toContain('Ника');
    expect(store.getState().user.globalErrors).toMatchObject([{ title: 'Сервер отказал' }]);
  });

  it('shows what was changed while contacts were being read', async () => {
    // Runs when the read already holds the old name "Майя". The name saved here is newer, so the
    // late result must not overwrite it.
    meanwhile = () => {
      ofAccount = { name: 'Майя Орлова' };
      save(cardDav, { id: 1, adressBookId: '1', ...ofAccount });
    };
    await store.dispatch(reloadCardDavContacts());
    expect(selectContact(store.getState(), '1.cardDav')?.name).toBe('Майя Орлова');

    // A later read may finish first.
    meanwhile = async () => {
      // The inner reload is awaited inside the outer one, so it has to finish while the outer one
      // is still waiting. If it waited for the outer one, neither would ever end. The outer read
      // then arrives last, with the older name.
      ofAccount = { name: 'Майя Белова' };
      await store.dispatch(reloadCardDavContacts());
    };
    await store.dispatch(reloadCardDavContacts());
    expect(selectContact(store.getState(), '1.cardDav')?.name).toBe('Майя Белова');

    // Each downloaded account reloads all contacts. These reloads must not trigger each other again and again.
    readings = 0;
    ofAccount = {};
    await Promise.all(Array.from({ length: 20 }, () => store.dispatch(reloadCardDavContacts())));
    // Twenty reads for the twenty calls and a single further one. If each overlapping reload
    // caused another, the number would go on rising.
    expect(readings).toBe(21);
    expect(selectContact(store.getState(), '1.cardDav')?.name).toBe('Майя');
  });

  it('chooses nobody in the place of a contact that others have deleted', () => {
    store.dispatch(contactsActions.setSelectedContactId('1.cardDav'));
    store.dispatch(contactsActions.setCheckedContactsIds(['1.cardDav', '2.cardDav']));
    // Leaves out contact 1, as a reload does after someone else has deleted it. Its tick and the
    // selection go, the tick of contact 2 stays, and `hasLetGo` records that the selected contact
    // has disappeared.
    save(cardDav, { id: 2, name: 'Ника', adressBookId: '2' });
    expect(store.getState().contacts).toMatchObject({
      selectedContactId: '',
      hasLetGo: true,
      checkedContactsIds: ['2.cardDav'],
    });
  });

  it('renews open forms with what others have changed, beside the certificates that were chosen there', async () => {
    const [old, renewed, own] = ['old', 'new', 'own'].map((hash) => ({ hash }));
    save(cardDav, { id: 1, name: 'Майя', title: 'Стажёр', adressBookId: '1', certificates: [old!] });
    store.dispatch(editContact('1.cardDav'));
    store.dispatch(contactsActions.addContactCertificate({ index: '1.cardDav', certificate: own! }));
    // The form holds `old` from the contact and `own` from the user. After the reload, `old` gives
    // way to `renewed`, because it came from the saved contact, while `own` must survive.
    ofAccount = { title: 'Инженер', certificates: [renewed!] };
    await store.dispatch(reloadCardDavContacts());
    const { contact, certificates } = store.getState().contacts.drafts['1.cardDav']!;
    expect(contact.title).toBe('Инженер');
    expect(certificates).toEqual([renewed, own]);
  });

  it('edits a contact as it is by now, however soon its tab is opened again', () => {
    // The colon belongs to the route of an edit tab, but not to the key of its draft, which is the
    // plain id `2.local`.
    const route = '/editContact/:2.local';
    store.dispatch(editContact('2.local'));
    store.dispatch(userActions.closeTab(route));
    store.dispatch(contactsActions.changeContacts({ '2.local': { title: 'Инженер' } }));
    // The tab is no longer among `userTabs`, so `editContact` makes a new draft from the stored
    // contact, even if the draft of the closed tab still exists.
    store.dispatch(editContact('2.local'));
    expect(store.getState().contacts.drafts['2.local']?.contact.title).toBe('Инженер');
  });

  // Each row holds the group in which the form was begun and the group in which the contact must
  // end up. Group 77 does not exist, so its contact goes to the built-in book 0.
  it.each([
    [1, 1],
    [77, 0],
  ])('saves a contact that was begun in group %s in %s', async (groupId, place) => {
    store.dispatch(openNewContactTab({ groupId }));
    // The store is new, so the only draft is that of the tab just opened. Its key is the index in
    // the route.
    const [key] = Object.keys(store.getState().contacts.drafts);
    const whole = { name: 'Зоя' };
    expect(await store.dispatch(saveEditedContact(`/newContact/${key}`, { whole, changes: whole }))).toBe(
      true,
    );
    // `put` is shared by both rows, so only its last call is compared.
    expect(put).toHaveBeenLastCalledWith('2.local', place);
  });

  it('takes a contact out of the basket that is saved there, though forms were renewed meanwhile', async () => {
    store.dispatch(editContact('2.local'));
    store.dispatch(contactsActions.changeInTheBasketStatus({ ids: ['2.local'], isInTheBasket: true }));
    await store.dispatch(reloadCardDavContacts());
    // Says nothing about the basket: saving itself has to take the contact out, even though the
    // reload has renewed the draft in between.
    const changes = { name: 'Богдан' };
    const isSaved = await store.dispatch(
      saveEditedContact('/editContact/:2.local', { whole: changes, changes }),
    );
    const { name, isInTheBasket } = selectContact(store.getState(), '2.local')!;
    expect([isSaved, name, isInTheBasket]).toEqual([true, 'Богдан', false]);
  });

  it('shows of a directory the people of a unit and of the units in it', () => {
    // The names have 1, 2 and 3 letters, so their lengths serve as distinct ids.
    const place = (name: string, parent: string) => ({ id: name.length, name, parent, adressBookId: '3' });
    // "Отдел 2" begins with the same characters as "Отдел" but is a different unit. The selector
    // compares paths with a slash at the end, so `dc=ru/ou=Отдел 2/` does not start with
    // `dc=ru/ou=Отдел/`, whereas the path of Бюро does.
    save(
      LDAP,
      place('А', 'dc=ru/ou=Отдел'),
      place('Бб', 'dc=ru/ou=Отдел/ou=Бюро'),
      place('Ввв', 'dc=ru/ou=Отдел 2'),
    );
    store.dispatch(contactsActions.changeAdressBook({ type: LDAP, id: 3 }));
    store.dispatch(contactsActions.showContacts({ kind: 'folder', path: 'dc=ru/ou=Отдел' }));
    expect(listed()).toEqual(['А', 'Бб']);

    const update = (path: string) => {
      const ldapFolders = [{ adressBookId: 3, name: 'Отдел', path }];
      store.dispatch(contactsActions.saveLdapAdressBooks({ ldapAdressBooks: [], ldapFolders }));
      return listed();
    };
    // The chosen path is still in the new list of folders, so the place stays.
    expect(update('dc=ru/ou=Отдел')).toEqual(['А', 'Бб']);
    // If the folder no longer exists, the whole directory is shown instead of an empty list.
    expect(update('dc=ru/ou=Отдел 2')).toEqual(['А', 'Бб', 'Ввв']);
  });

  // Words of a name may be incomplete and in any order, and ё equals е, even when written as two
  // characters. Phone numbers are compared by digits: "5550" runs across the hyphen in 555-01-48.
  // A leading 8 and +7 are interchangeable in both directions, as with "8 (812) 555" for a number
  // stored with +7, and "+79161234567" for one stored with 8.
  it.each([
    ['глеб ЖУК', ['Глеб']],
    ['север', ['Анна']],
    ['инженер', ['Глеб']],
    ['яшина АННА', ['Анна']],
    ['Елкин', ['Борис']],
    ['Е\u0308лкин', ['Борис']],
    ['5550', ['Борис']],
    ['7', ['Борис', 'Глеб']],
    ['8 (812) 555', ['Борис']],
    ['9161234567', ['Глеб']],
    ['+79161234567', ['Глеб']],
    ['89161234567', ['Глеб']],
    ['+7 (916) 123-45-67', ['Глеб']],
    ['916 123', ['Глеб']],
    ['+7 (495) 100-00-00 вн. 12', ['Глеб']],
    ['second@x', ['Глеб']],
    ['никто', []],
  ])('finds "%s"', (text, found) => expect(search(text)).toEqual(found));

  it('lets buttons act on what is ticked, else on the selected one, and forgets both with the place', () => {
    const chosen = () => selectChosenContacts(store.getState()).map(({ id }) => id);
    store.dispatch(contactsActions.setSelectedContactId('4.local'));
    expect(chosen()).toEqual(['4.local']);
    store.dispatch(contactsActions.setCheckedContactsIds(['1.local', '2.local']));
    // Ticks outweigh the selected contact 4. The result follows the order of the table, Ёлкин
    // before Яшина, and not the order of ticking.
    expect(chosen()).toEqual(['2.local', '1.local']);
    store.dispatch(contactsActions.changeInTheBasketStatus({ ids: ['2.local'], isInTheBasket: true }));
    expect(chosen()).toEqual(['1.local']);
    // This place is already shown, so the tick stays. The next call goes to a different place and
    // clears it.
    store.dispatch(contactsActions.showContacts({ kind: 'book' }));
    expect(chosen()).toEqual(['1.local']);
    store.dispatch(contactsActions.showContacts({ kind: 'all' }));
    expect(chosen()).toEqual([]);
    store.dispatch(
      userActions.changeSortParams({ index: '/contacts', data: { sortBy: 'name', sortDirection: 'DESC' } }),
    );
    expect(listed()[0]).toBe('Анна');
  });
});

it('sends the contacts of a removed group to the basket, from where they come back into its address book', () => {
  store.dispatch(contactsActions.showContacts({ kind: 'group', id: 2 }));
  // Group 2 is inside group 1 and is removed with it. As it was the place on the screen, the list
  // returns to the whole book.
  store.dispatch(contactsActions.removeAddressBookAndContactsGroup(1));
  const { nestedGroups, groupByContact, place } = store.getState().contacts;
  expect([Object.keys(nestedGroups), place]).toEqual([['10', '20', '21'], { kind: 'book' }]);
  expect(selectContact(store.getState(), '2.local')?.isInTheBasket).toBe(true);
  // Contacts 1 and 2 now belong directly to book 0, which contained group 1. Вера in book 5 is not
  // touched.
  expect(groupByContact).toMatchObject({ '1.local': 0, '2.local': 0, '3.local': 5 });
});

it('keeps choices and finished merges when duplicates are searched for again', () => {
  const group = (email: string, ...ids: number[]) =>
    ids.map((id) => ({ id, email, name: null, surname: null, middleName: null }));
  const { renewDuplicates, changeDuplicatesGroup, saveMergedContacts } = contactsActions;
  const emailArr = [{ value: 'a' }];
  // The search result below still lists Вера under address "a", but her stored contact has a
  // different address by now.
  const corrected = { id: 3, name: 'Вера', emailArr: [{ value: 'new' }] };
  save(local, { id: 1, name: 'Анна', emailArr }, { id: 2, name: 'Борис', emailArr }, corrected);
  const groups = [group('a', 1, 2, 3), group('b', 3, 4), group('c', 5, 6), group('d', 7, 8)];
  store.dispatch(renewDuplicates({ groups, isWhole: true }));
  store.dispatch(changeDuplicatesGroup({ email: 'b', mainId: 4 }));
  store.dispatch(changeDuplicatesGroup({ email: 'c', isSkipped: true }));
  const merged = toEntry(local, { id: 1, name: 'Анна', surname: 'Яшина' });
  store.dispatch(
    saveMergedContacts([{ group: store.getState().contacts.duplicatesGroup[0]!, contact: merged }]),
  );
  expect(selectContact(store.getState(), '2.local')).toBeUndefined();
  // Вера no longer has the shared address, so she is not merged.
  expect(selectContact(store.getState(), '3.local')).toMatchObject({ name: 'Вера' });

  // Now address "b" has one more contact, "d" has none, and "e" is new.
  store.dispatch(renewDuplicates({ groups: [group('b', 3, 4, 9), group('c', 5, 6), group('e', 10, 11)] }));
  // "a" stays because it is merged, and contains two contacts without Вера. "b" keeps the chosen
  // main contact 4, although 3 comes first. "d" was not merged and disappears. "e" is added
  // because the first search was whole, and its main contact is its first one, 10.
  expect(store.getState().contacts.duplicatesGroup).toMatchObject([
    { email: 'a', mergedId: '1.local', contacts: { length: 2 } },
    { email: 'b', mainId: 4, contacts: { length: 3 } },
    { email: 'c', isSkipped: true },
    { email: 'e', mainId: 10 },
  ]);
});

it('leads the open form of a merged contact to the one that was kept, and shows there what another form has saved', async () => {
  const emailArr = [{ value: 'a' }];
  save(local, { id: 1, name: 'Анна', emailArr }, { id: 2, name: 'Аня', emailArr });
  store.dispatch(editContact('2.local'));
  const group = [1, 2].map((id) => ({ id, email: 'a', name: null, surname: null, middleName: null }));
  store.dispatch(contactsActions.renewDuplicates({ groups: [group], isWhole: true }));
  await store.dispatch(mergeDuplicates(['a']));
  const shown = () => store.getState().contacts.drafts['2.local']?.contact;
  // The draft keeps the key of its tab, `2.local`, but now holds the contact `1.local` that was
  // kept.
  expect(shown()).toMatchObject({ id: '1.local', name: 'Анна', mobileNumber: [{ value: '112' }] });

  // Opens a second form for the contact that the first tab shows too. What is saved here must also
  // appear in the first one.
  store.dispatch(editContact('1.local'));
  const changes = { title: 'Инженер' };
  await store.dispatch(saveEditedContact('/editContact/:1.local', { whole: changes, changes }));
  expect(shown()).toMatchObject(changes);
});

it('knows which contacts can be changed here', () => {
  const account = { name: '', serverUrl: '', username: '', password: '', syncFailed: 0 };
  // Account 1 gets `syncOrder` 0 and account 2 gets 1. The latter means download only, which is
  // why `2.cardDav` cannot be edited.
  const accounts = [1, 2].map((id) => ({ ...account, id, syncOrder: (id - 1) as 0 | 1 }));
  store.dispatch(contactsActions.saveCardDavAdressBooks(accounts as never));
  const state = store.getState();
  const ids = ['1.local', '7', '1.cardDav', '2.cardDav'];
  expect(ids.map((id) => isWritable(state.contacts, selectContact(state, id)!))).toEqual([
    true,
    false,
    true,
    false,
  ]);
});

it('opens a tree down to what is searched for, and shows groups that match with all that is in them', () => {
  const { contacts: state } = store.getState();
  // Taken straight from the state, so Ева is included although she is in the basket.
  const contacts = Object.values(state.contacts[local]);
  // Writes a group as its level and name, and a contact as its name alone. Only book 0 counts as
  // opened by the user.
  const rows = (searchString: string) =>
    treeRows(state, { contacts, searchString, isOpen: (id) => id === 0 }).map((row) =>
      'contact' in row ? row.contact.name : `${row.level}${row.group.name}`,
    );
  expect(rows('')).toEqual(['0Контакты', 'Глеб', '1Группа 1', '1Группа 10', '0Работа']);
  // Groups 1 and 2 are closed, but the search opens the path down to Борис and hides everything
  // beside it.
  expect(rows('ёлк')).toEqual(['0Контакты', '1Группа 1', '2Группа 2', 'Борис']);
  // The text also matches "Группа 10". Group 2 does not match, yet is shown with Борис because it
  // lies inside a group that does.
  expect(rows('группа 1')).toEqual([
    '0Контакты',
    '1Группа 1',
    'Анна',
    'Ева',
    '2Группа 2',
    'Борис',
    '1Группа 10',
  ]);
});

it('finds who holds a certificate among those that a search shows', () => {
  const certificate = { hash: 'ab' };
  save(local, { id: 2, name: 'Борис', certificates: [certificate] });
  const holder = (text: string) => store.dispatch(findContactWithCertificate(certificate, text))?.name;
  // The search for Анна does not show Борис, so he is not found although he holds the certificate.
  expect([holder(''), holder('бор'), holder('анна')]).toEqual(['Борис', 'Борис', undefined]);
});

it('keeps the columns as the user has arranged them, and none that the table could not show', () => {
  const [name, email] = DEFAULT_COLUMNS;
  const moved = swapColumns(DEFAULT_COLUMNS, 1, 2);
  expect(moved.slice(0, 2).map(({ dataKey }) => dataKey)).toEqual(['email', 'name']);
  // Widths are rounded, 333.3 to 333, and 10 is raised to just above the minimum of the column.
  expect(widthsOf(withWidths(moved, { email: 333.3, name: 10 }))).toEqual({
    email: 333,
    name: name!.minWidth + 1,
  });
  expect(readColumns(JSON.stringify(moved))).toEqual(moved);
  // Stored by an earlier version with fewer columns.
  const older = readColumns(
    JSON.stringify([
      { ...email, order: 1, width: 1 },
      { ...name, order: 2, checked: false },
    ]),
  );
  // Columns missing from the stored text are appended after the stored ones: "number" becomes the
  // third. A stored width below the minimum is raised to it.
  expect(older).toHaveLength(DEFAULT_COLUMNS.length);
  expect(older!.slice(0, 3)).toMatchObject([
    { dataKey: 'email', order: 1, width: email!.minWidth },
    { dataKey: 'name', checked: false },
    { dataKey: 'number', order: 3 },
  ]);
  // Nothing stored, an empty list, broken JSON and a list without a usable column give `undefined`
  // instead of an error.
  for (const damaged of [undefined, '[]', '{', '[null]']) expect(readColumns(damaged)).toBeUndefined();
});

it('takes a certificate out of its file for one that an earlier version has named alone', async () => {
  const [named, other] = [{ hash: 'a' }, { hash: 'b' }];
  const whole = { ...named, x509: 'MII' };
  save(local, { id: 2, name: 'Борис', certificates: [named, other] });
  store.dispatch(editContact('2.local'));
  // Has the same hash as the entry `named`, so it takes the place of that entry instead of
  // becoming a third one.
  store.dispatch(contactsActions.addContactCertificate({ index: '2.local', certificate: whole }));
  // No field has changed, so the new certificates can come only from the draft.
  await store.dispatch(saveEditedContact('/editContact/:2.local', { whole: {}, changes: {} }));
  expect(selectContact(store.getState(), '2.local')?.certificates).toEqual([whole, other]);
});
