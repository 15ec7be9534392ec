import type { ShellError } from './ShellError';

/** How the program was started: the words after the program's name, and the folder they are relative to. */
export interface Start {
  readonly args: readonly string[];
  readonly folder: string;
  /** When, in milliseconds since 1970: it may have to wait for its turn. */
  readonly at?: number;
}

/** What asking for a data folder ends in. */
export type Claim =
  | { readonly state: 'first'; readonly instance: Instance }
  /** The program runs already and has taken this start over: nothing is left to do here. */
  | {
      readonly state: 'handedOver';
      /** It shows no window, and this start has no screen for one either. */
      readonly isUnseen?: true;
    }
  /** The program runs already but does not answer. */
  | { readonly state: 'unanswered' }
  /** The program runs on another computer, which opens the same folder over the network. */
  | { readonly state: 'elsewhere'; readonly computer: string };

export interface Instance {
  /** Starts that came earlier are handed over at once, in their order, each one once. */
  onSecondStart(listener: (start: Start) => void): void;
  /** This process has no screen. `leave` is called when a start has one: that start waits for `release` and takes its place. */
  giveWay(leave: () => void): void;
  /** Later starts are not taken over any more: they wait for `release` and then run by themselves. */
  beginQuitting(): void;
  /** The program stays after all: later starts are taken over again. */
  stay(): void;
  release(): Promise<void>;
}

export interface ShellOptions {
  /** The name that people read: notifications, tray, the system's list of programs. */
  readonly appName: string;
  /** Small Latin letters, digits and "-": names the window class, the desktop entry and the pages' origin. */
  readonly appId: string;
  /** The browser's own files go to the folder `browser` in it. */
  readonly dataFolder: string;
  /** A PNG file. */
  readonly icon: string;
  /** The built pages; everything in it can be loaded from the pages' own origin. */
  readonly pageFolder: string;
  /**
   * Answers what pages ask for besides the files of `pageFolder`: pictures with "cid:" addresses, paths of the
   * own origin without a file (large bodies go here by `fetch`), addresses on the internet. Nothing else
   * reaches the network; without an answer the page gets "not found".
   */
  readonly findResource?: (request: ResourceRequest) => Promise<Resource | undefined>;
  /** Only for tests: opens a port for them on loopback. */
  readonly testing?: {
    /** Answers dialogs in place of the user. */
    readonly answerDialog?: (dialog: Dialog) => readonly string[] | undefined;
    /** The programs to look for in place of the known browsers. */
    readonly browsers?: readonly string[];
  };
}

export interface ResourceRequest {
  readonly url: string;
  readonly method: string;
  readonly body?: Uint8Array;
}

export interface Resource {
  /** 200 when left out. */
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
  /** True when left out. */
  readonly isResizable?: boolean;
  /** The page draws its own title bar. Elements with the attribute `data-window-drag` then move the window. */
  readonly isFrameless?: boolean;
  /** Loads the page without showing the window until `show`. */
  readonly isHidden?: boolean;
  /** The user's closing puts the window away and keeps its page as it is; otherwise it closes for good. */
  readonly hidesOnClose?: boolean;
  /** The messages that may pass; none when left out. */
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
  /** An allowed message of the window's own page; frames inside it cannot send any. */
  message: { readonly name: string; readonly data: unknown };
  /** The page has finished loading, also after it was lost and opened anew. */
  loaded: void;
  /** The user asked to close the window; with `hidesOnClose` it is put away by now. */
  closeRequested: void;
  closed: void;
  /** Somebody followed a link that leads away from the page. The page stays; nothing is opened. */
  link: { readonly url: string };
  /** A key was kept from the browser, such as "Ctrl+R". */
  keyBlocked: { readonly key: string };
  /** The browser or its page has died: what the page knew is gone. It comes back by itself; "loaded" follows. */
  lost: { readonly reason: string };
}

export interface ShellWindow {
  /** False where the system draws the title bar with its buttons in spite of `isFrameless`. */
  readonly isFrameless: boolean;
  /**
   * Returns what takes the listener away again. Messages and "loaded" that came before the first listener are
   * handed to it.
   */
  on<K extends keyof WindowEvents>(event: K, listener: (value: WindowEvents[K]) => void): () => void;
  /** JSON, and bytes as `Uint8Array`. Messages arrive in order; those to a page still loading wait for it. */
  send(name: string, data?: unknown): void;
  /** Settles when the page has finished loading. */
  load(page: string): Promise<void>;
  /** Brings the window up, also from minimized, and gives it the focus. A page still loading is awaited. */
  show(): Promise<void>;
  hide(): Promise<void>;
  /** Hides the window, or minimizes it where no tray icon could bring it back: for the page's own close button. */
  putAway(): Promise<void>;
  minimize(): Promise<void>;
  toggleMaximize(): Promise<void>;
  state(): Promise<WindowState>;
  /** Closes for good, without asking the page. */
  close(): Promise<void>;
  /** A menu at the pointer; gives the id of the chosen entry. Entries with an `edit` do it themselves. */
  popupMenu(entries: readonly MenuEntry[]): Promise<string | undefined>;
}

export type EditAction = 'cut' | 'copy' | 'paste' | 'selectAll' | 'undo' | 'redo';

export interface MenuEntry {
  readonly id: string;
  readonly label: string;
  /** Only shown, such as "Ctrl+C". */
  readonly shortcut?: string;
  readonly isDisabled?: boolean;
  readonly edit?: EditAction;
}

/** What the script of `WindowOptions.script` is given; it decides what of it the page gets to see. */
export interface PageLink {
  /** False, and nothing sent, when the name is not allowed. */
  send(name: string, data?: unknown): boolean;
  /** Returns what takes the listener away again, or nothing when the name is not allowed. */
  listen(name: string, listener: (data: unknown) => void): (() => void) | undefined;
  /** The real path of a dropped or chosen file; empty when it is not on disk. */
  filePath(file: File): Promise<string>;
  readonly isFrameless: boolean;
}

export interface FileFilter {
  readonly name: string;
  /** Without dots; "*" for all files. */
  readonly extensions: readonly string[];
}

export interface FileDialog {
  /** The program's name when left out. */
  readonly title?: string;
  /**
   * Where to begin: a folder; for saving also a folder with a proposed name, or the name alone. In the user's documents
   * when it names none.
   */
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
  /** A click on the icon itself, on systems that tell it apart from opening the menu. */
  readonly onClick?: () => void;
}

/** What has to be read although no window can be shown. */
export interface Message {
  readonly appName: string;
  readonly icon: string;
  readonly title: string;
  readonly text: string;
  /** On the button that closes it. */
  readonly button: string;
}

export interface Notice {
  readonly title: string;
  readonly text: string;
  readonly onClick?: () => void;
}

export interface Printout {
  /**
   * A whole page, or several that are printed one below the other and cannot change how another one looks. Their scripts
   * do not run, their pictures come from `findResource`.
   */
  readonly html: string | readonly string[];
  /** Plain texts in the margins of every sheet. */
  readonly header?: string;
  readonly footer?: string;
}

export interface DesktopShell {
  /** There is no display: windows live unseen, dialogs count as cancelled, there is no tray. */
  readonly isHeadless: boolean;
  /** The window can be used at once: what is asked of it waits until it is there. */
  openWindow(options: WindowOptions): ShellWindow;

  /** Empty when cancelled. */
  chooseFiles(dialog: FileDialog): Promise<string[]>;
  chooseFile(dialog: FileDialog): Promise<string | undefined>;
  chooseFolder(dialog: FileDialog): Promise<string | undefined>;
  chooseSavePath(dialog: FileDialog): Promise<string | undefined>;

  /** Replaces the tray icon, or takes it away. */
  setTray(tray: Tray | undefined): Promise<void>;
  notify(notice: Notice): Promise<void>;

  /** With the system's program for it; rejects with the reason when there is none. */
  openPath(path: string): Promise<void>;
  revealPath(path: string): Promise<void>;
  openLink(url: string): Promise<void>;

  /** PDF bytes. */
  printToPdf(printout: Printout): Promise<Uint8Array>;

  /** Makes the system start `command` with the address when somebody opens a link of the scheme. */
  registerUrlScheme(scheme: string, command: readonly string[]): Promise<void>;

  /** No window can be shown any more; a listener that comes later hears of it, too. `showMessage` still works. */
  onFailure(listener: (error: ShellError) => void): void;
  /** Closes every window, the tray and the browser. */
  quit(): Promise<void>;
}
