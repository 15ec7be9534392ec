export interface ToolbarItem {
  readonly text?: string;
  readonly iconSize?: number;
  readonly padding?: number;
}

/** Width in pixels that stays free for the buttons on the right. */
const RESERVE = 100;

/** Returns how many items fit into the element. The others go into a menu that is `menuComponentWidth` wide. */
export function getRenderItemCount({
  parentRef,
  list,
  gap,
  menuComponentWidth,
  letterWidth,
}: {
  readonly parentRef: { readonly clientWidth: number } | null | undefined;
  readonly list: readonly ToolbarItem[];
  readonly gap: number;
  readonly menuComponentWidth: number;
  readonly letterWidth: number;
}): number {
  if (!parentRef?.clientWidth) return 0;
  let sum = 0;
  let count = 0;
  for (const [index, { text = '', iconSize = 0, padding = 0 }] of list.entries()) {
    const width = text.length * letterWidth + iconSize + 2 * padding + (index > 0 ? gap : 0);
    const isLast = index === list.length - 1;
    const available = parentRef.clientWidth - (isLast ? 0 : menuComponentWidth);
    if (sum + width < available - RESERVE) count++;
    sum += width;
  }
  return count;
}
