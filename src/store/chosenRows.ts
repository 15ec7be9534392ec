/**
 * The rule of all lists: a button acts on the ticked rows of the list that is shown, and if there are none, on the selected
 * row. `DataTable` takes the ticks from rows that have gone.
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
