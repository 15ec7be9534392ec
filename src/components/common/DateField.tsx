/*
 * Shows a date picker with Russian texts that takes and returns plain milliseconds. Day.js objects
 * exist only inside: `value` and the bounds are converted on the way in, and the chosen day on the
 * way out. The caller holds the value and hears only of valid days.
 */
import { styled, type Theme } from '@mui/material/styles';
import { AdapterDayjs } from '@mui/x-date-pickers/AdapterDayjs';
import { DesktopDatePicker } from '@mui/x-date-pickers/DesktopDatePicker';
import { LocalizationProvider } from '@mui/x-date-pickers/LocalizationProvider';
import { ruRU } from '@mui/x-date-pickers/locales';
import dayjs from 'dayjs';
import 'dayjs/locale/ru';
import { Calendar, ChevronDown, ChevronLeft, ChevronRight, type LucideIcon } from 'lucide-react';

interface DateFieldProps {
  /**
   * Not drawn beside the field; it becomes the `aria-label` of the input.
   */
  readonly label: string;
  /** Milliseconds since 1970. */
  readonly value: number;
  /**
   * Left out, there is no such bound. The check is for `undefined`, so 0, the start of 1970, still
   * counts as a bound.
   */
  readonly min?: number;
  readonly max?: number;
  /** The first millisecond of the chosen day. */
  readonly onChange: (time: number) => void;
}

const texts = ruRU.components.MuiLocalizationProvider.defaultProps.localeText;
/**
 * Returns a component, not an element, because the picker's slots expect components.
 */
const drawn = (Icon: LucideIcon) => () => <Icon size={18} strokeWidth={1.75} />;
/**
 * Created once, outside `DateField`: new components on every render would make React mount the
 * icons afresh.
 */
const ICONS = {
  openPickerIcon: drawn(Calendar),
  switchViewIcon: drawn(ChevronDown),
  leftArrowIcon: drawn(ChevronLeft),
  rightArrowIcon: drawn(ChevronRight),
};

const Picker = styled(DesktopDatePicker)(({ theme: { look, palette } }) => ({
  '& .MuiPickersOutlinedInput-root': {
    height: look.size.field,
    padding: '0 2px 0 10px',
    borderRadius: look.radius.control,
    backgroundColor: look.surface.paper,
    fontSize: 13,
    letterSpacing: 0,
    '& .MuiPickersOutlinedInput-notchedOutline': { borderColor: look.line.field },
    '&.Mui-focused': { outline: `${look.focus.width}px solid ${look.focus.color}`, outlineOffset: 1 },
    '&.Mui-focused:not(.Mui-error) .MuiPickersOutlinedInput-notchedOutline': {
      border: `1px solid ${palette.text.primary}`,
    },
  },
  '& .MuiPickersSectionList-root': { padding: 0 },
}));

/** Red is for decisions: what has been chosen is dark. */
const chosenDay = {
  '& .Mui-selected, & .Mui-selected:hover': { bgcolor: ({ look }: Theme) => `${look.icon.hover} !important` },
};

/** One day, typed or chosen from a calendar. */
export const DateField = ({ label, value, min, max, onChange }: DateFieldProps) => (
  <LocalizationProvider dateAdapter={AdapterDayjs} adapterLocale="ru" localeText={texts}>
    <Picker
      value={dayjs(value)}
      minDate={min === undefined ? undefined : dayjs(min)}
      maxDate={max === undefined ? undefined : dayjs(max)}
      format="DD.MM.YYYY"
      closeOnSelect
      dayOfWeekFormatter={(day) => day.format('dd')}
      slots={ICONS}
      slotProps={{
        textField: { slotProps: { input: { slotProps: { root: { 'aria-label': label } } } } },
        openPickerButton: { edge: false, sx: { color: ({ look }: Theme) => look.icon.rest } },
        desktopPaper: { sx: chosenDay },
      }}
      onChange={(day, { validationError }) => {
        // `day` is null when the field is cleared, and half-typed or out-of-range dates carry an
        // error, so neither reaches the caller. The start of the day is in local time: 14:30
        // becomes 00:00 of the same day.
        if (day && !validationError) onChange(day.startOf('day').valueOf());
      }}
    />
  </LocalizationProvider>
);
