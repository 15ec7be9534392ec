import { APP_WITH_MAIL } from '../../constants/build';
import type { ErrorMsg } from '../../types/errors';
import type { MailMessage } from '../../types/mailMessage';
import type { SystemInformation } from '../../types/systemInformation';

/** An open tab. No two have the same route. */
export interface UserTab {
  readonly route: string;
  readonly label: string;
  /** The screen that opened the tab. */
  readonly parentRoute?: string;
  /** The section that the tab's screen opens on. */
  readonly index?: number;
  /** How often a web service has brought it up: what the user types or clicks just then is not meant for it. */
  readonly timesUnasked?: number;
  /** Something failed here that the user has not seen yet. */
  readonly hasNewError?: boolean;
  /** Routes whose place this tab has taken: what they hold is cleaned up when it closes. */
  readonly takenOver?: readonly string[];
}

export interface SortParams {
  readonly sortBy: string;
  readonly sortDirection: 'ASC' | 'DESC';
}

/** In pixels, of the columns that the user has made wider or narrower. */
export type ColumnWidths = Readonly<Record<string, number>>;

/** An error or information record as the bell shows it. */
export interface Notice extends ErrorMsg {
  readonly viewed?: boolean;
  /** Tells of a success. */
  readonly isDone?: boolean;
  /** Set while the notice can still be replaced or withdrawn: see `changePassingNotice`. */
  readonly key?: string;
  readonly idMailing?: string | number;
  readonly idRule?: string | number;
}

/** A record in the bell's lists: its number stays while others come and go. */
export interface ListedNotice extends Notice {
  readonly number: number;
}

type SystemInfo = Required<SystemInformation>['systemInfo'];
type ByRoute<T> = Record<string, T>;

/** What concerns the window as a whole, and what every tab has: search, sorting, errors. */
export interface UserState {
  userTabs: UserTab[];
  /** Place of the shown tab, or -1 for the start page. */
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
  /** How many have ever been listed. */
  noticeCount: number;
  /** By route, and "global": false once records have come that no pop-up was closed for. */
  popUpIsViewed: ByRoute<boolean>;
  /** Something failed since the journal was last read. */
  hasNewError: boolean;

  drawerIsOpen: boolean;
  showRightPanel: boolean;
  widthRightPanel: number;
  showPersonInfo: boolean;
  showCertificateInfo: boolean;
  /** The tab that shows the check of a letter's signature in full, and the letter. */
  signDetailsRoute?: string;
  messageToShow?: MailMessage;
  searchStringInPanel: string;
  messageHeaderHeight?: number;
  attachedFilesHeight?: number;

  /** Numbers of the next editor tabs of each kind. */
  newContactIndex: number;
  addMailAccountIndex: number;
  addLdapAdressBookIndex: number;
  addCardDavAdressBookIndex: number;
  addLocalAdressBookIndex: number;

  /** Empty until the main process has told it. */
  aboutInfo: {
    readonly systemInfo: { readonly [K in keyof SystemInfo]: SystemInfo[K] | '' };
    readonly providerInfo: Required<SystemInformation>['providerInfo'];
  };
  appEvaluation: AppEvaluation;
  showQuitDialog: boolean;
  /** Nothing is under way any more since the user was asked whether to quit all the same. */
  isWorkOver: boolean;

  /** Forms that hold something that is not saved, each with the route of its tab. */
  changedForms: Readonly<Record<string, string>>;
  /** What the user wants to close, while he is asked about it. */
  closing?: AskedClosing;
}

/** Tabs that are to be closed. */
export interface Closing {
  readonly routes: readonly string[];
  /** That of the tab whose neighbours go: it is shown then. */
  readonly shown?: string;
}

/** Nothing but the end of the program closes no tabs. */
export interface AskedClosing extends Closing {
  readonly isQuitting?: boolean;
  /** What would be lost: a run that is under way, changes. Asked one after the other. */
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
