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
 * What one part of the program puts into the window. Each folder of `components/` may hold a `register.ts` that
 * exports its `Area` as default; the window gathers them by itself.
 */
export interface Area {
  readonly slices?: readonly AreaSlice[];
  readonly screens?: readonly Screen[];
  readonly menu?: readonly MenuSection[];
  readonly panels?: readonly TopBarPanel[];
  readonly noticeLinks?: readonly NoticeLinks[];
  /** What the area's empty lists and panels say, by the name that `EmptyTabPlaceholder` gets. */
  readonly placeholders?: Readonly<Record<string, Placeholder>>;
  /** The bell lists the notices of these tabs under the section's name; the first words of their routes. */
  readonly service?: { readonly name: string; readonly routes: readonly string[] };
  /** Who opens the panel for choosing certificates, by the first word of its `typeOperation`: "sign", "mailAccount". */
  readonly certificateOwners?: Readonly<Record<string, CertificateOwner>>;
  /** The second tab of that panel, for owners that take contacts. */
  readonly ContactChoice?: ComponentType<ContactChoiceProps>;
  /** Who opens the panel that adds documents of the archive, by its `type`: "sign", "newMessage". */
  readonly documentTargets?: Readonly<Record<string, DocumentTarget>>;
  /** What the area can do with certificates that are chosen in their own section. */
  readonly certificateActions?: readonly CertificateAction[];
  /** Drawn above everything for as long as the window lives; each decides when it shows. */
  readonly dialogs?: readonly ComponentType[];
  /** What the main process tells the page by name. */
  readonly channels?: { readonly [K in keyof PageChannels]?: (data: PageChannels[K]) => Reaction };
  /** What the workers push. */
  readonly pushes?: { readonly [K in keyof CommonPushes]?: (data: CommonPushes[K]) => Reaction };
  /** Follows the title of any tab that has a fixed one, such as the address of the service that has asked for the tab. */
  readonly titleNote?: (state: RootState, key: string) => string | undefined;
  /** A tab of any area has been closed: for what nobody waits any more. Slices drop its state on `deleteTabData`. */
  readonly onTabClosed?: (tab: ClosedTab) => Reaction;
  /** Runs once, when the listeners are in place: for what the area loads ahead. */
  readonly start?: () => Reaction;
}

export interface Screen {
  /** "/mail", or with ":index" in place of the tab's key: "/journal/:index". No two begin with the same word. */
  readonly path: string;
  /** Shown in the top bar: a text, or how it follows from the state; `key` tells the tabs of the screen apart. */
  readonly title: string | ((state: RootState, key: string) => string);
  /** Drawn once for each open tab and kept, unseen, while another tab is shown: `useTabKey` tells whose it is. */
  readonly Component: ComponentType;
  /** Beside the title, such as a refresh button. */
  readonly TitleExtras?: ComponentType;
  /** A place to begin the day: its tab can be made the home tab. */
  readonly isSection?: boolean;
  /** Has a list of folders at its left, which the top bar widens and narrows. */
  readonly hasDrawer?: boolean | ((state: RootState) => boolean);
  readonly search?: Search;
  /** How far the tab's work has come. While it is given, the bar fills up and shows the state in place of the title. */
  readonly progress?: (state: RootState, key: string) => Progress | undefined;
  /** What has come of the tab's work, for those who hear the window: its screen shows it somewhere else than in the title. */
  readonly outcome?: (state: RootState, key: string) => string | undefined;
  /** Leaves only a thin strip of the top bar. */
  readonly isFullScreen?: (state: RootState, key: string) => boolean;
}

export interface Progress {
  readonly percentsOfDone: number;
  /** What is shown when all is done. */
  readonly status: string;
}

/**
 * The search box of a screen; a screen without one has none. The screen's slice answers the actions `applySearch` and
 * `clearSearch`. Selectors are memoised: they run after every change of the state.
 */
export interface Search {
  /** False hides the box, for instance while there is nothing to search. */
  readonly isShown?: (state: RootState) => boolean;
  /** What the box shows; the tab's last search when left out. */
  readonly text?: (state: RootState, key: string) => string;
  /** What else narrows the list. */
  readonly chips?: (state: RootState, key: string) => readonly SearchChip[];
  /** Drawn below the box by its filter button. */
  readonly Filter?: ComponentType<{ readonly close: () => void }>;
  /** The filter narrows the list: its button shows it, also while the box is empty. */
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

/** Between the search box and the bell: a `TopBarButton` with its `TopBarDrawer`, or a panel that a screen opens. */
export interface TopBarPanel {
  /** The first words of the routes that show it, or "all". */
  readonly routes: readonly string[] | 'all';
  readonly order: number;
  readonly Component: ComponentType;
}

/** What can be done about a notice, offered below its text. */
export interface NoticeLinks {
  /** Notices whose title holds this phrase. */
  readonly phrase: string;
  readonly links: readonly { readonly label: string; readonly run: () => Reaction }[];
  /** The notice asks a question: it stays on the screen until the user has answered. */
  readonly isQuestion?: boolean;
}

export interface Placeholder {
  readonly icon: LucideIcon;
  readonly text: string;
  readonly action?: QuickAction;
  /** There is nothing to show without the crypto provider. */
  readonly needsProvider?: boolean;
}

export interface QuickAction {
  readonly label: string;
  /** There is no button while the build has no such screen. */
  readonly route: string;
  readonly run: AppThunk;
}

/** Takes over each tick in the panel for choosing certificates at once: the panel has no button that confirms. */
export interface CertificateOwner {
  /** A new tick takes the place of the one before. */
  readonly isSingle?: boolean | ((state: RootState, place: ChoicePlace) => boolean);
  readonly add: (certificate: PkiItem, place: ChoicePlace) => Reaction;
  readonly remove: (certificate: PkiItem, place: ChoicePlace) => Reaction;
  /** In the empty search field; "Поиск" when left out. */
  readonly searchHint?: string;
  /** What the owner holds now. Left out, the panel keeps a list of its own. */
  readonly chosen?: (state: RootState, place: ChoicePlace) => readonly PkiItem[] | undefined;
  /** Contacts can be chosen as well, each with all its certificates. */
  readonly contacts?: {
    /** Left out, the owner holds certificates alone, and a contact is chosen when all of his are. */
    readonly chosen?: (state: RootState, place: ChoicePlace) => readonly LocalContact[] | undefined;
    readonly add: (contacts: readonly LocalContact[], place: ChoicePlace) => Reaction;
    readonly remove: (contacts: readonly LocalContact[], place: ChoicePlace) => Reaction;
  };
}

/** Takes documents over at once, and gives them up again. `route` is that of the tab that has opened the panel. */
export interface DocumentTarget {
  readonly held: (state: RootState, route: string) => readonly { readonly path: string }[] | undefined;
  readonly add: (documents: readonly DocumentFileEntry[], route: string) => Reaction;
  readonly remove: (documents: readonly DocumentFileEntry[], route: string) => Reaction;
}

/** A button above the certificates. */
export interface CertificateAction {
  readonly text: string;
  readonly icon: LucideIcon;
  /** The parts of the section that offer it. */
  readonly sections: readonly CertificateSection[];
  /** Buttons stand in ascending order; export has 50, removal 90. */
  readonly order: number;
  /** How many have to be chosen; one when left out. */
  readonly takes?: 'none' | 'one' | 'some';
  readonly run: (chosen: readonly PkiItem[], route: string) => Reaction;
}

export interface ChoicePlace {
  /** The full route of the tab that has opened the panel. */
  readonly route: string;
  /** The rest of `typeOperation`, "3" of "mailAccount.3"; that of the tab when there is none. */
  readonly key: string;
}

export interface ContactChoiceProps {
  /** What stands in the panel's search field. */
  readonly searchString: string;
  readonly isChosen: (contact: LocalContact) => boolean;
  /** One contact, or all of a group. */
  readonly toggle: (contacts: readonly LocalContact[]) => void;
}
