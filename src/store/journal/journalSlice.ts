import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { APP_WITH_MAIL } from '../../constants/build';
import type { FileFacts } from '../../types/fileInfo';
import type { JournalEntry, JournalSettings } from '../../types/journal';
import { deleteTabData } from '../deleteTabData';
import { applySearch, clearSearch } from '../searchActions';
import { setterOf } from '../setterOf';
import { routeFamily, tabKey } from '../user/routes';
import { userActions } from '../user/userSlice';

/** Values by the key of the tab: "0" for the current journal, or a number for each old journal file that is open. */
type ByTab<T> = Record<string, T>;

export interface JournalTabData {
  readonly journalFile?: readonly JournalEntry[];
  /** File name of an old journal. */
  readonly journalName?: string;
  readonly journalPath?: string;
  /** State of the file when it was read. */
  readonly journalFacts?: FileFacts;
}

export interface JournalSearchParams {
  /** By section name: whether its entries are shown. */
  readonly service: Readonly<Record<string, boolean>>;
  readonly level: 'all' | 'INFO' | 'ERROR';
  /** First and last day of the range, in milliseconds since the epoch. `fromDate` is the start of its day. */
  readonly fromDate: number;
  readonly toDate: number;
  readonly includesText: string;
  readonly isActiveFilter: boolean;
}

export interface JournalState {
  journal: ByTab<JournalTabData>;
  selectedNoteId: ByTab<string>;
  checkedEntriesIds: ByTab<readonly string[]>;
  /** Key for the next tab with an old journal file. */
  journalTabIndex: number;
  journalSettings: JournalSettings;
  isJournalLoading: boolean;
  /** The key "default" has the initial values for the filter panel. */
  searchParams: ByTab<JournalSearchParams>;
}

declare module '../state' {
  interface RootState {
    readonly logJournal: JournalState;
  }
}

const initialState: JournalState = {
  journal: {},
  selectedNoteId: {},
  checkedEntriesIds: {},
  journalTabIndex: 1,
  journalSettings: { maxsize: 64, level: 'info' },
  isJournalLoading: false,
  searchParams: {
    default: {
      service: { ...(APP_WITH_MAIL && { Почта: true }), Контакты: true, Сертификаты: true, Документы: true },
      level: 'all',
      fromDate: 0,
      toDate: 0,
      includesText: '',
      isActiveFilter: false,
    },
  },
};

/**
 * Immer skips lists that are already frozen. Otherwise it would walk through a hundred thousand entries, which takes too long.
 */
const frozen = <T>(list: readonly T[]): T[] => Object.freeze(list) as T[];

/**
 * Unticks and deselects all entries. Call this when other entries are shown, or else hidden ones would stay ticked. The table
 * then selects its first row.
 */
function clearSelection(state: JournalState, index: string): void {
  delete state.checkedEntriesIds[index];
  delete state.selectedNoteId[index];
}

const set = setterOf<JournalState>();

export const journalSlice = createSlice({
  name: 'journalSlice',
  reducerPath: 'logJournal',
  initialState,
  reducers: {
    /** Only replaces the properties that are given. */
    saveJournal: (state, { payload }: PayloadAction<JournalTabData & { readonly index: string }>) => {
      const { index, journalFile, journalName, journalPath, journalFacts } = payload;
      // Ids are line numbers, so they mean other entries in another file.
      if (journalPath && journalPath !== state.journal[index]?.journalPath) clearSelection(state, index);
      state.journal[index] = {
        ...state.journal[index],
        ...(journalFile && { journalFile: frozen(journalFile) }),
        ...(journalName && { journalName }),
        ...(journalPath && { journalPath }),
        ...(journalFacts && { journalFacts }),
      };
    },
    changeSelectedNoteId: (
      state,
      { payload: { index, id } }: PayloadAction<{ index: string; id: string }>,
    ) => {
      state.selectedNoteId[index] = id;
    },
    /** A list replaces the ticked entries. A single id is added to them. */
    addToListOfCheckedEntries: (
      state,
      { payload: { index, id } }: PayloadAction<{ index: string; id: string | readonly string[] }>,
    ) => {
      const ticked = state.checkedEntriesIds[index] ?? [];
      if (typeof id !== 'string') state.checkedEntriesIds[index] = frozen(id);
      else if (!ticked.includes(id)) state.checkedEntriesIds[index] = [...ticked, id];
    },
    removeFromListOfCheckedEntries: (
      state,
      { payload: { index, id } }: PayloadAction<{ index: string; id: string }>,
    ) => {
      state.checkedEntriesIds[index] =
        id === 'all' ? [] : (state.checkedEntriesIds[index] ?? []).filter((ticked) => ticked !== id);
    },
    setJournalTabIndex: (state) => {
      state.journalTabIndex++;
    },
    setJournalSettings: set('journalSettings'),
    changeJournalLoadState: set('isJournalLoading'),
    setSearchSettings: (
      state,
      { payload: { index, params } }: PayloadAction<{ index: string; params: JournalSearchParams }>,
    ) => {
      state.searchParams[index] = params;
      clearSelection(state, index);
    },
    removeJornalFilter: (state, { payload }: PayloadAction<string>) => {
      delete state.searchParams[payload];
    },
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, (state, { payload: { route, index } }) => {
        if (route !== 'journal') return;
        for (const kept of [
          state.journal,
          state.searchParams,
          state.checkedEntriesIds,
          state.selectedNoteId,
        ]) {
          delete kept[index];
        }
      })
      .addCase(applySearch, (state, { payload: { route } }) => {
        if (routeFamily(route) !== 'journal') return;
        // The typed text replaces the summary of the filter in the search box, so remove the filter, too.
        delete state.searchParams[tabKey(route)];
        clearSelection(state, tabKey(route));
      })
      .addCase(clearSearch, (state, { payload: { route } }) => {
        // The search box no longer shows the filter, so the user would not know why entries are hidden.
        if (routeFamily(route) === 'journal') delete state.searchParams[tabKey(route)];
      })
      .addCase(userActions.changeSortParams, (state, { payload: { index: route } }) => {
        if (routeFamily(route) === 'journal') delete state.selectedNoteId[tabKey(route)];
      }),
});

export const journalActions = journalSlice.actions;
