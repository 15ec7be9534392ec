/*
 * Draws address books, their groups and, if given, contacts as one list of rows that a table shows
 * as a tree by their levels. The rows are derived from the contacts in the store, the search
 * string and a local set of toggled ids, so expanding a row only replaces that set and the rows
 * follow. With `isTicked` the rows get checkboxes whose state is computed from the caller's
 * choice. Without it, rows react to clicks and one group can be highlighted.
 */
import { styled } from '@mui/material/styles';
import { ChevronRight, Folder, BookUser } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import type { ContactEntry } from '../../../store/contacts/contactsState';
import { type GroupRow, type TreeRow, treeRows } from '../../../store/contacts/treeRows';
import { useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { ListAvatar } from '../../common/icons/ListAvatar';
import { RowName } from '../../common/table/RowName';
import type { Column } from '../../common/table/column';
import { DataTable } from '../../common/table/DataTable';

const Texts = styled('span')(({ theme: { palette, typography } }) => ({
  '& > .note': { ...typography.caption, color: palette.text.secondary },
}));

function ContactLines({ contact }: { readonly contact: ContactEntry }) {
  const { fullName, email, emailArr, organization, title } = contact;
  // Empty addresses are dropped first, so that the count in the next line regards only those that
  // can be shown.
  const addresses = emailArr?.map(({ value }) => value).filter(Boolean) ?? [];
  // Two or more addresses are all listed, otherwise `email` is used. Empty parts are left out when
  // the text is joined: addresses "a" and "b", no organization and the title "c" give "a, b, c".
  const note = [addresses.length > 1 ? addresses.join(', ') : email, organization, title];
  return (
    <Texts>
      <EllipsisText>{fullName}</EllipsisText>
      <EllipsisText className="note">{note.filter(Boolean).join(', ')}</EllipsisText>
    </Texts>
  );
}

const nameCell = (row: TreeRow) =>
  'contact' in row ? (
    <RowName icon={<ListAvatar contact={row.contact} />}>
      <ContactLines contact={row.contact} />
    </RowName>
  ) : (
    <RowName icon={row.level === 0 ? <BookUser size={20} /> : <Folder size={20} />}>{row.group.name}</RowName>
  );

const NAME: Column<TreeRow> = { id: 'name', title: 'Имя', share: 1, cell: nameCell };

interface ContactGroupTreeProps {
  /** Shown in this order. If omitted, the tree shows only groups. */
  readonly contacts?: readonly ContactEntry[];
  readonly searchString?: string;
  /** Id of the highlighted group. */
  readonly chosenGroup?: number;
  /** Called on a click on an address book or group. By default, a click expands or collapses it. */
  readonly onGroup?: (row: GroupRow) => void;
  readonly onContact?: (contact: ContactEntry) => void;
  /** If set, rows have checkboxes. */
  readonly isTicked?: (contact: ContactEntry) => boolean;
  /** If set, each contact has a button that calls this to show its details. */
  readonly onDetails?: (contact: ContactEntry) => void;
  readonly empty?: ReactNode;
}

/**
 * A shared constant, because a new `[]` as the default in each render would count as a changed
 * dependency and rebuild the rows every time.
 */
const NOBODY: readonly ContactEntry[] = [];

/** Tree of the local address books with their groups and, optionally, contacts. */
export function ContactGroupTree({
  contacts = NOBODY,
  searchString,
  chosenGroup,
  onGroup,
  onContact,
  isTicked,
  onDetails,
  empty,
}: ContactGroupTreeProps) {
  const { localAddressBooks, nestedGroups, groupByContact } = useAppSelector((state) => state.contacts);
  /** Rows that are no longer in their initial state, in which address books are expanded and groups collapsed. */
  const [toggled, setToggled] = useState<ReadonlySet<number>>(new Set());
  const rows = useMemo(() => {
    // Ids without an entry in `nestedGroups` are address books and start open, the others start
    // closed, and a toggle inverts either. An untouched address book gives `true !== false`, so it
    // is open; once toggled, `true !== true` closes it.
    const isOpen = (id: number): boolean => !nestedGroups[id] !== toggled.has(id);
    return treeRows({ localAddressBooks, nestedGroups, groupByContact }, { contacts, searchString, isOpen });
  }, [localAddressBooks, nestedGroups, groupByContact, contacts, searchString, toggled]);

  // The memo keeps the array the same between renders as long as `onDetails` is. The details
  // column exists only if `onDetails` is set, which is why its cell can assert that.
  const columns = useMemo((): readonly Column<TreeRow>[] => {
    const details = (row: TreeRow) =>
      'contact' in row && (
        <AppIconButton
          title="Подробнее"
          name={`Подробнее: ${row.contact.fullName}`}
          icon={<ChevronRight />}
          clickAction={() => onDetails!(row.contact)}
        />
      );
    return onDetails ? [NAME, { id: 'details', title: '', share: 0, minWidth: 54, cell: details }] : [NAME];
  }, [onDetails]);

  // Works on a copy, because React ignores a state update with the same set. `delete` returns
  // false for an id that was not in the set, and only then is it added, so a second toggle
  // restores the initial state.
  function toggle(row: TreeRow): void {
    if ('contact' in row) return;
    const next = new Set(toggled);
    if (!next.delete(row.group.id)) next.add(row.group.id);
    setToggled(next);
  }

  // A given `onGroup` takes the place of expanding on a click. Rows can then still be expanded
  // through the table's `onToggle`.
  function choose(row: TreeRow): void {
    if ('contact' in row) onContact?.(row.contact);
    else (onGroup ?? toggle)(row);
  }

  // A group is ticked if all its contacts are. `every` is true for an empty list, so without the
  // length check groups with no contacts would appear ticked.
  const isRowTicked = (row: TreeRow): boolean =>
    'contact' in row
      ? isTicked!(row.contact)
      : row.contacts.length > 0 && row.contacts.every((contact) => isTicked!(contact));
  // The two modes exclude each other: rows are either picked with checkboxes or clicked and
  // opened. `chosenGroup` is compared with undefined, so that an id of 0 still counts and a
  // missing one does not become the text "undefined".
  const choice = isTicked
    ? { onPick: choose, ticked: rows.filter(isRowTicked).map(({ key }) => key) }
    : {
        onClick: choose,
        onOpen: choose,
        selectedId: chosenGroup === undefined ? undefined : `${chosenGroup}`,
      };
  return (
    <DataTable
      name="contactTree"
      label="Адресные книги"
      columns={columns}
      rows={rows}
      idOf={({ key }) => key}
      tree={{
        levelOf: ({ level }) => level,
        isOpen: (row) => ('contact' in row ? undefined : row.isOpen),
        onToggle: toggle,
      }}
      {...choice}
      empty={empty}
    />
  );
}
