import Tooltip, { type TooltipProps } from '@mui/material/Tooltip';
import { useState } from 'react';

export const TOOLTIP_DELAY_MS = 400;

/**
 * The tooltip of every control: it waits until the pointer rests, and goes once the control is used. What it covers, such
 * as the menu beside a name, can still be clicked.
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
        // The click may have led away from this screen: then nobody else closes it.
        setIsOpen(false);
      }}
      {...props}
    />
  );
};
