/*
 * Estimates from label lengths how many chips fit into the parent element, draws those, and counts
 * the rest in a last chip. The estimate is repeated whenever the parent changes its width.
 */
import Chip from '@mui/material/Chip';
import { ChevronDown } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { LETTER_WIDTH } from '../../../constants/appearance';
import { getRenderItemCount } from '../../../shared/toolbar';
import type { SearchChip } from '../area';
import { SearchFilterChip } from './SearchFilterChip';

/**
 * Limits only the text used in the estimate. The chip itself gets the full label.
 */
const LONGEST_LABEL = 22;
const CROSS_PX = 42;
const PADDING_PX = 4;
const GAP_PX = 8;
const MORE_PX = 80;

interface SearchChipsProps {
  readonly chips: readonly SearchChip[];
  readonly openFilter: () => void;
}

/** Shows as many chips as fit beside the text. A last chip counts the others and opens the filter. */
export const SearchChips = ({ chips, openFilter }: SearchChipsProps) => {
  const strip = useRef<HTMLDivElement>(null);
  // Stays 0 until the observer first reports, which it does soon after observing starts.
  const [clientWidth, setWidth] = useState(0);

  // Watches the parent and not the strip, because the strip's own width depends on how many chips
  // are shown.
  useEffect(() => {
    const box = strip.current!.parentElement!;
    const observer = new ResizeObserver(() => setWidth(box.clientWidth));
    observer.observe(box);
    return () => observer.disconnect();
  }, []);

  const shown = getRenderItemCount({
    parentRef: { clientWidth },
    list: chips.map(({ label }) => ({
      text: label.slice(0, LONGEST_LABEL),
      iconSize: CROSS_PX,
      padding: PADDING_PX,
    })),
    gap: GAP_PX,
    menuComponentWidth: MORE_PX,
    letterWidth: LETTER_WIDTH.B2,
  });
  // With 7 chips of which 3 fit, 4 are hidden.
  const hidden = chips.length - shown;

  return (
    <div ref={strip} style={{ display: 'flex', gap: GAP_PX, flex: 'none' }}>
      {chips.slice(0, shown).map((chip) => (
        <SearchFilterChip key={chip.key} chip={chip} />
      ))}
      {hidden > 0 && (
        <Chip
          size="small"
          variant="outlined"
          label={`Еще ${hidden}`}
          onClick={openFilter}
          onDelete={openFilter}
          deleteIcon={<ChevronDown size={14} strokeWidth={2} />}
        />
      )}
    </div>
  );
};
