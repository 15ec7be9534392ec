import type { TooltipProps } from '@mui/material/Tooltip';
import { AppTooltip } from './AppTooltip';

/** For more than a name: facts and their reasons, on white as everything that is read. */
export const LightTooltip = (props: Omit<TooltipProps, 'slotProps'>) => (
  <AppTooltip
    {...props}
    slotProps={{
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
  />
);
