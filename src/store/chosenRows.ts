/**
 * Returns the rows that a button acts on: the ticked rows among those shown, or else the selected row. For letters,
 * `selectTargets` has the same rule.
 */
export function chosenRows<Id extends string | number, Row extends { readonly id?: Id }>(
  rows: readonly Row[],
  ticked: readonly Id[] | undefined,
  selected: Id | undefined,
): readonly Row[] {
  const withId = (ids: ReadonlySet<Id | undefined>) =>
    rows.filter(({ id }) => id !== undefined && ids.has(id));
  const chosen = ticked?.length ? withId(new Set(ticked)) : [];
  return chosen.length > 0 ? chosen : withId(new Set([selected]));
}
