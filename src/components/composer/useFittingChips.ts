import { type RefObject, useEffect, useState } from 'react';
import { LETTER_WIDTH } from '../../constants/appearance';
import { getRenderItemCount } from '../../shared/toolbar';
import { selectShownAs } from '../../store/mail/drafts/peopleByAddress';
import { useAppSelector } from '../../store/state';

const LONGEST_NAME = 48;
/** Added on each side of a name. Both together are the space for the avatar and the button that removes the recipient. */
const PADDING_PX = 28;
const GAP_PX = 8;
const MORE_PX = 80;
/** No screen has room for more recipients in one line, and measuring thousands would delay typing. */
const MOST_IN_LINE = 200;

/** Returns how many recipients fit into one line of the element; at least one. */
export function useFittingChips(line: RefObject<HTMLElement | null>, entries: readonly string[]): number {
  const [clientWidth, setWidth] = useState(0);
  useEffect(() => {
    const element = line.current;
    if (!element) return;
    const observer = new ResizeObserver(() => setWidth(element.clientWidth));
    observer.observe(element);
    return () => observer.disconnect();
  }, [line]);
  const count = useAppSelector((state) =>
    getRenderItemCount({
      parentRef: { clientWidth },
      list: entries.slice(0, MOST_IN_LINE).map((entry) => ({
        text: selectShownAs(state, entry).slice(0, LONGEST_NAME),
        padding: PADDING_PX,
      })),
      gap: GAP_PX,
      menuComponentWidth: MORE_PX,
      letterWidth: LETTER_WIDTH.B2,
    }),
  );
  return Math.max(count, 1);
}
