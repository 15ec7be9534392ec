/*
 * Lets the user edit the conditions of a mail search in a local copy and writes them to the store
 * only on submit. The copy starts from the stored filter, each field merges its part into it
 * through `change`, and `submit` saves the whole and closes the form. Closing without submitting
 * therefore leaves the current search as it was. Saved letters are a separate flag in the store
 * but an entry of the folder list here, so the value is translated once when the form opens and
 * back again when it is submitted.
 */
import Button from '@mui/material/Button';
import MenuItem from '@mui/material/MenuItem';
import OutlinedInput from '@mui/material/OutlinedInput';
import Select from '@mui/material/Select';
import dayjs from 'dayjs';
import { type FormEvent, useState } from 'react';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailFilter } from '../../../types/letterLists';
import { EllipsisText } from '../../common/text/EllipsisText';
import { DateField } from '../../common/fields/DateField';
import { FilterGrid } from '../../common/fields/FilterGrid';
import { TickLine } from '../../common/fields/TickLine';
import { LETTER_STATUS, READ_STATUS } from './filterChips';

/**
 * The keys are fields of `MailFilter` and are used to read and write the copy. Their order is the
 * order on screen, and the first one receives the focus.
 */
const TEXTS = { From: 'От', To: 'Кому', Subject: 'Тема', containWords: 'Содержит слова' } as const;

/** Value of the choice "Сохранённые письма" in the list of folders. It is not the id of a folder. */
const SAVED = -1;

/**
 * A missing date stays undefined, but text that cannot be parsed gives `NaN`, which `??` does not
 * replace.
 */
const timeOf = (date: string | undefined): number | undefined => (date ? Date.parse(date) : undefined);

interface MailFilterSelectProps {
  readonly label: string;
  readonly value: string | number;
  readonly list: readonly { readonly name: string; readonly value: string | number }[];
  readonly onChange: (value: string | number) => void;
}

/** Keeps the menu as wide as the field, even if folders have long names. */
const MENU = { slotProps: { paper: { sx: { maxWidth: 0, maxHeight: 400 } } } } as const;

/**
 * Hands on the raw value of the menu, typed as string or number, so the callers convert it with
 * `Number` or `String` before storing it.
 */
const MailFilterSelect = ({ label, value, list, onChange }: MailFilterSelectProps) => (
  <Select
    className="wide"
    value={value}
    MenuProps={MENU}
    onChange={({ target }) => onChange(target.value)}
    slotProps={{ input: { 'aria-label': label } }}
  >
    {list.map((one) => (
      <MenuItem key={one.value} value={one.value}>
        <EllipsisText>{one.name}</EllipsisText>
      </MenuItem>
    ))}
  </Select>
);

/**
 * Turns a map of names into menu entries, in the order in which the map declares them. The key
 * becomes the stored value, the text becomes the visible name.
 */
const choices = (names: Readonly<Record<string, string>>) =>
  Object.entries(names).map(([value, name]) => ({ name, value }));

export function MailFilterForm({ close }: { readonly close: () => void }) {
  const dispatch = useAppDispatch();
  const stored = useAppSelector(({ messages }) => messages.filter);
  const folders = useAppSelector(
    ({ messages, mailAccounts }) => messages.folders[mailAccounts.choosedMailAccountId],
  );
  // Passing the function itself runs it just once, when the form is mounted. The end of the range
  // and the latest allowed date thus stay fixed while the user types.
  const [openedAt] = useState(Date.now);
  // The initial value is used only on mounting, so later changes of the stored filter do not reach
  // a form that is already open. A stored `localMessage` wins over the stored folder and selects
  // the entry -1.
  const [filter, setFilter] = useState<MailFilter>({
    ...stored,
    folder: stored.localMessage ? SAVED : stored.folder,
  });
  // Merges into the latest state instead of the one from this render, so two changes in quick
  // succession do not overwrite each other.
  const change = (part: Partial<MailFilter>): void => setFilter((before) => ({ ...before, ...part }));
  const from = timeOf(filter.fromDate);
  // An open end is shown as the time of opening, but `filter.toDate` stays undefined. Submitting
  // without touching the field therefore saves no end date.
  const to = timeOf(filter.toDate) ?? openedAt;
  // `toISOString` throws for an invalid date, so `NaN` becomes a missing condition. For the end
  // date the caller first moves the time to the end of the day: choosing 5 March gives
  // 23:59:59.999 of that day in local time, so letters of the whole day fall into the range.
  const asText = (time: number): string | undefined =>
    Number.isNaN(time) ? undefined : new Date(time).toISOString();

  function submit(event: FormEvent): void {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Undoes the translation from the start. Entry -1 is saved as folder 0 with `localMessage`
    // true, and folder 7 as folder 7 with `localMessage` false, which also clears an earlier
    // choice of saved letters.
    const isSaved = filter.folder === SAVED;
    dispatch(
      messagesActions.saveFilterParams({
        ...filter,
        folder: isSaved ? 0 : filter.folder,
        localMessage: isSaved,
      }),
    );
    close();
  }

  return (
    <FilterGrid onSubmit={submit}>
      {Object.entries(TEXTS).map(([key, label], index) => (
        <FilterText
          key={key}
          label={label}
          autoFocus={index === 0}
          value={filter[key as keyof typeof TEXTS]}
          onChange={(value) => change({ [key]: value })}
        />
      ))}
      Диапазон дат
      <DateField
        label="Начало"
        value={from}
        max={to}
        onChange={(time) => change({ fromDate: asText(time) })}
        onClear={() => change({ fromDate: undefined })}
      />
      <span className="between">–</span>
      <DateField
        label="Конец"
        value={to}
        min={from}
        max={openedAt}
        onChange={(time) => change({ toDate: asText(dayjs(time).endOf('day').valueOf()) })}
        onClear={() => change({ toDate: undefined })}
      />
      Искать в
      <MailFilterSelect
        label="Искать в"
        value={filter.folder}
        list={[
          { name: 'Вся почта', value: 0 },
          { name: 'Сохранённые письма', value: SAVED },
          ...(folders ?? []).map(({ id, decodedName }) => ({ name: decodedName ?? '', value: id })),
        ]}
        onChange={(folder) => change({ folder: Number(folder) })}
      />
      Статус прочтения
      <MailFilterSelect
        label="Статус прочтения"
        value={filter.readStatus}
        list={choices(READ_STATUS)}
        onChange={(readStatus) => change({ readStatus: String(readStatus) })}
      />
      Статус письма
      <MailFilterSelect
        label="Статус письма"
        value={filter.mesageStatus}
        list={choices(LETTER_STATUS)}
        onChange={(mesageStatus) => change({ mesageStatus: String(mesageStatus) })}
      />
      <span style={{ gridColumn: '2' }}>
        <TickLine
          label="С вложением"
          checked={filter.withAttachment}
          onChange={() => change({ withAttachment: !filter.withAttachment })}
        />
      </span>
      <Button type="submit" variant="contained" sx={{ gridColumn: '4', justifySelf: 'end' }}>
        Поиск
      </Button>
    </FilterGrid>
  );
}

interface FilterTextProps {
  readonly label: string;
  readonly value: string;
  readonly autoFocus: boolean;
  readonly onChange: (value: string) => void;
}

/**
 * Returns a fragment so that label and input remain separate children of the grid, like the bare
 * texts in the form. The visible label is not linked to the input, so `aria-label` repeats it for
 * screen readers.
 */
const FilterText = ({ label, value, autoFocus, onChange }: FilterTextProps) => (
  <>
    {label}
    <OutlinedInput
      className="wide"
      value={value}
      autoFocus={autoFocus}
      onChange={({ target }) => onChange(target.value)}
      slotProps={{ input: { 'aria-label': label } }}
    />
  </>
);
