import MenuItem from '@mui/material/MenuItem';
import Select from '@mui/material/Select';
import { useId } from 'react';
import type { ContactsState } from '../../../store/contacts/contactsState';
import { addressBookOfGroup, childGroupsOf } from '../../../store/contacts/groupTree';
import { useAppSelector } from '../../../store/state';
import { FieldFrame } from '../../common/fields/FieldFrame';

interface GroupChoiceProps {
  readonly label: string;
  /** Id of an address book, or of a group in it. */
  readonly value: number;
  /** Id of a group to leave out with all its subgroups, because a group cannot contain itself. */
  readonly without?: number;
  readonly onChange: (id: number) => void;
}

const LEVEL_PX = 18;

interface Choice {
  readonly id: number;
  readonly name: string;
  readonly level: number;
}

const groupsIn = (
  id: number,
  groups: ContactsState['nestedGroups'],
  without: number | undefined,
  level = 1,
): readonly Choice[] =>
  childGroupsOf(id, groups)
    .filter((group) => group.id !== without)
    .flatMap((group) => [
      { id: group.id, name: group.name, level },
      ...groupsIn(group.id, groups, without, level + 1),
    ]);

/** Lets the user choose the address book that contains `value`, or one of its groups, shown as a tree. */
export function GroupChoice({ label, value, without, onChange }: GroupChoiceProps) {
  const id = useId();
  const { localAddressBooks, nestedGroups } = useAppSelector(({ contacts }) => contacts);
  const book = localAddressBooks.find((one) => one.id === addressBookOfGroup(value, nestedGroups));
  const choices = book ? [{ ...book, level: 0 }, ...groupsIn(book.id, nestedGroups, without)] : [];
  return (
    <FieldFrame label={label} id={id}>
      <Select
        labelId={id}
        value={value}
        renderValue={(chosen) => choices.find((one) => one.id === chosen)?.name}
        onChange={({ target }) => onChange(Number(target.value))}
      >
        {choices.map((choice) => (
          <MenuItem key={choice.id} value={choice.id} sx={{ pl: `${16 + choice.level * LEVEL_PX}px` }}>
            {choice.name}
          </MenuItem>
        ))}
      </Select>
    </FieldFrame>
  );
}
