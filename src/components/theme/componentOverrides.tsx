import type { ThemeOptions } from '@mui/material/styles';
import { ChevronDown, X } from 'lucide-react';
import values from '../../constants/theme.json';
import { FocusableButton } from './FocusableButton';
import { RadioDot } from './RadioDot';
import { TickBox } from './TickBox';

const { focus, icon, line, progress, radius, row, size, status } = values.look;
const ring = `${focus.width}px solid ${focus.color}`;

/** Styles and icons that `theme.json` cannot contain, such as the arrows, crosses and ticks that replace those of MUI. */
export const componentOverrides: ThemeOptions = {
  components: {
    MuiCssBaseline: {
      styleOverrides: {
        '@media (prefers-contrast: more)': { '.MuiIconButton-root': { color: `${icon.rest} !important` } },
        // In this mode the system replaces all background colours, so an outline marks the selected item.
        '@media (forced-colors: active)': {
          '[role=tab][aria-selected=true], [aria-current]:not([aria-current=false])': {
            '&:not(:focus-visible)': { outline: '1px solid Highlight', outlineOffset: -1 },
          },
          // The system greys out only buttons with the attribute `disabled`, which `FocusableButton` does not use.
          'button[aria-disabled=true]': { color: 'GrayText !important' },
        },
        // Icons of running operations turn.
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
      defaultProps: { component: FocusableButton },
      styleOverrides: {
        text: { borderRadius: radius.small },
        // Hides the text of a button while its progress indicator is shown.
        loading: { '&.Mui-disabled': { color: 'transparent' } },
      },
    },
    MuiIconButton: {
      defaultProps: { component: FocusableButton },
      styleOverrides: { root: { '&:focus-visible': { color: icon.hover } } },
    },
    MuiOutlinedInput: {
      styleOverrides: {
        // The border is drawn over the padding, so the padding includes its width.
        input: { padding: '8px 11px' },
        root: { '&.MuiInputBase-adornedEnd': { paddingRight: 4 } },
      },
    },
    MuiInputBase: {
      // Text that is too long for the field ends in "…" while the field is not focused, and `EllipsisTip` shows the whole text.
      // Passwords are excluded, because the tooltip would reveal them.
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
        // These texts are not imported from MUI's Russian locale, because that would delay the start of the window by 50 ms.
        clearText: 'Очистить',
        closeText: 'Закрыть',
        loadingText: 'Загрузка…',
        noOptionsText: 'Нет доступных вариантов',
        openText: 'Открыть',
      },
      styleOverrides: {
        // Aligns the text with that of other fields.
        inputRoot: { '&.MuiOutlinedInput-root .MuiAutocomplete-input': { paddingLeft: 2 } },
      },
    },
    MuiCollapse: {
      styleOverrides: {
        // With `hidden`, scrolling to an element in a section that is still opening would scroll inside the section, and its
        // content would then jump back.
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
          // The focus ring is wider than the tab, so that there is space between the ring and the text.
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
          // Aligns the control with the first line of a long label.
          alignItems: 'flex-start',
          '& > :first-of-type': { flexShrink: 0 },
          '& > .MuiSwitch-root': { marginTop: 2.5 },
          '& > .MuiCheckbox-root + *, & > .MuiRadio-root + *': { padding: '6px 0' },
        },
        // The text of disabled controls stays readable.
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
