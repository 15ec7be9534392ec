/*
 * Combines the change functions of several modules into one Redux slice and adds the changes that
 * concern whole tabs. A dispatched action reaches a function that takes the state and the payload
 * and edits the state in place. Opening a tab stores its files under a route built from a counter
 * and then raises the counter; closing it deletes the entries under that same route. The slice
 * also reacts to two actions defined elsewhere, for closed tabs and removed certificates.
 */
import { createSlice } from '@reduxjs/toolkit';
import { withoutDraftProxy } from '../withoutDraftProxy';
import { certificateRemoved } from '../certificateRemoved';
import { type ClosedTab, deleteTabData } from '../deleteTabData';
import { reducerOf } from '../reducerOf';
import { setterOf } from '../setterOf';
import { signsWith } from '../signProfiles/signsWith';
import { type DocumentList, type DocumentsState, initialDocumentsState } from './documentsState';
import * as progress from './run/progress';
import { signRoute, verifyRoute } from './run/run';
import { noteChecked, noteListed, noteSeen } from './seen';
import * as stamp from './stamp/changes';
import * as archive from './tab/archive';
import * as files from './tab/files';
import * as report from './tab/report';
import * as settings from './tab/settings';
import * as tree from './verify/tree';

/**
 * Infers the payload of each change function, so that the action creators are typed without a
 * second declaration. `reducersOf` wraps whatever a module exports at run time, so a helper or
 * constant exported there would become a reducer too.
 */
type Reducers<Changes> = {
  [Name in keyof Changes]: Changes[Name] extends (state: DocumentsState, payload: infer Payload) => void
    ? ReturnType<typeof reducerOf<DocumentsState, Payload>>
    : never;
};

/** Turns each exported function of a module into a reducer of the same name. */
const reducersOf = <Changes extends object>(changes: Changes): Reducers<Changes> =>
  Object.fromEntries(
    Object.entries(changes as Record<string, (state: DocumentsState, payload: never) => void>).map(
      ([name, change]) => [name, reducerOf(change)],
    ),
  ) as Reducers<Changes>;

const set = setterOf<DocumentsState>();

/** Ticked rows of the documents screen, in the order of the list; undefined if none is ticked. */
const ticked = (state: DocumentsState, list: DocumentList): DocumentList | undefined => {
  // Ticks may belong to rows of another list. If none of them is in this one, the result is an
  // empty list, not undefined, and the new tab then gets an empty entry.
  const ids = new Set(state.idsOfSelectedLocalDocuments);
  return ids.size > 0 ? list.filter(({ id }) => id && ids.has(id)) : undefined;
};

/** Stores the files of a new tab, by default the ticked ones, and increments the tab number. */
const openWith = (
  number: 'processFileTabIndex' | 'reverseProcessTabIndex',
  route: (key: number) => string,
  listOf: (state: DocumentsState) => DocumentList,
) =>
  reducerOf((state: DocumentsState, payload: { readonly data?: DocumentList } | undefined) => {
    // Only missing data falls back to the ticks; an empty array is used as it is.
    const seeds = payload?.data ?? ticked(state, listOf(state));
    if (seeds) {
      noteListed(state, seeds);
      // The counter must be read before it is incremented below. At 0 the files go to the route
      // for key 0, and the next tab gets 1.
      state.uploadedForProcessFiles[route(state[number])] = seeds;
    }
    // Runs even when there are no files to store, so that two tabs never share a number.
    state[number]++;
  });

function forgetTab(state: DocumentsState, { route, index }: ClosedTab): void {
  // Must match the keys used on opening: "processFileTab" and "0" give "/processFileTab/:0".
  const fullRoute = `/${route}/:${index}`;
  if (route === 'documents') {
    state.idsOfSelectedLocalDocuments = [];
    delete state.selectedDocumentId['/documents'];
    return;
  }
  // These are references into the state, so deleting from them below changes the state itself.
  const shared = [state.uploadedForProcessFiles, state.idsOfCheckedDocuments, state.selectedDocumentId];
  // Lists the maps that lose their entry for the route. An unknown kind of tab yields an empty
  // list and changes nothing.
  const kept =
    route === 'processFileTab' || route === 'reverseProcessTab'
      ? [
          ...shared,
          state.processProps,
          state.processOperations,
          state.reverseNodes,
          state.selectedSignDocumentsInSignMaster,
        ]
      : route === 'processResult' || route === 'reverseProcessResult'
        ? [...shared, state.processResultStatus, state.processedFiles, state.processingLine, state.runs]
        : [];
  for (const byRoute of kept) delete byRoute[fullRoute];
}

/**
 * In `reducers`, a later entry replaces an earlier one of the same name without an error, so
 * exported names must be unique across the modules.
 */
export const documentsSlice = createSlice({
  name: 'documentsSlice',
  reducerPath: 'documents',
  initialState: initialDocumentsState,
  reducers: {
    ...reducersOf(archive),
    ...reducersOf(files),
    ...reducersOf(report),
    ...reducersOf(settings),
    ...reducersOf(stamp),
    ...reducersOf(progress),
    ...reducersOf(tree),
    noteSeen: reducerOf(noteSeen),
    noteChecked: reducerOf(noteChecked),
    setDepartmentToDisplay: set('departmentToDisplay'),
    setDocumentsLoading: set('isDocumentsLoading'),
    setSavingRoutes: set('savingRoutes'),
    setSearchStrOnPanel: set('searchStrOnPanel'),
    setShowMCHDPanel: (state) => {
      state.showMCHDPanel = !state.showMCHDPanel;
    },
    setSignAndEncryptIndex: openWith('processFileTabIndex', signRoute, (state) =>
      state.departmentToDisplay === 'documents' ? state.localDocuments : state.attachedDocuments,
    ),
    setReverseProcessTabIndex: openWith(
      'reverseProcessTabIndex',
      verifyRoute,
      ({ localDocuments }) => localDocuments,
    ),
    /** Adds files to the next new tab in several calls. The last call increments the tab number. */
    addSignAndEncryptIndex: reducerOf(
      (state: DocumentsState, payload: { index: string; data: DocumentList; isLast: boolean }) => {
        // `index` is the full route, not a number, and has to be the same in all calls for one
        // tab. Batches of two files and one file, the second with `isLast`, give a list of three
        // and raise the counter once.
        const { index, data, isLast } = payload;
        noteListed(state, data);
        state.uploadedForProcessFiles[index] = [...(state.uploadedForProcessFiles[index] ?? []), ...data];
        if (isLast) state.processFileTabIndex++;
      },
    ),
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, reducerOf(forgetTab))
      .addCase(certificateRemoved, (state, { payload: certificate }) => {
        // This loop only reads the settings; the change itself goes through `state`.
        for (const [index, props] of Object.entries(withoutDraftProxy(state.processProps))) {
          const { signCertificate } = props;
          if (signsWith({ selectedCertificateOfSign: signCertificate }, certificate)) {
            // Calls the change function directly, because a reducer must not dispatch. It works on
            // the same draft, so all affected tabs change in one update.
            settings.changeSignCertificate(state, { index, remove: true });
          }
        }
      }),
});

export const documentsActions = documentsSlice.actions;
