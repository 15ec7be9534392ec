import { useEffectEvent, useLayoutEffect } from 'react';

/**
 * Selects the first row when the selected one is not in the list. There are no `ids` before the rows are in order: the first of
 * them would be an arbitrary one.
 */
export function useSelectedRow(
  ids: readonly string[] | undefined,
  selectedId: string | undefined,
  select: (id: string) => void,
): void {
  const first = ids?.[0];
  const isSelected = selectedId !== undefined && ids?.includes(selectedId);
  const selectFirst = useEffectEvent(() => select(first!));
  useLayoutEffect(() => {
    if (first !== undefined && !isSelected) selectFirst();
  }, [first, isSelected]);
}
