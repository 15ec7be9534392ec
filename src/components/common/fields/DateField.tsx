import { styled, type Theme } from '@mui/material/styles';
import { AdapterDayjs } from '@mui/x-date-pickers/AdapterDayjs';
import { DesktopDatePicker } from '@mui/x-date-pickers/DesktopDatePicker';
import { DesktopDateTimePicker } from '@mui/x-date-pickers/DesktopDateTimePicker';
import { LocalizationProvider } from '@mui/x-date-pickers/LocalizationProvider';
import { ruRU } from '@mui/x-date-pickers/locales';
import dayjs, { type Dayjs } from 'dayjs';
import 'dayjs/locale/ru';
import { Calendar, ChevronDown, ChevronLeft, ChevronRight, type LucideIcon } from 'lucide-react';
import { useMemo, useState } from 'react';

interface DateFieldProps {
  readonly label: string;
  /** In milliseconds since 1970. Shown until the user enters another date. If left out, the field is empty. */
  readonly value?: number;
  /** The calendar offers no days outside of these limits. If the user types one, the field turns red. */
  readonly min?: number;
  readonly max?: number;
  /** Asks for a time of day, too. */
  readonly hasTime?: boolean;
  readonly disabled?: boolean;
  /** Without `hasTime`, `time` is the start of the day. NaN if the field is empty or contains no valid date. */
  readonly onChange: (time: number) => void;
  /** Called instead of `onChange` when the user empties the field. */
  readonly onClear?: () => void;
  /** Opens the calendar with the choice of a year, for dates long ago. */
  readonly beginsWithYear?: boolean;
}

const texts = ruRU.components.MuiLocalizationProvider.defaultProps.localeText;
const drawn =
  (Icon: LucideIcon, size = 18) =>
  () => <Icon size={size} />;
const ICONS = {
  openPickerIcon: drawn(Calendar, 16),
  switchViewIcon: drawn(ChevronDown),
  leftArrowIcon: drawn(ChevronLeft),
  rightArrowIcon: drawn(ChevronRight),
};

const looks = ({ theme: { look, palette } }: { readonly theme: Theme }) => ({
  '& .MuiPickersOutlinedInput-root': {
    height: look.size.field,
    padding: '0 4px 0 11px',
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
  '& .MuiPickersSectionList-root': {
    padding: 0,
    opacity: 1,
    // The colour of the placeholder, which shows the date format.
    '&:not(:has([aria-valuenow]))': { color: look.icon.rest },
  },
});
const DayPicker = styled(DesktopDatePicker)(looks);
const TimePicker = styled(DesktopDateTimePicker)(looks);

/** The selected day is dark instead of red, because red is for buttons that decide something. */
const chosenDay = {
  '& .Mui-selected, & .Mui-selected:hover': { bgcolor: ({ look }: Theme) => `${look.icon.hover} !important` },
};

const asDay = (time: number | undefined): Dayjs | undefined => (time === undefined ? undefined : dayjs(time));

export function DateField({
  label,
  value,
  min,
  max,
  hasTime,
  disabled,
  onChange,
  onClear,
  beginsWithYear,
}: DateFieldProps) {
  const Picker = hasTime ? TimePicker : DayPicker;
  const given = useMemo(() => (value === undefined ? null : dayjs(value)), [value]);
  // The date that the user has entered; undefined if they have not changed the field. An incomplete date exists only in this
  // state, because `onChange` passes NaN for it.
  const [typed, setTyped] = useState<Dayjs | null>();
  return (
    <LocalizationProvider dateAdapter={AdapterDayjs} adapterLocale="ru" localeText={texts}>
      <Picker
        value={typed === undefined ? given : typed}
        minDate={asDay(min)}
        maxDate={asDay(max)}
        format={hasTime ? 'DD.MM.YYYY HH:mm' : 'DD.MM.YYYY'}
        disabled={disabled}
        closeOnSelect
        {...(beginsWithYear && { openTo: 'year', views: ['year', 'month', 'day'] })}
        dayOfWeekFormatter={(day) => day.format('dd')}
        slots={ICONS}
        slotProps={{
          textField: { slotProps: { input: { slotProps: { root: { 'aria-label': label } } } } },
          openPickerButton: { edge: false, sx: { color: ({ look }: Theme) => look.icon.rest } },
          desktopPaper: { sx: chosenDay },
        }}
        onChange={(day) => {
          setTyped(day);
          if (day === null && onClear) onClear();
          else onChange((hasTime ? day : day?.startOf('day'))?.valueOf() ?? NaN);
        }}
      />
    </LocalizationProvider>
  );
}
