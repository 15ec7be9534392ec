/*
 * Builds the menu of an address book or a group in the side bar. Contacts and letters are handled
 * by dispatching thunks, while creating, editing and deleting groups is handed to the parent
 * through begin and remove, so the dialogs stay there.
 */
import { withMail } from '../../../shared/withMail';
import type { NestedGroup } from '../../../store/contacts/contactsState';
import { openNewContactTab } from '../../../store/contacts/contactTabs';
import { writeToGroup } from '../../../store/contacts/writeToContacts';
import type { BookTask } from '../../../store/contacts/saveBookOrGroup';
import { useAppDispatch } from '../../../store/state';
import { MoreActionsMenu } from '../../common/actions/MoreActionsMenu';

interface GroupContextMenuProps {
  /** Id of the address book or group. */
  readonly id: number;
  readonly name: string;
  /** Undefined for an address book, which is edited in `AddressBookList` instead. */
  readonly group?: NestedGroup;
  readonly begin: (task: BookTask) => void;
  readonly remove: (group: NestedGroup) => void;
}

export function GroupContextMenu({ id, name, group, begin, remove }: GroupContextMenuProps) {
  const dispatch = useAppDispatch();
  // The entry that owns the menu becomes the parent of the new group, whether it is a book or a
  // group.
  const addGroup = { text: 'Создать группу', action: () => begin({ kind: 'group', parentId: id }) };
  const addContact = { text: 'Создать контакт', action: () => dispatch(openNewContactTab({ groupId: id })) };
  const write = { text: 'Написать', action: () => dispatch(writeToGroup({ id, name })) };
  // An address book gets no entries for editing or deletion. Past this line group is defined,
  // which edit and remove rely on.
  if (!group) return <MoreActionsMenu list={[addGroup, addContact, ...withMail(write)]} />;
  const edit = {
    text: 'Редактировать',
    // The id marks the task as an edit; parentId is the group's present parent, not the group
    // itself.
    action: () => begin({ kind: 'group', id, parentId: group.parentId }),
  };
  return (
    <MoreActionsMenu
      list={[
        addGroup,
        edit,
        addContact,
        ...withMail(write),
        { text: 'Удалить', action: () => remove(group) },
      ]}
    />
  );
}
