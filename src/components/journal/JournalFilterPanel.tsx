/*
 * Lets the user edit the filter of the journal and applies it only on submit. The form shows the
 * stored filter, limited to the period that the loaded entries cover, with the unsaved `changes`
 * laid over it. Submitting checks the period, then stores the filter, writes its summary into the
 * search field of the tab and closes the panel. A refused submit keeps the panel open and shows
 * the error.
 */
import Button from '@mui/material/Button';
import FormHelperText from '@mui/material/FormHelperText';
import MenuItem from '@mui/material/MenuItem';
import OutlinedInput from '@mui/material/OutlinedInput';
import Select from '@mui/material/Select';
import dayjs from 'dayjs';
import { type FormEvent, useMemo, useState } from 'react';
import { shortDate } from '../../shared/text/dates';
import { journalFilterSummary } from '../../store/journal/journalFilterSummary';
import { journalActions, type JournalSearchParams } from '../../store/journal/journalSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import type { JournalEntry } from '../../types/journal';
import { AppCheckbox } from '../common/fields/AppCheckbox';
import { DateField } from '../common/fields/DateField';
import { FieldError } from '../common/fields/FieldError';
import { FilterGrid } from '../common/fields/FilterGrid';
import { useTabKey, useTabRoute } from '../shell/tabPlace';

/**
 * Serves both as the text and as the value of the menu item, so `chooseSections` recognizes it by
 * comparing strings. No section may have this name.
 */
const ALL = 'Выбрать все';
/**
 * The keys are the values kept in `filter.level`, and the texts are only for display.
 */
const LEVELS = { all: ALL, INFO: 'Информация', ERROR: 'Ошибка' } as const;

/** Compares all entries. The first one is not always the earliest, because the clock may have been set back. */
function earliestAndLatest(entries: readonly JournalEntry[] = []): readonly [string, string] {
  // Timestamps are compared as strings, which matches their order in time as long as they all have
  // the same format with the largest unit first. For '10:00', '' and '09:30' the result is '09:30'
  // and '10:00'. Without any timestamp both stay empty.
  let [earliest, latest] = ['', ''];
  for (const { timestamp = '' } of entries) {
    // An empty timestamp must be skipped here, because it sorts before all others. The next line
    // needs no such check, since an empty string is never greater.
    if (timestamp && (!earliest || timestamp < earliest)) earliest = timestamp;
    if (timestamp > latest) latest = timestamp;
  }
  return [earliest, latest];
}

/** Returns the error text for an invalid period. `first` is the start of the first day in the journal, `last` the latest time. */
function daysError(
  { fromDate, toDate }: JournalSearchParams,
  first: number,
  last: number,
): string | undefined {
  // Written as a negated condition so that `NaN` is refused too: comparisons with it are false.
  // Only one bound is checked for each date, because the order check below covers the others.
  if (!(fromDate >= first && toDate <= last))
    return `Укажите дни с ${shortDate(first)} по ${shortDate(last)}`;
  // Equal values are allowed, so the start and the end may coincide.
  return fromDate > toDate ? 'Начало позже конца' : undefined;
}

/** Filters the journal of a tab by section, level, period and text. */
export function JournalFilterPanel({ close }: { readonly close: () => void }) {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const route = useTabRoute();
  const entries = useAppSelector(({ logJournal }) => logJournal.journal[index]?.journalFile);
  const stored = useAppSelector(({ logJournal }) => logJournal.searchParams[index]);
  // The filter kept under `default` must exist in the store, because it is the base for tabs that
  // have not set their own.
  const initial = useAppSelector(({ logJournal }) => logJournal.searchParams.default!);
  const searchString = useAppSelector(({ user }) => user.searchString[route]);
  // While loading, the search button is disabled, because the earliest date is not known yet.
  const isLoading = useAppSelector(({ logJournal }) => logJournal.isJournalLoading);

  // Read once when the panel opens. Calling `Date.now()` on each render would shift the limits of
  // an empty journal while the user is typing.
  const [openedAt] = useState(Date.now);
  const [earliest, latest] = useMemo(() => earliestAndLatest(entries), [entries]);
  // Replaces the space with `T` to get the ISO form that `Date` parses. An empty or unreadable
  // timestamp gives `NaN`, and `||` then falls back to the opening time. For an empty journal the
  // period thus runs from the start of the current day to the moment of opening.
  const timeOf = (timestamp: string): number => new Date(timestamp.replace(' ', 'T')).getTime() || openedAt;
  // Moved back to the start of the day, or else choosing the first day itself would count as too
  // early.
  const first = dayjs(timeOf(earliest)).startOf('day').valueOf();
  const last = timeOf(latest);
  // With limits of 100 and 200, a time of 50 becomes 100, 250 becomes 200, and 150 stays as it is.
  const within = (time: number): number => Math.min(Math.max(time, first), last);

  // Holds only the fields that the user has edited. The others are derived anew on each render, so
  // they follow when the entries finish loading.
  const [changes, setChanges] = useState<Partial<JournalSearchParams>>({});
  const change = (part: Partial<JournalSearchParams>): void =>
    setChanges((before) => ({ ...before, ...part }));
  const applied = stored ?? initial;
  // The order of the spreads matters. `changes` comes last and is not limited by `within`, so a
  // wrong date stays as entered and `daysError` can refuse it. A `toDate` of 0 means no end and
  // becomes `last`. If no filter is active yet, the text starts with what is in the search field.
  const filter: JournalSearchParams = {
    ...applied,
    // The journal may have started a new file since the filter was set, so limit the period to the dates in this file.
    fromDate: within(applied.fromDate),
    toDate: within(applied.toDate || last),
    includesText: applied.isActiveFilter ? applied.includesText : (searchString ?? ''),
    isActiveFilter: true,
    ...changes,
  };
  // Counts refused submits. The error stays hidden until the first one, and each further one
  // changes the keys of the date fields, which mounts them anew.
  const [refusals, setRefusals] = useState(0);
  const error = daysError(filter, first, last);

  const names = Object.keys(filter.service);
  const chosen = names.filter((name) => filter.service[name]);
  // Also true if there are no sections at all, since 0 equals 0.
  const isAllChosen = chosen.length === names.length;
  const chooseSections = (picked: readonly string[]): void => {
    // `ALL` is never part of the value given to the select, so finding it in `picked` means that
    // it has just been clicked. With A on and B off, the click gives both on; a second click gives
    // both off. Otherwise the new list is taken as it is.
    const isShown = (name: string): boolean => (picked.includes(ALL) ? !isAllChosen : picked.includes(name));
    // Rebuilds the record from all names, so that sections switched off remain as `false` and do
    // not vanish from the menu.
    change({ service: Object.fromEntries(names.map((name) => [name, isShown(name)])) });
  };

  function submit(event: FormEvent): void {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    if (error) {
      setRefusals(refusals + 1);
      return;
    }
    // Stores the complete filter with `isActiveFilter` set. When the panel is opened again, the
    // text therefore comes from the stored filter and not from the search field, which by then
    // holds the summary written in the next line.
    dispatch(journalActions.setSearchSettings({ index, params: filter }));
    dispatch(userActions.setSearchString({ route, value: journalFilterSummary(filter) }));
    close();
  }

  return (
    <FilterGrid sx={{ gridTemplateColumns: '120px minmax(0, 1fr) 76px minmax(0, 1fr)' }} onSubmit={submit}>
      Дата
      {/* The key resets the field after an error, or else new digits would be appended to those typed before. */}
      <DateField
        key={`from${refusals}`}
        label="Начало"
        value={filter.fromDate}
        min={first}
        max={filter.toDate}
        onChange={(fromDate) => change({ fromDate })}
      />
      <span className="between">–</span>
      <DateField
        key={`to${refusals}`}
        label="Конец"
        value={filter.toDate}
        min={filter.fromDate}
        max={last}
        onChange={(toDate) => change({ toDate })}
      />
      {refusals > 0 && error && (
        <FormHelperText error role="alert" className="wide" sx={{ mt: -1 }}>
          <FieldError text={error} />
        </FormHelperText>
      )}
      Приложение
      <Select
        multiple
        displayEmpty
        value={chosen}
        onChange={({ target: { value } }) => chooseSections(value as string[])}
        renderValue={() => (isAllChosen ? ALL : chosen.join(', '))}
        slotProps={{ input: { 'aria-label': 'Приложение' } }}
      >
        {[ALL, ...names].map((name) => (
          <MenuItem key={name} value={name}>
            <AppCheckbox
              checked={name === ALL ? isAllChosen : filter.service[name]}
              tabIndex={-1}
              sx={{ ml: -1, width: 24 }}
            />
            {name}
          </MenuItem>
        ))}
      </Select>
      <span className="between">Уровень</span>
      <Select
        value={filter.level}
        onChange={({ target }) => change({ level: target.value })}
        slotProps={{ input: { 'aria-label': 'Уровень' } }}
      >
        {Object.entries(LEVELS).map(([level, name]) => (
          <MenuItem key={level} value={level}>
            {name}
          </MenuItem>
        ))}
      </Select>
      <label htmlFor="journal-text">Содержит текст</label>
      <OutlinedInput
        id="journal-text"
        className="wide"
        autoFocus
        value={filter.includesText}
        onChange={({ target }) => change({ includesText: target.value })}
      />
      <Button
        type="submit"
        variant="contained"
        disabled={isLoading}
        sx={{ gridColumn: '4', justifySelf: 'end', mt: 0.5 }}
      >
        Поиск
      </Button>
    </FilterGrid>
  );
}
