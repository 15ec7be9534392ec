/*
 * Draws the side bar of contacts from the chosen address book: its groups as a tree if it is
 * local, or its folders if it comes from LDAP. A click on an entry stores a new place, and the
 * same place decides which entry is marked as selected. Local state holds the expanded groups and
 * what the dialogs work on. Menus set a task or a group to delete, the dialogs open on it, and
 * after a group is saved openTo expands the tree down to it.
 */
import { FileInput, Folder, FolderPlus, Trash2, UserPlus, Users } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { AddressBookType } from '../../../constants/addressBooks';
import { selectShownGroup } from '../../../store/contacts/contactLists';
import { contactsActions } from '../../../store/contacts/contactsSlice';
import type { ContactsPlace, NestedGroup } from '../../../store/contacts/contactsState';
import { openNewContactTab } from '../../../store/contacts/contactTabs';
import { childGroupsOf, pathAbove } from '../../../store/contacts/groupTree';
import type { BookTask } from '../../../store/contacts/saveBookOrGroup';
import { selectBookName } from '../../../store/contacts/addressBooks';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { ActionMenu } from '../../common/actions/ActionMenu';
import { SideBarListItem } from '../../common/panels/SideBarListItem';
import { BookGroupDialog } from '../books/BookGroupDialog';
import { BOOK_ICONS } from '../books/bookIcons';
import { DeleteGroupDialog } from './DeleteGroupDialog';
import { GroupContextMenu } from './GroupContextMenu';

/** Sorts each unit of a directory after the unit that contains it. */
const byPath = (a: { readonly path: string }, b: { readonly path: string }): number =>
  a.path.localeCompare(b.path, 'ru');

/** Unescapes slashes in names. They are escaped because "/" separates the units in the paths of a directory. */
const readable = (text: string): string => text.replaceAll('\\2F', '/');

/** Here, the user selects the group or folder that the list shows, and creates contacts and groups. */
export function ContactsSideBar() {
  const dispatch = useAppDispatch();
  const { choosedAdressBook, localAddressBooks, nestedGroups, ldapFolders, place } = useAppSelector(
    ({ contacts }) => contacts,
  );
  const bookName = useAppSelector(selectBookName);
  const shownGroup = useAppSelector(selectShownGroup);
  // The element beside which the menu for creating things opens; null while it is closed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // The group being created or edited, which BookGroupDialog works on. Both the menu below and the
  // menus of the groups set it.
  const [task, setTask] = useState<BookTask>();
  const [doomed, setDoomed] = useState<NestedGroup>();
  /** Groups that are no longer in their initial state, in which only the address book is expanded. */
  const [toggled, setToggled] = useState<ReadonlySet<number>>(new Set());

  // Starts with a capital letter because JSX would take a lower-case name for an HTML tag.
  const BookIcon = BOOK_ICONS[choosedAdressBook.type];
  const isLocal = choosedAdressBook.type === AddressBookType.local;
  const show = (next: ContactsPlace): void => void dispatch(contactsActions.showContacts(next));
  const beginsOpen = (id: number): boolean => id === choosedAdressBook.id;
  // Differs from the initial state exactly when the id is in toggled. With book 5 and an empty
  // set, 5 is open and its group 7 is closed; with both ids in the set, 5 is closed and 7 is open.
  const isOpen = (id: number): boolean => beginsOpen(id) !== toggled.has(id);
  const toggle = (id: number): void => {
    // Works on a copy, because React skips the update if it gets the same Set object again.
    const next = new Set(toggled);
    // Set.delete returns false when the id was absent, and only then is it added. So each call
    // flips the state of one id.
    if (!next.delete(id)) next.add(id);
    setToggled(next);
  };
  /** Expands all parents of a group that was created or edited, or else the user might not see it. */
  const openTo = (parentId: number): void =>
    setToggled((before) => {
      // Ids to open leave the set if they begin open and join it if they do not; the rest keep
      // their state. Say book 5 was collapsed, so the set is {5}, and a group is saved in group 7
      // of that book. If the path above 7 is 5, then 5 is removed and 7 is added, and both are
      // open.
      const open = new Set([parentId, ...pathAbove(parentId, nestedGroups)]);
      return new Set([
        ...[...before].filter((id) => !open.has(id)),
        ...[...open].filter((id) => !beginsOpen(id)),
      ]);
    });
  // Entries without child groups pass undefined as isExpanded, instead of true or false.
  const hasGroups = (id: number): boolean => childGroupsOf(id, nestedGroups).length > 0;

  // Walks the tree depth first and returns a flat list, in which each group is followed by its
  // open descendants one level deeper. A closed parent gives an empty list, so nothing below it is
  // drawn, but its descendants stay in toggled and reappear as they were.
  const groupsIn = (parentId: number, level: number): readonly ReactNode[] =>
    isOpen(parentId)
      ? childGroupsOf(parentId, nestedGroups).flatMap((group) => [
          <SideBarListItem
            key={group.id}
            title={group.name}
            icon={<Folder />}
            level={level}
            selected={place.kind === 'group' && place.id === group.id}
            isExpanded={hasGroups(group.id) ? isOpen(group.id) : undefined}
            onToggle={() => toggle(group.id)}
            clickAction={() => show({ kind: 'group', id: group.id })}
            clearIcon={
              <GroupContextMenu
                id={group.id}
                name={group.name}
                group={group}
                begin={setTask}
                remove={setDoomed}
              />
            }
          />,
          ...groupsIn(group.id, level + 1),
        ])
      : [];
  // Sorting in place does not touch the store here, because filter has already made a new array.
  const folders =
    choosedAdressBook.type === AddressBookType.LDAP
      ? ldapFolders.filter(({ adressBookId }) => adressBookId === choosedAdressBook.id).sort(byPath)
      : [];

  // The indent of a folder is the number of slashes in its raw path: 'a/b/c' gives level 2. It
  // must be counted before readable is applied, since an unescaped slash inside a name would add a
  // level.
  return (
    <>
      <SideBarListItem
        title="Новый контакт"
        icon={<UserPlus />}
        clickAction={({ currentTarget }) => setAnchor(currentTarget)}
      />
      {(ldapFolders.length > 0 || localAddressBooks.length > 1) && (
        <SideBarListItem
          title="Все контакты"
          icon={<Users />}
          selected={place.kind === 'all'}
          clickAction={() => show({ kind: 'all' })}
        />
      )}
      <SideBarListItem
        title={bookName}
        icon={<BookIcon />}
        selected={place.kind === 'book'}
        isExpanded={isLocal && hasGroups(choosedAdressBook.id) ? isOpen(choosedAdressBook.id) : undefined}
        onToggle={() => toggle(choosedAdressBook.id)}
        clickAction={() => show({ kind: 'book' })}
        clearIcon={
          isLocal && (
            <GroupContextMenu id={choosedAdressBook.id} name={bookName} begin={setTask} remove={setDoomed} />
          )
        }
      />
      {isLocal && groupsIn(choosedAdressBook.id, 1)}
      <SideBarListItem
        title="Корзина"
        icon={<Trash2 />}
        selected={place.kind === 'basket'}
        clickAction={() => show({ kind: 'basket' })}
      />
      {folders.length > 0 && <hr />}
      {folders.map(({ name, path }) => (
        <SideBarListItem
          key={path}
          title={readable(name)}
          showTooltip
          extraTitle={readable(path)}
          icon={<Folder />}
          level={path.split('/').length - 1}
          selected={place.kind === 'folder' && place.path === path}
          clickAction={() => show({ kind: 'folder', path })}
        />
      ))}
      <ActionMenu
        isBeside
        anchor={anchor}
        close={() => setAnchor(null)}
        list={[
          {
            text: 'Создать контакт',
            icon: <UserPlus size={18} />,
            // The new contact starts in the group that the list shows, not in one picked in the
            // menu.
            action: () => dispatch(openNewContactTab({ groupId: shownGroup })),
          },
          {
            text: 'Импортировать vCard',
            icon: <FileInput size={18} />,
            action: () => dispatch(contactsActions.setImportedFile({})),
          },
          {
            text: 'Создать группу',
            icon: <FolderPlus size={18} />,
            // A task without an id creates a group. Here its parent is the shown group, while the
            // menus of the tree entries use their own id.
            action: () => setTask({ kind: 'group', parentId: shownGroup }),
          },
        ]}
      />
      <BookGroupDialog task={task} close={() => setTask(undefined)} onGroup={openTo} />
      <DeleteGroupDialog group={doomed} close={() => setDoomed(undefined)} />
    </>
  );
}
