import type { ThemeOptions } from '@mui/material/styles';
import { ChevronDown, X } from 'lucide-react';
import { TickBox } from './TickBox';

/** What values alone cannot say: the toolkit's own arrows, crosses and ticks give way to those of the look. */
export const widgets: ThemeOptions = {
  components: {
    MuiSelect: {
      defaultProps: { IconComponent: (props) => <ChevronDown size={18} strokeWidth={1.75} {...props} /> },
    },
    MuiAutocomplete: {
      defaultProps: { popupIcon: <ChevronDown size={18} strokeWidth={1.75} />, clearIcon: <X size={16} /> },
    },
    MuiChip: { defaultProps: { deleteIcon: <X size={18} strokeWidth={1.75} /> } },
    MuiCheckbox: {
      defaultProps: {
        icon: <TickBox />,
        checkedIcon: <TickBox state="ticked" />,
        indeterminateIcon: <TickBox state="some" />,
      },
    },
  },
};
