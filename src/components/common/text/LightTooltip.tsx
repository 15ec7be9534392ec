import Tooltip, { type TooltipProps } from '@mui/material/Tooltip';
import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { TOOLTIP_DELAY_MS } from './AppTooltip';

/** Long enough to get from the chip into its card. */
const LEAVE_MS = 200;

/** The program has led the focus here, as after a choice in this place. */
const cameByItself = ({ nativeEvent }: SyntheticEvent): boolean =>
  nativeEvent instanceof FocusEvent && !nativeEvent.relatedTarget;

/**
 * A card of facts and buttons, on white as everything that is read. It stays while the pointer or the focus is on it, and
 * goes once one of its buttons is used. The next Tab leads from the chip into the card.
 */
export function LightTooltip({ title, ...props }: Omit<TooltipProps, 'slotProps'>) {
  const [isOpen, setIsOpen] = useState(false);
  // Back on a page whose card was used, the tooltip would take the card for what it belongs to, and lie in a corner.
  const [chip, setChip] = useState<Element | null>(null);
  const isPointedAt = useRef(false);
  // Another tab is shown: whoever comes back does not point at the chip any more, and nothing else would close its card.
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
        // The chip may have come up under the pointer some time ago, and then no other event tells that the user points at it now.
        target.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
      }}
      onPointerLeave={() => (isPointedAt.current = false)}
      // One that opens although nobody points at it would cover the next line: what was just chosen comes up where the pointer rests.
      onOpen={(event) => setIsOpen(event.type === 'mouseover' ? isPointedAt.current : !cameByItself(event))}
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
