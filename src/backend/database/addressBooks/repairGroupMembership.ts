import type { Store } from '../Store';

/**
 * Leaves each group and contact in only one group or address book, if possible in one that exists. In earlier versions, two
 * processes could store two of them. Groups that no list shows, for example because they were moved into their own subgroup, are
 * moved to the built-in address book.
 */
export function repairGroupMembership(store: Store): void {
  store.run(
    `DELETE FROM GroupByGroup WHERE rowid <> (
       SELECT rowid FROM GroupByGroup AS one WHERE one.subGroupId = GroupByGroup.subGroupId
       ORDER BY parentGroupId = 0 OR parentGroupId IN (SELECT id FROM "Group") DESC, rowid DESC
       LIMIT 1
     )`,
  );
  for (let lost = lostGroups(store); lost.size > 0; lost = lostGroups(store))
    store.run('UPDATE GroupByGroup SET parentGroupId = 0 WHERE subGroupId = ?', topOf(lost));
  store.run(
    `DELETE FROM GroupByContact WHERE rowid <> (
       SELECT rowid FROM GroupByContact AS one WHERE one.contactId = GroupByContact.contactId
       ORDER BY parentGroupId IN (SELECT id FROM "Group" WHERE id IN (SELECT subGroupId FROM GroupByGroup)) DESC,
         parentGroupId IN (SELECT id FROM "Group" WHERE isAddressBook = 1) DESC, rowid DESC
       LIMIT 1
     )`,
  );
}

/** Returns the groups that are in no address book, each with the id of its parent. */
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

/** Returns the topmost group above the oldest lost one. If groups contain each other in a cycle, returns one of them. */
function topOf(lost: ReadonlyMap<number, number>): number {
  const passed = new Set<number>();
  let [top = 0] = lost.keys();
  for (let above = lost.get(top)!; lost.has(above) && !passed.has(top); above = lost.get(top)!) {
    passed.add(top);
    top = above;
  }
  return top;
}
