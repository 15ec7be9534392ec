/*
 * Keeps the state of the contacts area: contacts by source and id, groups, the place on the
 * screen, the selection, drafts of open forms and groups of duplicates. Reducers that change
 * contacts read them as plain objects from before the action, build new maps and assign the result
 * in one step. Those that take contacts off the list then call `deselect`, while a change of place
 * goes through `show`, which clears the whole selection. Changed contacts must be new objects,
 * never altered ones, because the search in `contactLists.ts` caches texts by contact object.
 */
import { createSlice, type Draft, original } from '@reduxjs/toolkit';
import { AddressBookType } from '../../constants/addressBooks';
import { addCertificates, withoutCertificates } from '../../shared/certificates/certificateLists';
import { contactId, contactRowId, contactType } from '../../shared/contacts/contactIds';
import type { DuplicateContactsGroup } from '../../types/contacts';
import type { PkiItem } from '../../types/pkiItem';
import { deleteTabData } from '../deleteTabData';
import { reducerOf as by } from '../reducerOf';
import { applySearch } from '../searchActions';
import { setterOf } from '../setterOf';
import {
  type AddressBook,
  BUILT_IN_BOOK,
  type ContactDraft,
  type ContactEntry,
  type ContactsPlace,
  type ContactsState,
  type Duplicates,
  initialContactsState,
} from './contactsState';
import { addressBookOfGroup, groupsWithin } from './groupTree';

type State = ContactsState;

interface DraftCertificate {
  /** The key of the tab. */
  readonly index: string;
  readonly certificate: PkiItem;
}

const set = setterOf<State>();
/**
 * Makes a reducer that stores several fields from one payload. Groups and the assignment of
 * contacts to them thus change in a single action, and no selector sees new groups with old
 * assignments.
 */
const setAll = <Key extends keyof State>(...keys: readonly Key[]) =>
  by((state: State, values: Pick<State, Key>) => {
    for (const key of keys) state[key] = values[key];
  });

/**
 * For cases where the user turns to another list. `hasLetGo` becomes false here, whereas
 * `deselect` sets it to true when the selected contact itself has gone.
 */
function clearSelection(state: State): void {
  state.selectedContactId = '';
  state.hasLetGo = false;
  state.checkedContactsIds = [];
}

function show(state: State, place: ContactsPlace): void {
  state.place = place;
  clearSelection(state);
}

/**
 * A group or folder belongs to the book chosen before, so the place has to go back to the whole
 * book as well.
 */
function chooseBook(state: State, book: AddressBook): void {
  state.choosedAdressBook = book;
  show(state, { kind: 'book' });
}

/** The contacts before the current action. `original` avoids Immer's proxies, which are slow for many thousands of contacts. */
const contactsBefore = (state: State): State['contacts'] =>
  (original(state as Draft<State>) as State).contacts;

type Changes = Readonly<Record<string, Partial<ContactEntry>>>;

/** Applies changes to contacts, by their ids. Ids of contacts that no longer exist are skipped. */
function change(state: State, changes: Changes): void {
  const ids = Object.keys(changes);
  // These are the contacts from before the action, so a second call within the same reducer would
  // lose the changes of the first. The copy is shallow: maps of sources without changes stay the
  // same objects.
  const contacts = { ...contactsBefore(state) };
  // Goes through the sources, not the ids, so that the large map of a source is copied once
  // however many of its contacts change. For `1.local`, `2.local` and `1.cardDav` that makes two
  // copies.
  for (const type of new Set(ids.map(contactType))) {
    const changed = ids.flatMap((id) => {
      const contact = contactType(id) === type && contacts[type][id];
      return contact ? [[id, { ...contact, ...changes[id] }] as const] : [];
    });
    contacts[type] = { ...contacts[type], ...Object.fromEntries(changed) };
  }
  state.contacts = contacts;
}

function changeBasket(state: State, ids: readonly string[], isInTheBasket: boolean): void {
  change(state, Object.fromEntries(ids.map((id) => [id, { isInTheBasket }])));
}

/** Unticks and deselects contacts that are no longer in the list. */
function deselect(state: State, ids: readonly string[]): void {
  const gone = new Set(ids);
  state.checkedContactsIds = state.checkedContactsIds.filter((id) => !gone.has(id));
  // If a different contact is selected, both it and `hasLetGo` stay as they are.
  if (!gone.has(state.selectedContactId)) return;
  state.selectedContactId = '';
  state.hasLetGo = true;
}

/**
 * False for a contact that no longer exists, is in the basket or has no list of addresses. The
 * address must be exactly equal, including upper and lower case.
 */
const hasAddress = (contact: ContactEntry | undefined, email: string): boolean =>
  !contact?.isInTheBasket && (contact?.emailArr?.some(({ value }) => value === email) ?? false);

/**
 * Returns a list of one or none, so that `flatMap` drops empty groups. The first contact supplies
 * the address and is the main one until the user chooses another.
 */
const toDuplicates = (contacts: DuplicateContactsGroup): readonly Duplicates[] => {
  const [first] = contacts;
  return first ? [{ email: first.email, contacts, mainId: first.id }] : [];
};

/**
 * `reducerPath` is the key in the root state, from which the selectors read `contacts`. `name`
 * only prefixes the action types.
 */
export const contactsSlice = createSlice({
  name: 'contactsSlice',
  reducerPath: 'contacts',
  initialState: initialContactsState,
  reducers: {
    setContactsLoading: set('isContactsLoading'),
    setRefreshing: set('refreshing'),
    /** Replaces all contacts of one source. */
    saveContacts: by(
      (
        state: State,
        { type, contacts }: { readonly type: AddressBookType; readonly contacts: readonly ContactEntry[] },
      ) => {
        // Whatever is not in the list is removed from this source, so an empty list empties it. If
        // an id occurs twice, the last contact wins.
        const saved = Object.fromEntries(contacts.map((one) => [one.id, one]));
        const before = contactsBefore(state);
        state.contacts = { ...before, [type]: saved };
        // Contacts that were deleted, for example on the server, must not stay ticked or selected.
        deselect(
          state,
          Object.keys(before[type]).filter((id) => !saved[id]),
        );
      },
    ),
    saveContact: by((state: State, contact: ContactEntry) => {
      const { id, type } = contact;
      const before = contactsBefore(state);
      // Adds the contact or replaces it entirely; fields of the old one are not merged in. Use
      // `changeContacts` for single fields.
      state.contacts = { ...before, [type]: { ...before[type], [id]: contact } };
    }),
    /** Changes several contacts in one action, because each action copies the list of all contacts. */
    changeContacts: by(change),
    changeInTheBasketStatus: by(
      (
        state: State,
        { ids, isInTheBasket }: { readonly ids: readonly string[]; readonly isInTheBasket: boolean },
      ) => {
        changeBasket(state, ids, isInTheBasket);
        // Needed in both directions: a deleted contact leaves the ordinary lists, and a restored
        // one leaves the basket.
        deselect(state, ids);
      },
    ),
    deleteContacts: by((state: State, ids: readonly string[]) => {
      const gone = new Set(ids);
      // Goes through every source, so the ids may be of different types.
      const contacts = Object.entries(contactsBefore(state)).map(([type, all]) => [
        type,
        Object.fromEntries(Object.entries(all).filter(([id]) => !gone.has(id))),
      ]);
      state.contacts = Object.fromEntries(contacts) as State['contacts'];
      deselect(state, ids);
    }),

    saveLocalGroups: setAll('localAddressBooks', 'nestedGroups', 'groupByContact'),
    moveInGroupContacts: by(
      (state: State, { ids, groupId }: { readonly ids: readonly string[]; readonly groupId: number }) => {
        const moved = Object.fromEntries(ids.map((id) => [id, groupId]));
        state.groupByContact = { ...state.groupByContact, ...moved };
      },
    ),
    /**
     * Removes an address book or group with its subgroups, and marks the contacts as deleted (`isInTheBasket`). Restored contacts
     * are directly in the address book of the group, or in the built-in one if the whole address book was removed.
     */
    removeAddressBookAndContactsGroup: by((state: State, id: number) => {
      const { nestedGroups, groupByContact, choosedAdressBook } = state;
      // Contains `id` itself and everything below it. This and the next line need `nestedGroups`
      // as it was before the removal.
      const gone = groupsWithin(id, nestedGroups);
      const book = addressBookOfGroup(id, nestedGroups);
      const inside = Object.keys(groupByContact).filter((contact) => gone.has(groupByContact[contact]!));
      changeBasket(state, inside, true);
      // For group 1 in book 0, `book` is 0 and the contacts go there. For address book 5, `book`
      // is 5 itself, which is about to disappear, so they go to 0.
      state.groupByContact = {
        ...groupByContact,
        ...Object.fromEntries(inside.map((contact) => [contact, book === id ? 0 : book])),
      };
      // Keys of an object are strings, while `gone` contains numbers; without `Number` no group
      // would be removed.
      state.nestedGroups = Object.fromEntries(
        Object.entries(nestedGroups).filter(([group]) => !gone.has(Number(group))),
      );
      state.localAddressBooks = state.localAddressBooks.filter((one) => one.id !== id);
      // The type matters, because a directory or account may have the same number as a local book.
      const isChosen = choosedAdressBook.type === AddressBookType.local && choosedAdressBook.id === id;
      // Three cases: the chosen book is gone, so the built-in one is chosen; the shown group is
      // gone, so its book is shown; or the place remains, and only the contacts that went to the
      // basket lose their ticks and selection.
      if (isChosen) chooseBook(state, BUILT_IN_BOOK);
      else if (state.place.kind === 'group' && gone.has(state.place.id)) show(state, { kind: 'book' });
      else deselect(state, inside);
    }),

    saveLdapAdressBooks: by(
      (state: State, { ldapAdressBooks, ldapFolders }: Pick<State, 'ldapAdressBooks' | 'ldapFolders'>) => {
        state.ldapAdressBooks = ldapAdressBooks;
        state.ldapFolders = ldapFolders;
        const { place, choosedAdressBook } = state;
        // Other places do not depend on the folders, so an update leaves the selection there
        // alone.
        if (place.kind !== 'folder') return;
        // The folder on the screen may no longer exist in the directory, or be outside the new search base.
        const isThere = ldapFolders.some(
          ({ adressBookId, path }) => adressBookId === choosedAdressBook.id && path === place.path,
        );
        if (!isThere) show(state, { kind: 'book' });
      },
    ),
    saveCardDavAdressBooks: set('cardDavAdressBooks'),
    /** Removes an LDAP directory or CardDAV account with its contacts. */
    removeRemoteBook: by((state: State, book: AddressBook) => {
      const { contacts, cardDavAdressBooks, ldapAdressBooks, ldapFolders } = original(
        state as Draft<State>,
      ) as State;
      const isOther = ({ id }: { readonly id: number }): boolean => id !== book.id;
      // Contacts may hold the number of their book as text, such as "2", while books have the
      // number 2. A contact without that field gives `NaN`, which equals no id, and so stays.
      const others = Object.entries(contacts[book.type]).filter(
        ([, { adressBookId }]) => Number(adressBookId) !== book.id,
      );
      state.contacts = { ...contacts, [book.type]: Object.fromEntries(others) };
      if (book.type === AddressBookType.cardDav)
        state.cardDavAdressBooks = cardDavAdressBooks.filter(isOther);
      else {
        state.ldapAdressBooks = ldapAdressBooks.filter(isOther);
        state.ldapFolders = ldapFolders.filter(({ adressBookId }) => adressBookId !== book.id);
      }
    }),
    updateSyncFailedStatus: by(
      (
        state: State,
        { fails, successes }: { readonly fails: readonly number[]; readonly successes: readonly number[] },
      ) => {
        // A failure takes precedence if an id is in both lists. Directories in neither list keep
        // their status.
        state.ldapAdressBooks = state.ldapAdressBooks.map((book) =>
          fails.includes(book.id)
            ? { ...book, syncFailed: 1 }
            : successes.includes(book.id)
              ? { ...book, syncFailed: 0 }
              : book,
        );
      },
    ),

    changeAdressBook: by(chooseBook),
    /** Lists the contacts of a place. Does nothing if they are already listed, so that the selection stays. */
    showContacts: by((state: State, place: ContactsPlace) => {
      // Callers pass a new object each time, so the places are compared by content and not by
      // identity.
      if (JSON.stringify(place) !== JSON.stringify(state.place)) show(state, place);
    }),
    setSelectedContactId: set('selectedContactId'),
    setCheckedContactsIds: set('checkedContactsIds'),

    /** Changes the draft of a tab, or creates it. */
    changeContactDraft: by(
      (state: State, { index, ...changes }: { readonly index: string } & Partial<ContactDraft>) => {
        // The defaults let a form begin with any part of a draft. The merge below is shallow: a
        // given `contact` replaces the whole former one, while fields that are not given stay.
        const begun = state.drafts[index] ?? { contact: {}, certificates: [], groupId: 0 };
        state.drafts[index] = { ...begun, ...changes };
      },
    ),

    addContactCertificate: by((state: State, { index, certificate }: DraftCertificate) => {
      const draft = state.drafts[index];
      // Without a draft there is no form to add to, and none is created.
      if (draft)
        state.drafts[index] = { ...draft, certificates: addCertificates(draft.certificates, [certificate]) };
    }),
    removeContactCertificate: by((state: State, { index, certificate }: DraftCertificate) => {
      const draft = state.drafts[index];
      if (draft)
        state.drafts[index] = {
          ...draft,
          certificates: withoutCertificates(draft.certificates, [certificate]),
        };
    }),

    /** Opens the import dialog for a file. `undefined` closes it. */
    setImportedFile: set('importedFile'),

    setBoundCertificate: set('boundCertificate'),

    /** Shows the duplicates that were found during an import. */
    setDuplicatesGroup: by((state: State, groups: readonly DuplicateContactsGroup[]) => {
      state.duplicatesGroup = groups.flatMap(toDuplicates);
      // An import finds only some of the duplicates. While this is false, `renewDuplicates`
      // updates the listed groups but adds no new addresses.
      state.hasAllDuplicates = false;
    }),
    /**
     * Updates the groups of duplicates after a new search. The user's choices stay, and so do merged groups whose address has no
     * new duplicates.
     */
    renewDuplicates: by(
      (
        state: State,
        {
          groups,
          isWhole,
        }: { readonly groups: readonly DuplicateContactsGroup[]; readonly isWhole?: boolean },
      ) => {
        // Stays true once a whole search was shown, so later calls may leave out `isWhole`.
        state.hasAllDuplicates ||= isWhole === true;
        const found = new Map(groups.flatMap(toDuplicates).map((one) => [one.email, one]));
        const known = state.duplicatesGroup.flatMap((one) => {
          const now = found.get(one.email);
          // What is left in `found` after the loop are the addresses that were not listed before.
          found.delete(one.email);
          // New duplicates of a merged address begin a fresh group without the old result. Without
          // new ones, a merged group stays and an unmerged one is dropped.
          if (one.mergedId || !now) return now ?? (one.mergedId ? one : []);
          const isMainThere = now.contacts.some(({ id }) => id === one.mainId);
          // With the main contact 4, a new result of 3, 4 and 9 keeps 4. If 4 were missing, the
          // first contact, 3, would become the main one.
          return { ...one, contacts: now.contacts, mainId: isMainThere ? one.mainId : now.mainId };
        });
        state.duplicatesGroup = state.hasAllDuplicates ? [...known, ...found.values()] : known;
      },
    ),
    /**
     * Replaces the contacts of each group by the merged contact. Contacts without the shared e-mail address stay, because they
     * were not merged.
     */
    saveMergedContacts: by(
      (state: State, merged: readonly { readonly group: Duplicates; readonly contact: ContactEntry }[]) => {
        const before = contactsBefore(state);
        const contacts = { ...before[AddressBookType.local] };
        const results = new Map(
          merged.map(({ group, contact }) => {
            // Checks the contacts as stored now, because an address may have been corrected since
            // the search. All groups are checked before anything is deleted below.
            const joined = group.contacts.filter(({ id }) =>
              hasAddress(contacts[contactId(AddressBookType.local, id)], group.email),
            );
            return [group.email, { contact, joined }] as const;
          }),
        );
        const gone = [...results.values()].flatMap(({ joined }) =>
          joined.map(({ id }) => contactId(AddressBookType.local, id)),
        );
        for (const id of gone) delete contacts[id];
        // Must follow the deletion: the merged contact may have the id of one of the duplicates
        // and would otherwise be deleted again.
        for (const { contact } of results.values()) contacts[contact.id] = contact;
        state.contacts = { ...before, [AddressBookType.local]: contacts };
        // The contact that was kept still exists under its id, so its tick or selection stays.
        deselect(
          state,
          gone.filter((id) => !contacts[id]),
        );
        state.duplicatesGroup = state.duplicatesGroup.map((one) => {
          const result = results.get(one.email);
          if (!result) return one;
          const { id } = result.contact;
          // `mainId` is the row number and `mergedId` the full id: 1 and `1.local`. A group with
          // `mergedId` counts as finished in `renewDuplicates`.
          return { ...one, contacts: result.joined, mainId: contactRowId(id), mergedId: id };
        });
      },
    ),
    changeDuplicatesGroup: by(
      (state: State, { email, ...changes }: Pick<Duplicates, 'email'> & Partial<Duplicates>) => {
        state.duplicatesGroup = state.duplicatesGroup.map((one) =>
          one.email === email ? { ...one, ...changes } : one,
        );
      },
    ),
    setMergeRun: set('mergeRun'),

    setColumnSettings: set('columnsSettings'),
    setShowRightPanel: set('showRightPanel'),
    setWidthRightPanel: set('widthRightPanel'),
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, (state, { payload: { route, index } }) => {
        if (route === 'contacts') clearSelection(state);
        // For both kinds of form, the index of the tab is the key of its draft.
        if (route === 'newContact' || route === 'editContact') delete state.drafts[index];
        if (route === 'searchDuplicates') {
          state.duplicatesGroup = [];
          state.hasAllDuplicates = false;
        }
      })
      .addCase(applySearch, (state, { payload: { route } }) => {
        // The new list may lack the contacts that were ticked or selected. Searches on other
        // routes do not concern this selection.
        if (route === '/contacts') clearSelection(state);
      }),
});

export const contactsActions = contactsSlice.actions;
