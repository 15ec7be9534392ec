import { useEffectEvent, useLayoutEffect } from 'react';

/**
 * Selects the first row if the selected one is not in the list. Pass undefined as `ids` until the rows are sorted, or else a
 * random row would be selected.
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
