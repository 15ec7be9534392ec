import { foldText } from '../../shared/text/foldText';
import { contactFinder, type Groups, groupOfContact } from './contactLists';
import type { ContactEntry } from './contactsState';
import { childGroupsOf } from './groupTree';

/** An address book or group in the tree. `contacts` are the matching contacts in it, at any depth. */
export interface GroupRow {
  readonly key: string;
  readonly level: number;
  readonly group: { readonly id: number; readonly name: string };
  readonly contacts: readonly ContactEntry[];
  /** Undefined if the group is empty. */
  readonly isOpen?: boolean;
}

export interface ContactRow {
  readonly key: string;
  readonly level: number;
  readonly contact: ContactEntry;
}

export type TreeRow = GroupRow | ContactRow;

interface TreeOrder {
  /** Already in the order in which they are shown. */
  readonly contacts: readonly ContactEntry[];
  readonly searchString?: string;
  readonly isOpen: (group: number) => boolean;
}

/** Returns all contacts in the tree that match the search, including those in closed groups. */
export const contactsInTree = (groups: Groups, order: Omit<TreeOrder, 'isOpen'>): readonly ContactEntry[] =>
  treeRows(groups, { ...order, isOpen: () => false }).flatMap((row) =>
    'group' in row && row.level === 0 ? row.contacts : [],
  );

/**
 * Returns the rows of the tree of local address books. A search opens all groups. It shows matching contacts with the groups
 * above them, and matching groups with everything in them.
 */
export function treeRows(groups: Groups, order: TreeOrder): readonly TreeRow[] {
  const { localAddressBooks, nestedGroups } = groups;
  const wanted = foldText(order.searchString ?? '');
  const isFoundHere = contactFinder(wanted);

  const directly = new Map<number, ContactEntry[]>();
  for (const contact of order.contacts) {
    const group = groupOfContact(groups, contact.id);
    const members = directly.get(group);
    if (members) members.push(contact);
    else directly.set(group, [contact]);
  }

  const rowsOf = (group: GroupRow['group'], level: number, isFound: boolean): readonly TreeRow[] => {
    const isWhole = isFound || foldText(group.name).includes(wanted);
    const own = (directly.get(group.id) ?? []).filter((contact) => isWhole || isFoundHere(contact));
    const inner = childGroupsOf(group.id, nestedGroups).map((child) => rowsOf(child, level + 1, isWhole));
    const below = inner.flatMap(([first]) => (first && 'group' in first ? first.contacts : []));
    const contacts = [...own, ...below];
    const isEmpty = own.length === 0 && inner.every(({ length }) => length === 0);
    if (!isWhole && isEmpty) return [];
    const isOpen = isEmpty ? undefined : wanted !== '' || order.isOpen(group.id);
    return [
      { key: `${group.id}`, level, group, contacts, isOpen },
      ...(isOpen ? own.map((contact) => ({ key: contact.id, level: level + 1, contact })) : []),
      ...(isOpen ? inner.flat() : []),
    ];
  };
  return localAddressBooks.flatMap((book) => rowsOf(book, 0, false));
}
