import { hasRow } from '../statements';
import type { Store } from '../Store';

/**
 * A group and a contact have one place each. Two processes of earlier versions could give one two places at once, of which only one
 * is shown, and a group could be put into one that it held itself, where nobody found it any more. They also left places in groups that
 * have gone: such a place counts only where there is no other.
 */
export function settlePlaces(store: Store): void {
  if (hasRow(store, twice('GroupByGroup', 'subGroupId')))
    store.run(
      `DELETE FROM GroupByGroup WHERE rowid <> (
         SELECT rowid FROM GroupByGroup AS one WHERE one.subGroupId = GroupByGroup.subGroupId
         ORDER BY parentGroupId = 0 OR parentGroupId IN (SELECT id FROM "Group") DESC, rowid DESC
         LIMIT 1
       )`,
    );
  for (let lost = lostGroups(store); lost.size > 0; lost = lostGroups(store))
    store.run('UPDATE GroupByGroup SET parentGroupId = 0 WHERE subGroupId = ?', topOf(lost));
  if (hasRow(store, twice('GroupByContact', 'contactId')))
    store.run(
      `DELETE FROM GroupByContact WHERE rowid <> (
         SELECT rowid FROM GroupByContact AS one WHERE one.contactId = GroupByContact.contactId
         ORDER BY parentGroupId IN (SELECT id FROM "Group" WHERE id IN (SELECT subGroupId FROM GroupByGroup)) DESC,
           parentGroupId IN (SELECT id FROM "Group" WHERE isAddressBook = 1) DESC, rowid DESC
         LIMIT 1
       )`,
    );
}

const twice = (table: string, column: string): string =>
  `SELECT 1 FROM ${table} GROUP BY ${column} HAVING count(*) > 1 LIMIT 1`;

/** Groups from which no way leads up to an address book, each with what holds it. */
const lostGroups = (store: Store): ReadonlyMap<number, number> =>
  new Map(
    store
      .rows<{ id: number; parentId: number }>(
        `WITH RECURSIVE tree (id) AS (
           SELECT 0
           UNION SELECT id FROM "Group" WHERE isAddressBook = 1
           UNION SELECT subGroupId FROM GroupByGroup JOIN tree ON parentGroupId = tree.id
         )
         SELECT subGroupId AS id, parentGroupId AS parentId FROM GroupByGroup
         WHERE subGroupId NOT IN (SELECT id FROM tree) ORDER BY id`,
      )
      .map(({ id, parentId }) => [id, parentId]),
  );

/** The one that holds the others; of a ring the oldest. */
function topOf(lost: ReadonlyMap<number, number>): number {
  const passed = new Set<number>();
  let [top = 0] = lost.keys();
  for (let above = lost.get(top)!; lost.has(above) && !passed.has(top); above = lost.get(top)!) {
    passed.add(top);
    top = above;
  }
  return top;
}
