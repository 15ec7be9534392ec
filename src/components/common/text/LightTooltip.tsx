import Tooltip, { type TooltipProps } from '@mui/material/Tooltip';
import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { TOOLTIP_DELAY_MS } from './AppTooltip';

/** Time for the pointer to get from the chip into its card before the card closes. */
const LEAVE_MS = 200;

/**
 * Whether the program moved the focus here, for instance after the user chose something. The event then has no `relatedTarget`.
 */
const isFocusedByProgram = ({ nativeEvent }: SyntheticEvent): boolean =>
  nativeEvent instanceof FocusEvent && !nativeEvent.relatedTarget;

/**
 * A white card with facts and buttons about a chip. It stays open while the pointer or the focus is on it, until one of its
 * buttons is clicked. Tab moves the focus from the chip into the card.
 */
export function LightTooltip({ title, ...props }: Omit<TooltipProps, 'slotProps'>) {
  const [isOpen, setIsOpen] = useState(false);
  // Without an explicit anchor, the tooltip would take the card for its anchor when the user returns to a tab where the card was
  // used, and open in a corner of the window.
  const [chip, setChip] = useState<Element | null>(null);
  const isPointedAt = useRef(false);
  // When another tab is shown, React runs this cleanup. No other event would close the card.
  useEffect(() => () => setIsOpen(false), []);
  const closeWhenUsed = ({ target }: React.MouseEvent): void => {
    if (target instanceof Element && target.closest('button')) setIsOpen(false);
  };
  return (
    <Tooltip
      ref={setChip}
      describeChild
      enterDelay={TOOLTIP_DELAY_MS}
      enterNextDelay={TOOLTIP_DELAY_MS}
      leaveDelay={LEAVE_MS}
      open={isOpen}
      onPointerMove={({ target, nativeEvent: { movementX, movementY } }) => {
        if (isPointedAt.current || (movementX === 0 && movementY === 0)) return;
        isPointedAt.current = true;
        // If the chip appeared under a resting pointer, `onOpen` ignored the `mouseover`. Now the pointer moves, so the event is
        // repeated to open the card.
        target.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
      }}
      onPointerLeave={() => (isPointedAt.current = false)}
      // A new chip may appear under the resting pointer. Its card must not open then, because it would cover the next line.
      onOpen={(event) =>
        setIsOpen(event.type === 'mouseover' ? isPointedAt.current : !isFocusedByProgram(event))
      }
      onClose={() => setIsOpen(false)}
      title={<div onClick={closeWhenUsed}>{title}</div>}
      slotProps={{
        popper: { anchorEl: chip, disablePortal: true, popperOptions: { strategy: 'fixed' } },
        tooltip: {
          sx: {
            minWidth: 350,
            p: 2,
            borderRadius: ({ look }) => `${look.radius.floating}px`,
            boxShadow: 1,
            backgroundColor: 'background.paper',
            color: 'text.primary',
          },
        },
      }}
      {...props}
    />
  );
}
