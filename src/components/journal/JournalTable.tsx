/*
 * Draws the entries of one journal tab as a table whose selection, ticks, sorting and panel state
 * live in the store rather than in the component. The filtered rows come from
 * filterJournalEntries, and user actions are dispatched to the journal or user slice, from which
 * the next render reads the result. Selecting a row stores its id, while clicking or opening one
 * turns on the right panel, which also switches the table to its narrower set of columns.
 */
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import { filterJournalEntries } from '../../store/journal/filterJournalEntries';
import { journalActions } from '../../store/journal/journalSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import type { JournalEntry } from '../../types/journal';
import { type Status, StatusIcon } from '../common/icons/Status';
import type { FieldColumn } from '../common/table/column';
import { DataTable } from '../common/table/DataTable';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { useTabKey, useTabRoute } from '../shell/tabPlace';

const LEVELS: Readonly<Record<string, { readonly status: Status; readonly name: string }>> = {
  INFO: { status: 'info', name: 'Информация' },
  WARNING: { status: 'warning', name: 'Предупреждение' },
};
/**
 * Kept outside LEVELS because it is the fallback for any level without an entry there, not for one
 * particular key.
 */
const ERROR = { status: 'bad', name: 'Ошибка' } as const;

function Level({ level }: { readonly level: string }) {
  const { status, name } = LEVELS[level] ?? ERROR;
  return (
    <span style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
      <StatusIcon status={status} />
      {name}
    </span>
  );
}

/** Beside the panel, only three columns fit. The panel shows the rest. */
const COLUMNS: readonly FieldColumn<JournalEntry>[] = [
  {
    id: 'level',
    title: 'Уровень',
    share: 0.08,
    minWidth: 150,
    besidePanel: { share: 0.34 },
    cell: ({ level }) => <Level level={level} />,
  },
  {
    id: 'timestamp',
    title: 'Дата и время',
    share: 0.08,
    minWidth: 176,
    besidePanel: { share: 0.33 },
    // Digits of equal width keep the dates aligned from row to row.
    cell: ({ timestamp }) => (
      <span style={{ fontVariantNumeric: 'tabular-nums', letterSpacing: 0 }}>{timestamp}</span>
    ),
  },
  {
    id: 'service',
    title: 'Приложение',
    share: 0.1,
    minWidth: 120,
    besidePanel: { share: 0.33 },
    cell: ({ service }) => service,
  },
  {
    id: 'operation',
    title: 'Операция',
    share: 0.22,
    besidePanel: false,
    // The ordinary shares add up to 1 (0.08 + 0.08 + 0.1 + 0.22 + 0.52), and so do those beside
    // the panel (0.34 + 0.33 + 0.33), where this column and the next are left out.
    cell: ({ operation }) => operation,
  },
  {
    id: 'title',
    title: 'Событие',
    share: 0.52,
    besidePanel: false,
    // An entry may lack a title, and the default hands showDirectionMarks an empty string instead
    // of undefined.
    cell: ({ title = '' }) => showDirectionMarks(title),
  },
];

const idOf = ({ id }: JournalEntry): string => id;

export function JournalTable() {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const route = useTabRoute();
  const { notes } = useAppSelector((state) => filterJournalEntries(state, index));
  const selectedId = useAppSelector(({ logJournal }) => logJournal.selectedNoteId[index]);
  const ticked = useAppSelector(({ logJournal }) => logJournal.checkedEntriesIds[index]);
  const isLoading = useAppSelector(({ logJournal }) => logJournal.isJournalLoading);
  // Tests for the key, not its value, so a journal with empty search parameters still counts as
  // filtered.
  const isFiltered = useAppSelector(({ logJournal }) => index in logJournal.searchParams);
  // Sorting is stored by route, unlike the selection and ticks, which use the tab key. The onSort
  // handler below has to write under the same route.
  const sort = useAppSelector(({ user }) => user.sortParams[route]);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  return (
    <DataTable
      name="journal"
      label="События"
      columns={COLUMNS}
      isBesidePanel={isPanelShown}
      rows={notes}
      idOf={idOf}
      sort={sort}
      onSort={(data) => dispatch(userActions.changeSortParams({ index: route, data }))}
      selectedId={selectedId}
      onSelect={({ id }) => dispatch(journalActions.changeSelectedNoteId({ index, id }))}
      onClick={() => dispatch(userActions.setShowRightPanel(true))}
      onOpen={() => dispatch(userActions.setShowRightPanel(true))}
      ticked={ticked}
      onTick={(id) => dispatch(journalActions.addToListOfCheckedEntries({ index, id }))}
      isLoading={isLoading}
      empty={<EmptyTabPlaceholder tab="journal" isFiltered={isFiltered} />}
    />
  );
}
