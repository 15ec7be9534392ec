import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type { CertificateSection } from '../../store/certificates/certificatesState';
import type { AreaSlice } from '../../store/createAppStore';
import type { ClosedTab } from '../../store/deleteTabData';
import type { AppThunk, Reaction, RootState } from '../../store/state';
import type { LocalContact } from '../../types/contacts';
import type { DocumentFileEntry } from '../../types/documents';
import type { CommonPushes, PageChannels } from '../../types/messages';
import type { PkiItem } from '../../types/pkiItem';

/**
 * What one part of the program, such as mail or contacts, adds to the window. Each folder of `components/` may hold a
 * `register.ts` that exports its `Area` as default; `areas.ts` collects them.
 */
export interface Area {
  readonly slices?: readonly AreaSlice[];
  readonly screens?: readonly Screen[];
  readonly menu?: readonly MenuSection[];
  readonly panels?: readonly TopBarPanel[];
  readonly noticeLinks?: readonly NoticeLinks[];
  /** Texts for empty lists and panels, by the `tab` property of `EmptyTabPlaceholder`. */
  readonly placeholders?: Readonly<Record<string, Placeholder>>;
  /**
   * The bell's panel shows `name` above the notices of the area's tabs. `routes` has the first word of their routes, such as
   * "mail".
   */
  readonly service?: { readonly name: string; readonly routes: readonly string[] };
  /** Forms that open the certificate picker, by the first word of their `typeOperation`, such as "sign" or "mailAccount". */
  readonly certificateOwners?: Readonly<Record<string, CertificateOwner>>;
  /** Second tab of the certificate picker, for forms that also accept contacts. */
  readonly ContactChoice?: ComponentType<ContactChoiceProps>;
  /** Receivers of documents from `AddDocumentsPanel`, by the panel's `type`, such as "sign" or "newMessage". */
  readonly documentTargets?: Readonly<Record<string, DocumentTarget>>;
  /** Buttons that the area adds to the toolbar of the certificates screen. */
  readonly certificateActions?: readonly CertificateAction[];
  /** Always mounted; each dialog decides itself when to open. */
  readonly dialogs?: readonly ComponentType[];
  /** Handlers for messages from the main process. */
  readonly channels?: { readonly [K in keyof PageChannels]?: (data: PageChannels[K]) => Reaction };
  /** Handlers for events from the workers. */
  readonly pushes?: { readonly [K in keyof CommonPushes]?: (data: CommonPushes[K]) => Reaction };
  /**
   * Returns a text to append to the title of a tab of any area, such as the name of the web service that opened the tab. Called
   * only for tabs with a fixed title.
   */
  readonly titleNote?: (state: RootState, key: string) => string | undefined;
  /**
   * Called when a tab of any area is closed, to cancel work that nothing waits for any more. Slices delete the tab's state
   * later, on `deleteTabData`.
   */
  readonly onTabClosed?: (tab: ClosedTab) => Reaction;
  /** Runs once at startup, after `channels` and `pushes` are connected. Loads data that the area needs early. */
  readonly start?: () => Reaction;
}

export interface Screen {
  /** "/mail", or "/journal/:index", where ":index" stands for the tab's key. Each screen needs a different first word. */
  readonly path: string;
  /** Shown in the top bar. `key` is the tab's key: "3" for "/processFileTab/:3". */
  readonly title: string | ((state: RootState, key: string) => string);
  /** Mounted once per open tab, and hidden while another tab is shown. `useTabKey` returns the key of the component's tab. */
  readonly Component: ComponentType;
  /** Beside the title, such as a refresh button. */
  readonly TitleExtras?: ComponentType;
  /** Main screen of an area: the user can make its tab the home tab, which opens at startup. */
  readonly isSection?: boolean;
  /** The screen has a list of folders on the left, so the top bar shows a button that expands and collapses it. */
  readonly hasDrawer?: boolean | ((state: RootState) => boolean);
  readonly search?: Search;
  /** Progress of the tab's run. While it is defined, the top bar shows a progress bar, and a status instead of the title. */
  readonly progress?: (state: RootState, key: string) => Progress | undefined;
  /** Result of the tab's run, announced by screen readers only: the screen itself shows it too. */
  readonly outcome?: (state: RootState, key: string) => string | undefined;
  /** If true, only a thin strip of the top bar remains. */
  readonly isFullScreen?: (state: RootState, key: string) => boolean;
}

export interface Progress {
  readonly percentsOfDone: number;
  /** Replaces the title when `percentsOfDone` is 100. Until then, the title is "Выполнение операции". */
  readonly status: string;
}

/**
 * Search box of a screen. The screen's slice must handle the actions `applySearch` and `clearSearch`. The selectors below run
 * after every store change, so they must be memoized.
 */
export interface Search {
  /** False hides the box, for instance while there is nothing to search. */
  readonly isShown?: (state: RootState) => boolean;
  /** Text in the box. Default: the tab's last search. */
  readonly text?: (state: RootState, key: string) => string;
  /** Active filters, shown in the box as chips that the user can remove. */
  readonly chips?: (state: RootState, key: string) => readonly SearchChip[];
  /** Filter form, opened below the box by the filter button. */
  readonly Filter?: ComponentType<{ readonly close: () => void }>;
  /** Whether a filter is active; the filter button is then highlighted. */
  readonly isFiltered?: (state: RootState, key: string) => boolean;
}

export interface SearchChip {
  readonly key: string;
  readonly label: string;
  readonly remove: NonNullable<Reaction>;
}

export interface MenuSection {
  readonly label: string;
  readonly route: string;
  readonly icon: LucideIcon;
  /** Sections stand in ascending order: mail 10, documents 20, contacts 30, certificates 40, about 50. */
  readonly order: number;
}

/** Shown between the search box and the bell: a `TopBarButton` with its `TopBarDrawer`, or a drawer that a screen opens. */
export interface TopBarPanel {
  /** First words of the routes that show the panel, or "all". */
  readonly routes: readonly string[] | 'all';
  readonly order: number;
  readonly Component: ComponentType;
}

/** Actions offered as links below the text of a notice. */
export interface NoticeLinks {
  /** The links belong to notices whose title contains this phrase. */
  readonly phrase: string;
  readonly links: readonly { readonly label: string; readonly run: () => Reaction }[];
  /** The notice asks a question, so its pop-up stays until the user answers. */
  readonly isQuestion?: boolean;
}

export interface Placeholder {
  readonly icon: LucideIcon;
  readonly text: string;
  readonly action?: QuickAction;
  /** If the crypto provider is unavailable, an error is shown instead of `text`. */
  readonly needsProvider?: boolean;
}

export interface QuickAction {
  readonly label: string;
  /** The button is hidden if this build has no screen with this route. */
  readonly route: string;
  readonly run: AppThunk;
}

/**
 * A form that opens the certificate picker. It receives what the user ticks there at once, because the picker has no OK button.
 */
export interface CertificateOwner {
  /** Only one certificate can be chosen: a new tick replaces the previous one. */
  readonly isSingle?: boolean | ((state: RootState, place: ChoicePlace) => boolean);
  readonly add: (certificate: PkiItem, place: ChoicePlace) => Reaction;
  readonly remove: (certificate: PkiItem, place: ChoicePlace) => Reaction;
  /** Placeholder of the search field; "Поиск" by default. */
  readonly searchHint?: string;
  /** The certificates that are ticked now. If omitted, the picker keeps its own list. */
  readonly chosen?: (state: RootState, place: ChoicePlace) => readonly PkiItem[] | undefined;
  /** Set if the user can also choose contacts, each with its certificates for encryption. */
  readonly contacts?: {
    /** The contacts that are ticked now. If omitted, a contact is ticked when all its certificates for encryption are. */
    readonly chosen?: (state: RootState, place: ChoicePlace) => readonly LocalContact[] | undefined;
    readonly add: (contacts: readonly LocalContact[], place: ChoicePlace) => Reaction;
    readonly remove: (contacts: readonly LocalContact[], place: ChoicePlace) => Reaction;
  };
}

/**
 * Receives documents that the user ticks or unticks in `AddDocumentsPanel`. `held` returns those that it has already. `route` is
 * the tab that opened the panel.
 */
export interface DocumentTarget {
  readonly held: (state: RootState, route: string) => readonly { readonly path: string }[] | undefined;
  readonly add: (documents: readonly DocumentFileEntry[], route: string) => Reaction;
  readonly remove: (documents: readonly DocumentFileEntry[], route: string) => Reaction;
}

/** Toolbar button of the certificates screen. */
export interface CertificateAction {
  readonly text: string;
  readonly icon: LucideIcon;
  /** Sections of the certificates screen that show the button. */
  readonly sections: readonly CertificateSection[];
  /** Buttons stand in ascending order; export has 50, removal 90. */
  readonly order: number;
  /** How many certificates must be selected; "one" by default. */
  readonly takes?: 'none' | 'one' | 'some';
  readonly run: (chosen: readonly PkiItem[], route: string) => Reaction;
}

export interface ChoicePlace {
  /** The full route of the tab that has opened the certificate picker. */
  readonly route: string;
  /** The part of `typeOperation` after the first word, such as "3" in "mailAccount.3"; by default the key of the tab. */
  readonly key: string;
}

export interface ContactChoiceProps {
  /** Text in the picker's search field. */
  readonly searchString: string;
  readonly isChosen: (contact: LocalContact) => boolean;
  /** Called with one contact, or with all contacts of a group. */
  readonly toggle: (contacts: readonly LocalContact[]) => void;
}
