import Button from '@mui/material/Button';
import MenuItem from '@mui/material/MenuItem';
import OutlinedInput from '@mui/material/OutlinedInput';
import Select from '@mui/material/Select';
import { styled } from '@mui/material/styles';
import { type FormEvent, useState } from 'react';
import { journalFilterSummary } from '../../store/journal/journalFilterSummary';
import { journalActions, type JournalFilter } from '../../store/journal/journalSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { AppCheckbox } from '../common/AppCheckbox';
import { DateField } from '../common/DateField';
import { useTabKey, useTabRoute } from '../shell/tabPlace';

const ALL = 'Выбрать все';
const LEVELS = { all: ALL, INFO: 'Информация', ERROR: 'Ошибка' } as const;

const Form = styled('form')(({ theme: { palette, typography } }) => ({
  display: 'grid',
  gridTemplateColumns: '120px minmax(0, 1fr) 76px minmax(0, 1fr)',
  alignItems: 'center',
  gap: '12px 0',
  padding: '20px 24px',
  ...typography.body2,
  color: palette.text.secondary,
  '& .between': { textAlign: 'center' },
  '& .wide': { gridColumn: '2 / -1' },
  '& .MuiInputBase-root': { width: '100%', height: 36 },
}));

/** Narrows the journal of a tab by section, level, days and text. */
export function JournalFilterPanel({ close }: { readonly close: () => void }) {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const route = useTabRoute();
  const entries = useAppSelector(({ logJournal }) => logJournal.journal[index]?.journalFile);
  const stored = useAppSelector(({ logJournal }) => logJournal.searchParams[index]);
  const initial = useAppSelector(({ logJournal }) => logJournal.searchParams.default!);
  const searchString = useAppSelector(({ user }) => user.searchString[route]);

  const [openedAt] = useState(Date.now);
  const timeOf = (timestamp?: string): number =>
    (timestamp && new Date(timestamp.replace(' ', 'T')).getTime()) || openedAt;
  const [first, last] = [timeOf(entries?.[0]?.timestamp), timeOf(entries?.at(-1)?.timestamp)];

  const [filter, setFilter] = useState<JournalFilter>(() => {
    const { service, level, fromDate, toDate, includesText, isActiveFilter } = stored ?? initial;
    return {
      service,
      level,
      fromDate: fromDate || first,
      toDate: toDate || last,
      includesText: isActiveFilter ? includesText : (searchString ?? ''),
      isActiveFilter: true,
    };
  });
  const change = (part: Partial<JournalFilter>): void => setFilter((before) => ({ ...before, ...part }));

  const names = Object.keys(filter.service);
  const chosen = names.filter((name) => filter.service[name]);
  const isAllChosen = chosen.length === names.length;
  const chooseSections = (picked: readonly string[]): void => {
    const isShown = (name: string): boolean => (picked.includes(ALL) ? !isAllChosen : picked.includes(name));
    change({ service: Object.fromEntries(names.map((name) => [name, isShown(name)])) });
  };

  function submit(event: FormEvent): void {
    event.preventDefault();
    dispatch(journalActions.setSearchSettings({ index, params: filter }));
    dispatch(userActions.setSearchString({ route, value: journalFilterSummary(filter) }));
    close();
  }

  return (
    <Form onSubmit={submit}>
      Дата
      <DateField
        label="Начало"
        value={filter.fromDate}
        min={first}
        max={filter.toDate}
        onChange={(fromDate) => change({ fromDate })}
      />
      <span className="between">–</span>
      <DateField
        label="Конец"
        value={filter.toDate}
        min={filter.fromDate}
        max={last}
        onChange={(toDate) => change({ toDate })}
      />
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
      <Button type="submit" variant="contained" sx={{ gridColumn: '4', justifySelf: 'end', mt: 0.5 }}>
        Поиск
      </Button>
    </Form>
  );
}
