import type { ContactsState, NestedGroup } from './contactsState';

/** Groups by id. In a damaged database two groups may contain each other, so the functions below visit each one only once. */
type Groups = ContactsState['nestedGroups'];

const russian = new Intl.Collator('ru', { sensitivity: 'variant', numeric: true, caseFirst: 'upper' });
export const compareByRussianName = (a: { readonly name: string }, b: { readonly name: string }): number =>
  russian.compare(a.name, b.name);

/** Returns the groups directly inside an address book or group, sorted by name. */
export const childGroupsOf = (id: number, groups: Groups): readonly NestedGroup[] =>
  Object.values(groups)
    .filter(({ parentId }) => parentId === id)
    .sort(compareByRussianName);

/** Returns the ids of the address book or group itself and of all groups below it. */
export function groupsWithin(id: number, groups: Groups): ReadonlySet<number> {
  const found = new Set([id]);
  // The loop also visits the ids that are added to the set while it runs.
  for (const parent of found)
    for (const group of Object.values(groups)) if (group.parentId === parent) found.add(group.id);
  return found;
}

/** Returns the ids from the group's parent up to the address book. */
export function pathAbove(id: number, groups: Groups): readonly number[] {
  const path = new Set<number>();
  for (let group = groups[id]; group && !path.has(group.parentId); group = groups[group.parentId])
    path.add(group.parentId);
  return [...path];
}

export const addressBookOfGroup = (id: number, groups: Groups): number => pathAbove(id, groups).at(-1) ?? id;
