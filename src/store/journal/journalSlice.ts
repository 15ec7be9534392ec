import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { APP_WITH_MAIL } from '../../constants/build';
import type { FileFacts } from '../../types/fileInfo';
import type { JournalEntry, JournalSettings } from '../../types/journal';
import { deleteTabData } from '../deleteTabData';
import { applySearch, clearSearch } from '../searchActions';
import { setterOf } from '../setterOf';
import { routeFamily, tabKey } from '../user/routes';
import { userActions } from '../user/userSlice';

/** By the tab's key: "0" for the current journal, a number for each opened archive. */
type ByTab<T> = Record<string, T>;

export interface JournalTabData {
  /** In file order, oldest first. */
  readonly journalFile?: readonly JournalEntry[];
  /** The archive's file name. */
  readonly journalName?: string;
  readonly journalPath?: string;
  /** As the file was when it was read. */
  readonly journalFacts?: FileFacts;
}

export interface JournalSearchParams {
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
  selectedNoteId: ByTab<string>;
  checkedEntriesIds: ByTab<readonly string[]>;
  /** The key of the next archive. */
  journalTabIndex: number;
  journalSettings: JournalSettings;
  isJournalLoading: boolean;
  /** "default" holds what the filter panel begins with. */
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

/** A frozen list is taken as it is: looking at a hundred thousand entries one by one takes too long. */
const whole = <T>(list: readonly T[]): T[] => Object.freeze(list) as T[];

/** Another choice of entries: ticks on rows out of sight would surprise, and the first row is shown. */
function beginAnew(state: JournalState, index: string): void {
  delete state.checkedEntriesIds[index];
  delete state.selectedNoteId[index];
}

const set = setterOf<JournalState>();

export const journalSlice = createSlice({
  name: 'journalSlice',
  reducerPath: 'logJournal',
  initialState,
  reducers: {
    /** Replaces what is given, keeps the rest. */
    saveJournal: (state, { payload }: PayloadAction<JournalTabData & { readonly index: string }>) => {
      const { index, journalFile, journalName, journalPath, journalFacts } = payload;
      // The same numbers mean other entries in another file.
      if (journalPath && journalPath !== state.journal[index]?.journalPath) beginAnew(state, index);
      state.journal[index] = {
        ...state.journal[index],
        ...(journalFile && { journalFile: whole(journalFile) }),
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
    /** A list replaces what was ticked, one id joins it. */
    addToListOfCheckedEntries: (
      state,
      { payload: { index, id } }: PayloadAction<{ index: string; id: string | readonly string[] }>,
    ) => {
      const ticked = state.checkedEntriesIds[index] ?? [];
      if (typeof id !== 'string') state.checkedEntriesIds[index] = whole(id);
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
      beginAnew(state, index);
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
        // What is typed takes the place of the filter's summary, and so of the filter.
        delete state.searchParams[tabKey(route)];
        beginAnew(state, tabKey(route));
      })
      .addCase(clearSearch, (state, { payload: { route } }) => {
        // The filter without its summary would narrow the journal unseen.
        if (routeFamily(route) === 'journal') delete state.searchParams[tabKey(route)];
      })
      .addCase(userActions.changeSortParams, (state, { payload: { index: route } }) => {
        if (routeFamily(route) === 'journal') delete state.selectedNoteId[tabKey(route)];
      }),
});

export const journalActions = journalSlice.actions;
