/*
 * Builds MUI theme options with React elements and nested selectors, which JSON cannot hold.
 * Colours and label typography come from `theme.json`, while the sizes and offsets of the icons
 * are written here. Some of these numbers depend on each other: the arrow of a select is 18 pixels
 * high, so `top` subtracts 9 to centre it, and a new size needs a new offset. The class `turning`
 * likewise needs the keyframes `turn`, which rotate anticlockwise.
 */
import type { ThemeOptions } from '@mui/material/styles';
import { ChevronDown, X } from 'lucide-react';
import values from '../../constants/theme.json';
import { TickBox } from './TickBox';

/**
 * Taken from the JSON and not from the finished theme, because these options are input for a theme
 * and exist before it.
 */
const { icon, line } = values.look;

/** What values alone cannot say: the toolkit's own arrows, crosses and ticks give way to those of the look. */
export const widgets: ThemeOptions = {
  components: {
    MuiCssBaseline: {
      styleOverrides: {
        '@media (prefers-contrast: more)': { '.MuiIconButton-root': { color: `${icon.rest} !important` } },
        // Work under way.
        '.turning': { animation: 'turn 1.5s linear infinite' },
        '@keyframes turn': { to: { transform: 'rotate(-360deg)' } },
        '::-webkit-scrollbar': { width: 10, height: 10 },
        '::-webkit-scrollbar-thumb': {
          border: '2px solid transparent',
          borderRadius: 5,
          backgroundColor: line.field,
          backgroundClip: 'content-box',
          '&:hover': { backgroundColor: line.control },
        },
      },
    },
    MuiSelect: {
      defaultProps: { IconComponent: (props) => <ChevronDown size={18} strokeWidth={1.75} {...props} /> },
      styleOverrides: { icon: { top: 'calc(50% - 9px)', right: 9 } },
    },
    MuiAutocomplete: {
      defaultProps: { popupIcon: <ChevronDown size={18} strokeWidth={1.75} />, clearIcon: <X size={16} /> },
    },
    MuiChip: {
      defaultProps: { deleteIcon: <X size={18} strokeWidth={1.75} /> },
      styleOverrides: {
        icon: { marginLeft: 10, marginRight: -4 },
        deleteIcon: { margin: '0 8px 0 -2px', '.MuiChip-sizeSmall &': { width: 16, margin: '0 6px 0 -4px' } },
      },
    },
    MuiFormControlLabel: { styleOverrides: { label: values.typography.body2 } },
    MuiCheckbox: {
      defaultProps: {
        icon: <TickBox />,
        checkedIcon: <TickBox state="ticked" />,
        indeterminateIcon: <TickBox state="some" />,
      },
    },
  },
};
