import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { JournalEntry, JournalSettings } from '../../types/journal';
import { deleteTabData } from '../deleteTabData';
import { applySearch } from '../searchActions';
import { tabKey } from '../user/routes';

/** Everything here is kept by the tab's key: "0" for the current journal, a number for each opened archive. */
type ByTab<T> = Record<string, T>;

export interface JournalTabData {
  /** In file order, oldest first. */
  readonly journalFile?: readonly JournalEntry[];
  /** The archive's file name. */
  readonly journalName?: string;
  readonly journalPath?: string;
}

export interface JournalFilter {
  /** Section name to whether its entries are shown. */
  readonly service: Readonly<Record<string, boolean>>;
  readonly level: 'all' | 'INFO' | 'ERROR';
  /** The first and the last day of the range, each as its first millisecond. */
  readonly fromDate: number;
  readonly toDate: number;
  readonly includesText: string;
  readonly isActiveFilter: boolean;
}

export interface JournalState {
  journal: ByTab<JournalTabData>;
  selectedNoteId: string;
  checkedEntriesIds: readonly string[];
  /** The key of the next archive. */
  journalTabIndex: number;
  journalSettings: JournalSettings;
  isJournalLoading: boolean;
  /** "default" holds what the filter panel begins with. */
  searchParams: ByTab<JournalFilter>;
}

declare module '../state' {
  interface RootState {
    readonly logJournal: JournalState;
  }
}

const initialState: JournalState = {
  journal: {},
  selectedNoteId: '',
  checkedEntriesIds: [],
  journalTabIndex: 1,
  journalSettings: { maxsize: 64, level: 'info' },
  isJournalLoading: false,
  searchParams: {
    default: {
      service: { Почта: true, Контакты: true, Сертификаты: true, Документы: true },
      level: 'all',
      fromDate: 0,
      toDate: 0,
      includesText: '',
      isActiveFilter: false,
    },
  },
};

export const journalSlice = createSlice({
  name: 'journalSlice',
  reducerPath: 'logJournal',
  initialState,
  reducers: {
    /** Replaces what is given, keeps the rest. */
    saveJournal: (
      state,
      { payload }: PayloadAction<JournalTabData & { readonly index: string | number }>,
    ) => {
      const { index, journalFile, journalName, journalPath } = payload;
      state.journal[index] = {
        ...state.journal[index],
        // A frozen list is taken as it is: freezing a hundred thousand entries one by one takes too long.
        ...(journalFile && { journalFile: Object.freeze(journalFile) as JournalEntry[] }),
        ...(journalName && { journalName }),
        ...(journalPath && { journalPath }),
      };
    },
    changeSelectedNoteId: (state, { payload }: PayloadAction<string>) => {
      state.selectedNoteId = payload;
    },
    /** A list replaces what was ticked, one id joins it. */
    addToListOfCheckedEntries: (state, { payload }: PayloadAction<string | readonly string[]>) => {
      if (typeof payload !== 'string') state.checkedEntriesIds = [...payload];
      else if (!state.checkedEntriesIds.includes(payload)) state.checkedEntriesIds.push(payload);
    },
    removeFromListOfCheckedEntries: (state, { payload }: PayloadAction<string>) => {
      state.checkedEntriesIds =
        payload === 'all' ? [] : state.checkedEntriesIds.filter((id) => id !== payload);
    },
    setJournalTabIndex: (state) => {
      state.journalTabIndex++;
    },
    setJournalSettings: (state, { payload }: PayloadAction<JournalSettings>) => {
      state.journalSettings = payload;
    },
    changeJournalLoadState: (state, { payload }: PayloadAction<boolean>) => {
      state.isJournalLoading = payload;
    },
    setSearchSettings: (
      state,
      { payload: { index, params } }: PayloadAction<{ index: string; params: JournalFilter }>,
    ) => {
      state.searchParams[index] = params;
    },
    removeJornalFilter: (state, { payload }: PayloadAction<string>) => {
      delete state.searchParams[payload];
    },
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, (state, { payload: { route, index } }) => {
        if (route !== 'journal') return;
        delete state.journal[index];
        delete state.searchParams[index];
        state.checkedEntriesIds = [];
      })
      .addCase(applySearch, (state, { payload: { route, text } }) => {
        if (!text) delete state.searchParams[tabKey(route)];
        state.checkedEntriesIds = [];
      }),
});

export const journalActions = journalSlice.actions;
