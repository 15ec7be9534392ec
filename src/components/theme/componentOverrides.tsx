import type { ThemeOptions } from '@mui/material/styles';
import { ChevronDown, X } from 'lucide-react';
import values from '../../constants/theme.json';
import { RadioDot } from './RadioDot';
import { TickBox } from './TickBox';

const { focus, icon, line, progress, radius, row, size, status } = values.look;
const ring = `${focus.width}px solid ${focus.color}`;

/** What values alone cannot say: the toolkit's own arrows, crosses and ticks give way to those of the look. */
export const widgets: ThemeOptions = {
  components: {
    MuiCssBaseline: {
      styleOverrides: {
        '@media (prefers-contrast: more)': { '.MuiIconButton-root': { color: `${icon.rest} !important` } },
        // Where the system has colours of its own, backgrounds say nothing.
        '@media (forced-colors: active)': {
          '[role=tab][aria-selected=true], [aria-current]:not([aria-current=false])': {
            '&:not(:focus-visible)': { outline: '1px solid Highlight', outlineOffset: -1 },
          },
        },
        // Work under way.
        '.turning': { animation: 'turn 1.5s linear infinite' },
        '@keyframes turn': { to: { transform: 'rotate(-360deg)' } },
        '::-webkit-scrollbar': { width: size.scrollbar, height: size.scrollbar },
        '::-webkit-scrollbar-thumb': {
          border: '2px solid transparent',
          borderRadius: 5,
          backgroundColor: line.field,
          backgroundClip: 'content-box',
          '&:hover': { backgroundColor: line.control },
        },
      },
    },
    MuiButton: {
      styleOverrides: {
        text: { borderRadius: radius.small },
        // The mark that turns stands in the place of the words, not on them.
        loading: { '&.Mui-disabled': { color: 'transparent' } },
      },
    },
    MuiIconButton: { styleOverrides: { root: { '&.Mui-focusVisible': { color: icon.hover } } } },
    MuiOutlinedInput: {
      styleOverrides: {
        // The border takes no room of its own.
        input: { padding: '8px 11px' },
        root: { '&.MuiInputBase-adornedEnd': { paddingRight: 4 } },
      },
    },
    MuiInputBase: {
      // What is too long for a field that nobody writes in. A cut text is told whole under the pointer: no password is.
      styleOverrides: { input: { '&:not([type=password])': { textOverflow: 'ellipsis' } } },
    },
    MuiSelect: {
      defaultProps: { IconComponent: (props) => <ChevronDown size={16} strokeWidth={2} {...props} /> },
      styleOverrides: { icon: { top: 'calc(50% - 8px)', right: 11 } },
    },
    MuiAutocomplete: {
      defaultProps: {
        popupIcon: <ChevronDown size={16} strokeWidth={2} />,
        clearIcon: <X size={16} strokeWidth={2} />,
        // The toolkit's Russian texts come with a formatter of numbers, which takes the window's start 50 ms.
        clearText: 'Очистить',
        closeText: 'Закрыть',
        loadingText: 'Загрузка…',
        noOptionsText: 'Нет доступных вариантов',
        openText: 'Открыть',
      },
      styleOverrides: {
        // Its text begins where that of other fields does.
        inputRoot: { '&.MuiOutlinedInput-root .MuiAutocomplete-input': { paddingLeft: 2 } },
      },
    },
    MuiCollapse: {
      styleOverrides: {
        // What is brought into view while a section opens would else be scrolled inside it, and jump back under the pointer.
        root: { overflow: 'clip' },
        entered: { overflow: 'visible' },
      },
    },
    MuiTooltip: { styleOverrides: { tooltip: { '--_spacing': '12px' } } },
    MuiMenuItem: {
      styleOverrides: {
        root: {
          '& > svg': { flexShrink: 0, color: icon.rest },
          '&.Mui-selected.Mui-focusVisible': { backgroundColor: row.selected },
        },
      },
    },
    MuiTab: {
      styleOverrides: {
        root: {
          overflow: 'visible',
          '&.Mui-focusVisible:not(.Mui-selected)': { color: values.palette.text.primary },
          // The ring leaves room beside the text, which the line below has not.
          '&.Mui-focusVisible': { outline: 'none' },
          '&.Mui-focusVisible::after': { content: '""', position: 'absolute', inset: '0 -6px', border: ring },
        },
      },
    },
    MuiTabs: { styleOverrides: { root: { overflow: 'visible' }, fixed: { overflow: 'visible !important' } } },
    MuiChip: {
      defaultProps: { deleteIcon: <X size={16} /> },
      styleOverrides: {
        root: {
          maxWidth: 'min(100%, 440px)',
          '&.MuiChip-outlined.MuiChip-colorError': { borderColor: status.bad.line },
          '&.MuiChip-filled.Mui-focusVisible': { backgroundColor: row.selected },
          '& .MuiChip-deleteIcon': { flexShrink: 0, width: 16, height: 16, margin: '0 6px 0 -4px' },
          '&.MuiChip-sizeSmall .MuiChip-deleteIcon': {
            width: 14,
            height: 14,
            margin: '0 4px 0 -6px',
            color: 'inherit',
          },
        },
        icon: { flexShrink: 0, margin: '0 0 0 8px', color: icon.rest },
        label: {
          padding: '0 12px',
          '.MuiChip-icon + &': { paddingLeft: 8 },
          '.MuiChip-sizeSmall &': { padding: '0 10px' },
        },
      },
    },
    MuiLinearProgress: {
      styleOverrides: {
        root: {
          '&.MuiLinearProgress-colorError .MuiLinearProgress-bar': { backgroundColor: progress.failed },
        },
      },
    },
    MuiCircularProgress: {
      defaultProps: { enableTrackSlot: true },
      styleOverrides: { track: { color: progress.track, opacity: 1 } },
    },
    MuiFormControlLabel: {
      styleOverrides: {
        root: {
          // Beside a text of several lines the control stands at the first one.
          alignItems: 'flex-start',
          '& > :first-of-type': { flexShrink: 0 },
          '& > .MuiSwitch-root': { marginTop: 2.5 },
          '& > .MuiCheckbox-root + *, & > .MuiRadio-root + *': { padding: '6px 0' },
        },
        // What cannot be changed here can still be read.
        label: { ...values.typography.body2, '&.Mui-disabled': { color: status.info.iconColor } },
      },
    },
    MuiStepIcon: { styleOverrides: { root: { fontSize: 24 } } },
    MuiListItemText: {
      defaultProps: { slotProps: { primary: { variant: 'body2' }, secondary: { variant: 'caption' } } },
    },
    MuiCheckbox: {
      defaultProps: {
        icon: <TickBox />,
        checkedIcon: <TickBox state="ticked" />,
        indeterminateIcon: <TickBox state="some" />,
      },
      styleOverrides: {
        root: {
          '&.Mui-focusVisible': { outline: 'none' },
          '&.Mui-focusVisible svg': { outline: ring, outlineOffset: focus.offset, borderRadius: 3 },
        },
      },
    },
    MuiRadio: { defaultProps: { icon: <RadioDot />, checkedIcon: <RadioDot isChosen /> } },
  },
};
