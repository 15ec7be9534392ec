import { APP_WITH_MAIL } from '../../constants/build';
import type { ErrorMsg } from '../../types/errors';
import type { MailMessage } from '../../types/mailMessage';
import type { SystemInformation } from '../../types/systemInformation';

/** An open tab. No two have the same route. */
export interface UserTab {
  readonly route: string;
  readonly label: string;
  /** Route of the tab from which this one was opened. */
  readonly parentRoute?: string;
  /** Index of the open page, if the screen has several, such as the settings of a mail account. */
  readonly index?: number;
  /**
   * How often a web service has brought the tab to the front. Each time, clicks and keys are ignored for a moment, because they
   * were meant for the tab before.
   */
  readonly timesUnasked?: number;
  /** The tab has an error that the user has not seen yet. */
  readonly hasNewError?: boolean;
  /** Routes of the tabs that this one has replaced. Their data is deleted when this tab is closed. */
  readonly takenOver?: readonly string[];
}

export interface SortParams {
  readonly sortBy: string;
  readonly sortDirection: 'ASC' | 'DESC';
}

/** Widths in pixels, by column. Contains only columns that the user has resized. */
export type ColumnWidths = Readonly<Record<string, number>>;

/** A message to the user about an error or a success. */
export interface Notice extends ErrorMsg {
  readonly viewed?: boolean;
  /** The notice reports a success. */
  readonly isDone?: boolean;
  /** Set while the notice can still be replaced or withdrawn: see `changePassingNotice`. */
  readonly key?: string;
  readonly idMailing?: string | number;
  readonly idRule?: string | number;
}

/** A notice in a list. `number` stays the same when other notices are added or removed. */
export interface ListedNotice extends Notice {
  readonly number: number;
}

type SystemInfo = Required<SystemInformation>['systemInfo'];
type ByRoute<T> = Record<string, T>;

/** State of the window as a whole, and what all tabs have: search, sorting and notices. */
export interface UserState {
  userTabs: UserTab[];
  /** Index of the current tab, or -1 for the start page. */
  currentTab: number;
  homeTab: UserTab;
  readonly startTabRoute: string;

  searchString: ByRoute<string>;
  /** Oldest first. */
  searchHistory: ByRoute<string[]>;
  /** By the tab's full route, or by the name of a table. */
  sortParams: ByRoute<SortParams>;
  /** By the name of a table. */
  columnWidths: Record<string, ColumnWidths>;

  /** Newest first, as are the three lists below. */
  errors: ByRoute<ListedNotice[]>;
  globalErrors: ListedNotice[];
  mailingErrors: Notice[];
  ruleErrors: Notice[];
  /** Number of notices so far, including deleted ones. */
  noticeCount: number;
  /** By route or "global": false from a new notice until the user closes its pop-up. */
  popUpIsViewed: ByRoute<boolean>;
  /** There was an error since the journal was last loaded. */
  hasNewError: boolean;

  drawerIsOpen: boolean;
  showRightPanel: boolean;
  widthRightPanel: number;
  showPersonInfo: boolean;
  showCertificateInfo: boolean;
  /** Route of the tab that shows details about the signature of the letter `messageToShow`. */
  signDetailsRoute?: string;
  messageToShow?: MailMessage;
  searchStringInPanel: string;
  messageHeaderHeight?: number;
  attachedFilesHeight?: number;

  /** Keys for the next tab of each kind. */
  newContactIndex: number;
  addMailAccountIndex: number;
  addLdapAdressBookIndex: number;
  addCardDavAdressBookIndex: number;
  addLocalAdressBookIndex: number;

  /** Empty until the main process has sent the information. */
  aboutInfo: {
    readonly systemInfo: { readonly [K in keyof SystemInfo]: SystemInfo[K] | '' };
    readonly providerInfo: Required<SystemInformation>['providerInfo'];
  };
  appEvaluation: AppEvaluation;
  showQuitDialog: boolean;
  /** The work that the quit dialog warns about has ended while the dialog is open. */
  isWorkOver: boolean;

  /** Routes of tabs with unsaved changes, by the id of the form. */
  changedForms: Readonly<Record<string, string>>;
  /** What the user wants to close, while a dialog asks them to confirm it. */
  closing?: AskedClosing;
}

/** Tabs that are to be closed. */
export interface Closing {
  readonly routes: readonly string[];
  /** Route of the tab to show afterwards. Set if the user closes other tabs from the menu of this one. */
  readonly shown?: string;
}

/** Questions to the user before tabs are closed or the program quits. If it quits, `routes` is empty. */
export interface AskedClosing extends Closing {
  readonly isQuitting?: boolean;
  /** What would be lost: a run in progress, or unsaved changes. The user is asked about one after the other. */
  readonly questions: readonly ('run' | 'changes')[];
}

/** The user's rating of the program, as stored. */
export interface AppEvaluation {
  readonly rating: number | null;
  readonly [detail: string]: unknown;
}

export const DEFAULT_HOME_TAB: UserTab = APP_WITH_MAIL
  ? { route: '/mail', label: 'Почта' }
  : { route: '/documents', label: 'Документы' };

export const initialUserState: UserState = {
  userTabs: [DEFAULT_HOME_TAB],
  currentTab: 0,
  homeTab: DEFAULT_HOME_TAB,
  startTabRoute: '/aboutProgram',
  searchString: {},
  searchHistory: {},
  sortParams: {},
  columnWidths: {},
  errors: {},
  globalErrors: [],
  mailingErrors: [],
  ruleErrors: [],
  noticeCount: 0,
  popUpIsViewed: {},
  hasNewError: false,
  drawerIsOpen: true,
  showRightPanel: false,
  widthRightPanel: 490,
  showPersonInfo: false,
  showCertificateInfo: false,
  searchStringInPanel: '',
  newContactIndex: 0,
  addMailAccountIndex: 0,
  addLdapAdressBookIndex: 0,
  addCardDavAdressBookIndex: 0,
  addLocalAdressBookIndex: 1,
  aboutInfo: {
    systemInfo: { type: '', platform: '', arch: '', packageType: '', hostname: '' },
    providerInfo: {
      cadesEnabled: false,
      isCspAvailable: false,
      tspStatus: false,
      ocspStatus: false,
      cspVersion: '',
      cspVersionSKZI: '',
      cspVersionPKZI: '',
      cspSecurityLvl: '',
    },
  },
  appEvaluation: { rating: null },
  showQuitDialog: false,
  isWorkOver: false,
  changedForms: {},
};
