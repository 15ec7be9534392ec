/*
 * Combines the tab, notice and search functions into one Redux slice. Those functions take the
 * state and a plain payload, and `by` adapts them to reducers, while `set` and `next` build
 * reducers for a single field. Reducers change the state in place, which Redux Toolkit allows
 * because it passes them an Immer draft. Actions defined outside the slice, such as the one for a
 * closed tab, are handled in `extraReducers`.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { type ClosedTab, deleteTabData } from '../deleteTabData';
import { reducerOf as by } from '../reducerOf';
import { applySearch, clearSearch } from '../searchActions';
import { setterOf } from '../setterOf';
import * as errors from './errors';
import { routeFamily, tabKey } from './routes';
import * as search from './search';
import { selectCurrentRoute } from './selectors';
import * as tabs from './tabs';
import { type AppEvaluation, type ColumnWidths, initialUserState, type UserState } from './userState';

const set = setterOf<UserState>();

/**
 * Names of the fields whose type is exactly a number. `messageHeaderHeight` may be undefined and
 * so drops out, and `-?` keeps undefined itself out of the resulting union.
 */
type Counter = { [K in keyof UserState]-?: UserState[K] extends number ? K : never }[keyof UserState];
const next = (key: Counter) => (state: UserState) => {
  state[key]++;
};

/**
 * Deletes the state of a closed tab. Search text and sort order are stored by full route, which is "/route" or "/route/:index".
 */
function forgetTab(state: UserState, { route, index }: ClosedTab): void {
  const forms = Object.entries(state.changedForms);
  // Compares both the screen and the key, so `{ route: 'journal', index: '1' }` matches
  // "/journal/:1" but not "/journal/:10".
  const isOfTab = (place: string): boolean => routeFamily(place) === route && tabKey(place) === index;
  const others = forms.filter(([, place]) => !isOfTab(place));
  // Assigns a new object only if a form was removed. Otherwise the reference would change, and
  // whatever depends on it would see a change that did not happen.
  if (others.length < forms.length) state.changedForms = Object.fromEntries(others);
  // Remove the question whether to close this tab: it was being saved at that time, and has now closed by itself.
  if (!state.closing?.isQuitting && state.closing?.routes.every(isOfTab)) delete state.closing;
  // A closed tab with index "0" may have a route without a key, so both spellings are tried:
  // "/documents" and "/documents/:0". Deleting an entry that does not exist does nothing.
  for (const fullRoute of [`/${route}`, `/${route}/:${index}`]) {
    delete state.searchString[fullRoute];
    // Keep the sort order of the mail list for the next time that its tab is opened.
    if (route !== 'mail') delete state.sortParams[fullRoute];
  }
}

export const userSlice = createSlice({
  name: 'userSlice',
  reducerPath: 'user',
  initialState: initialUserState,
  reducers: {
    createNewTab: by(tabs.createNewTab),
    changeCurrentTab: by(tabs.changeCurrentTab),
    setCurrentTab: by(tabs.setCurrentTab),
    closeTab: by(tabs.closeTab),
    closeTabs: by(tabs.closeTabs),
    askBeforeClosing: set('closing'),
    /** Stores that a form has unsaved changes, or, if `route` is undefined, that it has none. */
    noteForm: by((state, { form, route }: { form: string; route?: string }) => {
      // Takes the form out first, so an undefined `route` leaves it out and any other value adds
      // it again with its current route.
      const { [form]: _, ...others } = state.changedForms;
      state.changedForms = route === undefined ? others : { ...others, [form]: route };
    }),
    deleteTab: by(tabs.deleteTab),
    deleteAllExceptThisTab: by(tabs.deleteAllExceptThisTab),
    deleteTabsStartingFromIndex: by(tabs.deleteTabsStartingFromIndex),
    setHomeTab: by(tabs.setHomeTab),
    setTabEventLog: by(tabs.setTabEventLog),
    markTab: by((state, route: string) => tabs.markTab(state, route)),

    addToSearchHistory: by(search.addToSearchHistory),
    removeFromSearchHistory: by(search.removeFromSearchHistory),
    changeSortParams: by(search.changeSortParams),
    setColumnWidths: by((state, { list, widths }: { list: string; widths: ColumnWidths }) => {
      // Replaces the whole record of the list, so `widths` must also contain the columns that were
      // resized earlier.
      state.columnWidths[list] = widths;
    }),
    /** The default for `route` is the current tab. */
    setSearchString: by((state, { value, route }: { value: string; route?: string }) => {
      // On the start page there is no current tab, and the text is stored under `startTabRoute`.
      state.searchString[route ?? selectCurrentRoute({ user: state })] = value;
    }),

    saveErrorMsg: by(errors.saveErrorMsg),
    saveGlobalErrors: by(errors.saveGlobalErrors),
    changePassingNotice: by(errors.changePassingNotice),
    saveErrorMailing: by(errors.saveErrorsOf('mailingErrors', 'idMailing')),
    saveErrorRule: by(errors.saveErrorsOf('ruleErrors', 'idRule')),
    deleteOneErrorMsg: by(errors.deleteOneErrorMsg),
    deleteAllErrorMsg: by(errors.deleteAllErrorMsg),
    viewAllMsgInTab: by(errors.viewAllMsgInTab),
    setPopUpIsViewed: by((state, { routeName, value }: { routeName: string; value: boolean }) => {
      state.popUpIsViewed[routeName] = value;
    }),
    // Resets the flag of the whole window. The marks on single tabs are separate and stay until
    // those tabs are shown.
    resetHasNewError: (state) => {
      state.hasNewError = false;
    },

    changeDrawerState: (state) => {
      state.drawerIsOpen = !state.drawerIsOpen;
    },
    setShowRightPanel: set('showRightPanel'),
    changeWidthRightPanel: set('widthRightPanel'),
    setShowPersonInfo: set('showPersonInfo'),
    setShowCertificateInfo: set('showCertificateInfo'),
    setSignDetailsRoute: set('signDetailsRoute'),
    setMessageToShow: set('messageToShow'),
    setSearchStringInPanel: set('searchStringInPanel'),
    saveMessageHeaderHeight: set('messageHeaderHeight'),
    saveAttachedFilesHeight: set('attachedFilesHeight'),

    setNewContactIndex: next('newContactIndex'),
    setAddMailAccountIndex: next('addMailAccountIndex'),
    setAddLdapAdressBookIndex: next('addLdapAdressBookIndex'),
    incrementAddCardDavAdressBookIndex: next('addCardDavAdressBookIndex'),
    setAddLocalAdressBookIndex: next('addLocalAdressBookIndex'),

    saveSystemInfo: by((state, systemInfo: UserState['aboutInfo']['systemInfo']) => {
      // Keeps the provider half, which is saved separately. Once `platform` is filled,
      // `selectIsProviderMissing` relies on `isCspAvailable`, which is initially false until
      // `saveProviderInfo` sets it.
      state.aboutInfo = { ...state.aboutInfo, systemInfo };
    }),
    saveProviderInfo: by((state, providerInfo: UserState['aboutInfo']['providerInfo']) => {
      state.aboutInfo = { ...state.aboutInfo, providerInfo };
    }),
    changeAppEvaluation: set('appEvaluation') as (
      state: UserState,
      action: PayloadAction<AppEvaluation>,
    ) => void,
    changeShowQuitDialog: by((state, isAsked: boolean) => {
      state.showQuitDialog = isAsked;
      // Reset this only when the dialog opens, or else its text would change while it fades out.
      if (isAsked) state.isWorkOver = false;
    }),
    // Does nothing while the dialog is closed, because the flag describes work that ended under an
    // open dialog.
    noteWorkIsOver: (state) => {
      if (state.showQuitDialog) state.isWorkOver = true;
    },
  },
  extraReducers: (builder) =>
    builder
      .addCase(deleteTabData, by(forgetTab))
      .addCase(applySearch, (state, { payload: { route, text } }) => {
        state.searchString[route] = text;
      })
      .addCase(clearSearch, (state, { payload: { route } }) => {
        // Stores an empty text and keeps the entry. The entry itself is deleted in `forgetTab`,
        // when the tab closes.
        state.searchString[route] = '';
      }),
});

/**
 * Contains the actions from `reducers`. Those handled in `extraReducers` are dispatched with their
 * own creators.
 */
export const userActions = userSlice.actions;
