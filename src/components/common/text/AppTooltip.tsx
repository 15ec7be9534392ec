import Tooltip, { type TooltipProps } from '@mui/material/Tooltip';
import { useState } from 'react';

export const TOOLTIP_DELAY_MS = 400;

/**
 * The tooltip of all controls. Opens when the pointer rests on a control and closes when the control is clicked. It lets clicks
 * through to what it covers.
 */
export const AppTooltip = ({ enterDelay, enterNextDelay, ...props }: TooltipProps) => {
  const [isOpen, setIsOpen] = useState(false);
  const [isUsed, setIsUsed] = useState(false);
  return (
    <Tooltip
      disableInteractive
      enterDelay={enterDelay || TOOLTIP_DELAY_MS}
      enterNextDelay={enterNextDelay || TOOLTIP_DELAY_MS}
      open={isOpen && !isUsed}
      onOpen={() => setIsOpen(true)}
      onClose={() => setIsOpen(false)}
      onPointerDown={() => setIsUsed(true)}
      onPointerLeave={() => {
        setIsUsed(false);
        // Needed if the click opened another screen, because `onClose` is not called then.
        setIsOpen(false);
      }}
      {...props}
    />
  );
};
