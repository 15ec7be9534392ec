import Tooltip, { type TooltipProps } from '@mui/material/Tooltip';

const DELAY_MS = 400;

/** The tooltip of every control: also asked for without a delay, it waits until the pointer rests. */
export const AppTooltip = ({ enterDelay, enterNextDelay, ...props }: TooltipProps) => (
  <Tooltip enterDelay={enterDelay || DELAY_MS} enterNextDelay={enterNextDelay || DELAY_MS} {...props} />
);
