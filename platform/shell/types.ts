import type { ShellError } from './ShellError';

/** One start of the program: its arguments, and the working folder that relative paths in them refer to. */
export interface Start {
  readonly args: readonly string[];
  readonly folder: string;
  /** Time of the start in milliseconds since 1970. The start may be handled much later. */
  readonly at?: number;
}

/** Result of `claimInstance`. */
export type Claim =
  | { readonly state: 'first'; readonly instance: Instance }
  /** The program runs already and handles this start, so this process can exit. */
  | {
      readonly state: 'handedOver';
      /** Neither the running program nor this start has a screen, so the user sees no window. */
      readonly isUnseen?: true;
    }
  /** The program runs already but does not answer, or does not finish quitting within a minute. */
  | { readonly state: 'unanswered' }
  /** The program runs on another computer that uses the same folder over the network. */
  | { readonly state: 'elsewhere'; readonly computer: string };

export interface Instance {
  /** Starts that arrived before the first listener are passed to it at once, in order. */
  onSecondStart(listener: (start: Start) => void): void;
  /**
   * For a process without a screen, where the user sees no windows. If the program is started again on a
   * screen, `leave` is called. The new process waits for `release`, and then runs in place of this one.
   */
  giveWay(leave: () => void): void;
  /** From now on, later starts are not passed to this process. They wait for `release` and then run by themselves. */
  beginQuitting(): void;
  /** Undoes `beginQuitting`: later starts are passed to this process again. */
  stay(): void;
  release(): Promise<void>;
}

export interface ShellOptions {
  /** Name shown to the user in notifications, the tray and the system's list of programs. */
  readonly appName: string;
  /** Lower-case Latin letters, digits and "-". Used for the window class, the desktop entry and the origin of the pages. */
  readonly appId: string;
  /** The browser's profiles are stored in this folder, in `browser` and `browser-printing`. */
  readonly dataFolder: string;
  /** A PNG file. */
  readonly icon: string;
  /** Folder with the built pages. Pages can load every file in it. */
  readonly pageFolder: string;
  /**
   * Answers requests of pages for anything but the files of `pageFolder`: "cid:" pictures, other paths of the own origin (for
   * large uploads by `fetch`), and internet addresses. Pages have no network access of their own. Undefined results in a 404.
   */
  readonly findResource?: (request: ResourceRequest) => Promise<Resource | undefined>;
  /** Tests only: opens a debugging port on loopback. */
  readonly testing?: {
    /** Chooses files in dialogs instead of the user. */
    readonly answerDialog?: (dialog: Dialog) => readonly string[] | undefined;
    /** Browser programs to look for instead of the known ones. */
    readonly browsers?: readonly string[];
  };
}

export interface ResourceRequest {
  readonly url: string;
  readonly method: string;
  readonly body?: Uint8Array;
}

export interface Resource {
  /** Default: 200. */
  readonly status?: number;
  readonly type?: string;
  readonly body?: Uint8Array | string;
}

/** A message name is allowed when it is one of `names` or contains one of `stems`. */
export interface NameRule {
  readonly names: readonly string[];
  readonly stems?: readonly string[];
}

export interface WindowOptions {
  /** A file of the page folder, such as "index.html". */
  readonly page: string;
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  /** Default: true. */
  readonly isResizable?: boolean;
  /** The page draws its own title bar. Elements with the attribute `data-window-drag` then move the window. */
  readonly isFrameless?: boolean;
  /** Loads the page without showing the window until `show`. */
  readonly isHidden?: boolean;
  /** If the user closes the window, it is only hidden or minimized and its page keeps running. Otherwise it closes for good. */
  readonly hidesOnClose?: boolean;
  /** Names of the messages that may pass. Default: none. */
  readonly messages?: { readonly toMain: NameRule; readonly toPage: NameRule };
  /** Runs in the page before its own scripts; made with `pageScript`. */
  readonly script?: string;
}

export interface WindowState {
  readonly isVisible: boolean;
  readonly isMinimized: boolean;
  readonly isMaximized: boolean;
}

export interface WindowEvents {
  /** A message from the window's page with an allowed name. Frames in the page cannot send any. */
  message: { readonly name: string; readonly data: unknown };
  /** The page has finished loading, for the first time or again, for example after `lost`. */
  loaded: void;
  /** The user has closed the window. With `hidesOnClose`, it is already hidden. */
  closeRequested: void;
  closed: void;
  /** A link or script tried to leave the page, but the page stays. The listener decides whether to open the URL elsewhere. */
  link: { readonly url: string };
  /** The user pressed a browser shortcut such as "Ctrl+R", which was suppressed. */
  keyBlocked: { readonly key: string };
  /**
   * The browser or the page has crashed, and the state of the page is lost. The page reloads by itself, and `loaded` follows,
   * unless there were too many crashes (`onFailure`).
   */
  lost: { readonly reason: string };
}

export interface ShellWindow {
  /** False if the system draws a title bar, even if `WindowOptions` asked for none. */
  readonly isFrameless: boolean;
  /**
   * Returns a function that removes the listener. The first listener for "message", "loaded" or "closed"
   * also gets the events of this kind that occurred before.
   */
  on<K extends keyof WindowEvents>(event: K, listener: (value: WindowEvents[K]) => void): () => void;
  /**
   * `data` may hold JSON values and `Uint8Array`s. Messages arrive in order. While the page is loading, they wait for a listener.
   * Once it has loaded, messages without a listener are lost.
   */
  send(name: string, data?: unknown): void;
  /** Resolves when the page has finished loading, at the latest after 30 seconds. */
  load(page: string): Promise<void>;
  /** Shows the window, also if it is minimized, and gives it the focus. Waits a moment for a page that is still loading. */
  show(): Promise<void>;
  hide(): Promise<void>;
  /** Hides the window, or minimizes it if there is no tray icon to show it again. For the page's own close button. */
  putAway(): Promise<void>;
  minimize(): Promise<void>;
  toggleMaximize(): Promise<void>;
  state(): Promise<WindowState>;
  /** Closes for good, without asking the page. */
  close(): Promise<void>;
  /**
   * Shows a menu at the pointer and returns the id of the chosen entry. Entries with `edit` carry out
   * the editing command themselves.
   */
  popupMenu(entries: readonly MenuEntry[]): Promise<string | undefined>;
}

export type EditAction = 'cut' | 'copy' | 'paste' | 'selectAll' | 'undo' | 'redo';

export interface MenuEntry {
  readonly id: string;
  readonly label: string;
  /** Text beside the label, such as "Ctrl+C". It defines no shortcut. */
  readonly shortcut?: string;
  readonly isDisabled?: boolean;
  readonly edit?: EditAction;
}

/** Passed to the script of `WindowOptions.script`, which decides what the page may use of it. */
export interface PageLink {
  /** Returns false and sends nothing if the name is not allowed. */
  send(name: string, data?: unknown): boolean;
  /** Returns a function that removes the listener, or undefined if the name is not allowed. */
  listen(name: string, listener: (data: unknown) => void): (() => void) | undefined;
  /** Returns the path of a dropped or chosen file, or "" if the file is not on disk. */
  filePath(file: File): Promise<string>;
  readonly isFrameless: boolean;
}

export interface FileFilter {
  readonly name: string;
  /** Without dots, such as "pdf"; "*" for all files. */
  readonly extensions: readonly string[];
}

export interface FileDialog {
  /** Default: the name of the program. */
  readonly title?: string;
  /** Folder to begin in. For saving, a proposed file name may follow it or stand alone. Default folder: the user's documents. */
  readonly startPath?: string;
  readonly filters?: readonly FileFilter[];
}

export type Dialog = FileDialog & { readonly kind: 'files' | 'file' | 'folder' | 'save' };

export interface Tray {
  /** A PNG file. */
  readonly icon: string;
  readonly tooltip: string;
  readonly entries: readonly { readonly id: string; readonly label: string }[];
  readonly onChoose: (id: string) => void;
  /** Called for a click on the icon, on systems where such a click does not open the menu. */
  readonly onClick?: () => void;
}

/** Message for `showMessage`, which works even if no window can be shown. */
export interface Message {
  readonly appName: string;
  readonly icon: string;
  readonly title: string;
  readonly text: string;
  /** Label of the button that closes the message. */
  readonly button: string;
}

export interface Notice {
  readonly title: string;
  readonly text: string;
  readonly onClick?: () => void;
}

export interface Printout {
  /**
   * One HTML page, or several to print one below the other. The pages cannot affect each other's look.
   * Scripts do not run; pictures come from `findResource`.
   */
  readonly html: string | readonly string[];
  /** Plain text for the top margin of every sheet; `footer` is for the bottom margin. */
  readonly header?: string;
  readonly footer?: string;
}

export interface DesktopShell {
  /** True without a display: windows stay invisible, dialogs return as if cancelled, and there is no tray icon. */
  readonly isHeadless: boolean;
  /** Returns at once. `show`, `hide` and most other methods of the window wait until it is open, but `state` does not. */
  openWindow(options: WindowOptions): ShellWindow;

  /** Returns an empty list if cancelled. */
  chooseFiles(dialog: FileDialog): Promise<string[]>;
  chooseFile(dialog: FileDialog): Promise<string | undefined>;
  chooseFolder(dialog: FileDialog): Promise<string | undefined>;
  chooseSavePath(dialog: FileDialog): Promise<string | undefined>;

  /** Replaces the tray icon, or removes it. */
  setTray(tray: Tray | undefined): Promise<void>;
  notify(notice: Notice): Promise<void>;

  /** Opens a file with the system's program for it. Rejects if there is none. */
  openPath(path: string): Promise<void>;
  revealPath(path: string): Promise<void>;
  openLink(url: string): Promise<void>;

  printToPdf(printout: Printout): Promise<Uint8Array>;

  /** Has the system run `command`, with the link as the last argument, when the user opens a link of this scheme. */
  registerUrlScheme(scheme: string, command: readonly string[]): Promise<void>;

  /** Calls `listener` when no window can be shown any more, or at once if that is so already. `showMessage` still works. */
  onFailure(listener: (error: ShellError) => void): void;
  /** Closes every window, the tray and the browser. */
  quit(): Promise<void>;
}
