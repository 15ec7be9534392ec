import type { ContactsState, NestedGroup } from './contactsState';

/** Local address books and the groups in them. No walk passes a group twice: a damaged store may hold a ring. */
type Groups = ContactsState['nestedGroups'];

const russian = new Intl.Collator('ru', { sensitivity: 'variant', numeric: true, caseFirst: 'upper' });
export const compareByRussianName = (a: { readonly name: string }, b: { readonly name: string }): number =>
  russian.compare(a.name, b.name);

/** The groups directly inside an address book or group, in their order. */
export const childGroupsOf = (id: number, groups: Groups): readonly NestedGroup[] =>
  Object.values(groups)
    .filter(({ parentId }) => parentId === id)
    .sort(compareByRussianName);

/** The address book or group itself and all below it. */
export function groupsWithin(id: number, groups: Groups): ReadonlySet<number> {
  const found = new Set([id]);
  // A set that grows is read to its new end.
  for (const parent of found)
    for (const group of Object.values(groups)) if (group.parentId === parent) found.add(group.id);
  return found;
}

/** From the group's parent up to the address book. */
export function pathAbove(id: number, groups: Groups): readonly number[] {
  const path = new Set<number>();
  for (let group = groups[id]; group && !path.has(group.parentId); group = groups[group.parentId])
    path.add(group.parentId);
  return [...path];
}

export const addressBookOfGroup = (id: number, groups: Groups): number => pathAbove(id, groups).at(-1) ?? id;
