import Tooltip, { type TooltipProps } from '@mui/material/Tooltip';
import { useState } from 'react';

export const TOOLTIP_DELAY_MS = 400;

/** The tooltip of every control: it waits until the pointer rests, and goes once the control is used. */
export const AppTooltip = ({ enterDelay, enterNextDelay, ...props }: TooltipProps) => {
  const [isOpen, setIsOpen] = useState(false);
  const [isUsed, setIsUsed] = useState(false);
  return (
    <Tooltip
      enterDelay={enterDelay || TOOLTIP_DELAY_MS}
      enterNextDelay={enterNextDelay || TOOLTIP_DELAY_MS}
      open={isOpen && !isUsed}
      onOpen={() => setIsOpen(true)}
      onClose={() => setIsOpen(false)}
      onPointerDown={() => setIsUsed(true)}
      onPointerLeave={() => setIsUsed(false)}
      {...props}
    />
  );
};
