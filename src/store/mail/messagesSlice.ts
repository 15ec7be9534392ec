import { createSlice } from '@reduxjs/toolkit';
import type { FolderSubtype } from '../../constants/mailFlags';
import { FolderSubtype as Subtypes } from '../../constants/mailFlags';
import { previewToMail } from '../../shared/mail/mailMessages';
import type { MailFilter, ThreadPreview } from '../../types/letterLists';
import type { MailMessage } from '../../types/mailMessage';
import type { ItemCounts, MailCounts, ProfileChanges } from '../../types/mailResults';
import type { ListedAttachment } from '../../types/messageAttachment';
import type { StoredPreview } from '../../types/messagePreview';
import { certificatesActions } from '../certificates/certificatesSlice';
import { deleteTabData } from '../deleteTabData';
import { reducerOf as by } from '../reducerOf';
import { applySearch, clearSearch } from '../searchActions';
import { setterOf } from '../setterOf';
import {
  originalState,
  changeLetters,
  markStale,
  type Removal,
  releaseLists,
  removeLetters,
} from './changeLetters';
import { draftReducers, forgetDraft } from './drafts/draftReducers';
import {
  emptyMailFilter,
  type FolderCounters,
  initialMessagesState,
  isFilterEmpty,
  type LetterList,
  type ListKey,
  MAIL_ROUTE,
  type MailFolderEntry,
  type MessagesState,
  shownListKey,
} from './messagesState';
import { replaceOpened } from './replaceOpened';

declare module '../state' {
  interface RootState {
    readonly messages: MessagesState;
  }
}

type State = MessagesState;
type Row = StoredPreview | ThreadPreview;

export interface RenewedRow {
  /** Id of a ticked or selected letter before the list was read again. */
  readonly id: number;
  /** Its row now; undefined if it is no longer listed. */
  readonly row?: Row;
}

const set = setterOf<State>();

const toLetters = (rows: readonly Row[]): MailMessage[] => previewToMail(rows as readonly StoredPreview[]);

/** Clears the ticks, the selection and the panel beside the list. */
function forgetChoice(state: State): void {
  state.checkedMessagesIds = [];
  state.selectedMessageId = 0;
  state.messagesToView = { ...state.messagesToView, 0: [] };
}

/** All loaded letters that may be ticked or selected. Rows of the shown list come last, so that `choose` prefers their data. */
function knownRows(state: State): readonly MailMessage[] {
  const { lists, messagesToView } = originalState(state);
  const rowsOf = (key: ListKey) => Object.values(lists[key]?.rows ?? {});
  return [...(messagesToView[0] ?? []), ...rowsOf('chosen'), ...rowsOf(shownListKey(state))];
}

/** Whether the rows are conversations. Such rows can change with a letter in any folder. */
function holdsThreads({ rows }: LetterList): boolean {
  for (const place in rows) return rows[place]!.chainLength !== undefined;
  return false;
}

/** Sets which letters are ticked. The list `chosen` keeps the data of the ticked letters and of the selected one. */
function choose(state: State, ticked: readonly number[], known: readonly MailMessage[]): void {
  const letters = new Map(known.map((letter) => [letter.id, letter]));
  state.checkedMessagesIds = ticked;
  const chosen = [...new Set([...ticked, state.selectedMessageId])].flatMap((id) => letters.get(id) ?? []);
  state.lists = { ...originalState(state).lists, chosen: { count: chosen.length, rows: { ...chosen } } };
}

function showFolder(state: State, id: number, subtype = state.selectedFolderSubtype): void {
  state.selectedFolderId = id;
  if (!id) state.selectedFolderSubtype = subtype;
}

/** Shows a folder without a filter and with nothing ticked or selected. */
function openFolder(state: State, id: number, subtype?: FolderSubtype): void {
  showFolder(state, id, subtype);
  state.isFilterActive = false;
  state.filter = emptyMailFilter();
  forgetChoice(state);
  const { [shownListKey(state)]: list, ...others } = originalState(state).lists;
  // Letters may have come since an empty list was read. Without the list, the folder is shown as loading, not as empty.
  if (list?.isStale && !list.isHeld && list.count === 0) state.lists = others;
}

/** Replaces the filter; missing `values` count as empty. An empty filter shows the whole folder. */
function applyFilter(state: State, values: Partial<MailFilter>, among?: FolderSubtype): void {
  state.filteredAmong = among;
  state.filter = { ...emptyMailFilter(), ...values };
  state.isFilterActive = !isFilterEmpty(state.filter);
  if (values.folder) showFolder(state, values.folder);
  else if (values.localMessage) showFolder(state, 0, Subtypes.localMail);
  forgetChoice(state);
  // Results of the last filter must not be shown for this one.
  const { filtered: _, ...others } = originalState(state).lists;
  state.lists = others;
}

export const messagesSlice = createSlice({
  name: 'messagesSlice',
  reducerPath: 'messages',
  initialState: initialMessagesState,
  reducers: {
    ...draftReducers,

    /** Sets all folders of an account. If the shown folder no longer exists, shows the inbox. */
    setFolders: by(
      (
        state: State,
        {
          profileId,
          foldersToSet,
        }: { readonly profileId: number; readonly foldersToSet: readonly MailFolderEntry[] },
      ) => {
        const isShownGone =
          state.folders[profileId]?.some(({ id }) => id === state.selectedFolderId) &&
          !foldersToSet.some(({ id }) => id === state.selectedFolderId);
        const known = new Map(state.folders[profileId]?.map((folder) => [folder.id, folder]));
        const folders = foldersToSet.map((folder) => ({ ...known.get(folder.id), ...folder }));
        // Keep the old object if nothing has changed, because rendering the folders of dozens of accounts takes seconds.
        if (JSON.stringify(folders) !== JSON.stringify(state.folders[profileId]))
          state.folders = { ...state.folders, [profileId]: folders };
        const inbox = foldersToSet.find(({ name }) => name === 'INBOX') ?? foldersToSet[0];
        if (isShownGone && inbox) openFolder(state, inbox.id);
      },
    ),
    /** Sets all counters of the mail screen. Lists whose length has changed are read again. */
    setCounts: by(
      (state: State, { accountId, counts }: { readonly accountId: number; readonly counts: MailCounts }) => {
        const { folders, virtualFolders } = originalState(state);
        const changed: ListKey[] = [];
        const renew = <C extends Partial<FolderCounters>>(key: ListKey, old: C, now: ItemCounts) => {
          if (old.messageCount !== undefined && old.messageCount !== now.total) changed.push(key);
          return { ...old, messageCount: now.total, messageUnread: now.unread };
        };
        const counted = folders[accountId]?.map((folder) => {
          const found = counts.folders[folder.id];
          return found ? renew(`folder.${folder.id}`, folder, found) : folder;
        });
        if (counted) state.folders = { ...folders, [accountId]: counted };
        const { allMail, localMail, reports } = Subtypes;
        state.virtualFolders = {
          [allMail]: renew(`virtual.${allMail}`, virtualFolders[allMail] ?? {}, counts.allMail),
          [localMail]: renew(`virtual.${localMail}`, virtualFolders[localMail] ?? {}, counts.saved),
          [reports]: renew(`virtual.${reports}`, virtualFolders[reports] ?? {}, counts.reports),
        };
        if (changed.length > 0) markStale(state, changed);
      },
    ),
    setNeedToRefreshFolders: set('needToRefreshFolders'),
    /** Shows a folder or, with the id 0, the virtual folder `subtype`. */
    chooseFolder: by(
      (state: State, { id, subtype }: { readonly id: number; readonly subtype?: FolderSubtype }) =>
        openFolder(state, id, subtype),
    ),

    /** Replaces a list: its length, and the rows from `startIndex` on. All other rows are dropped. */
    setMessages: by(
      (
        state: State,
        {
          list,
          count,
          preview,
          startIndex = 0,
          isHeld,
        }: {
          readonly list: ListKey;
          readonly isHeld?: boolean;
          readonly count: number;
          readonly preview: readonly Row[];
          readonly startIndex?: number;
        },
      ) => {
        const rows = Object.fromEntries(
          toLetters(preview).map((letter, place) => [startIndex + place, letter]),
        );
        state.lists = { ...originalState(state).lists, [list]: { count, rows, ...(isHeld && { isHeld }) } };
      },
    ),
    /** Adds rows that have come into view. */
    addMessages: by(
      (
        state: State,
        {
          list,
          preview,
          startIndex,
        }: { readonly list: ListKey; readonly preview: readonly Row[]; readonly startIndex: number },
      ) => {
        const known = state.lists[list];
        if (!known) return;
        // Change the rows in place, because copying a list of 200,000 takes longer than rendering it.
        const rows = known.rows as Record<number, MailMessage>;
        toLetters(preview).forEach((letter, place) => {
          rows[startIndex + place] = letter;
        });
      },
    ),
    /** Marks lists as stale that a sync, a move or a saved letter has changed. */
    setMessageListChanges: by((state: State, changes: readonly ProfileChanges[]) => {
      const changed = new Set(
        changes.flatMap(({ folderChanges }) =>
          folderChanges.map(({ folderId }): ListKey => `folder.${folderId}`),
        ),
      );
      if (changed.size === 0) return;
      const lists = Object.entries(originalState(state).lists) as [ListKey, LetterList][];
      const isConcerned = ([key, list]: [ListKey, LetterList]) =>
        changed.has(key) || !key.startsWith('folder.') || holdsThreads(list);
      markStale(
        state,
        lists.filter(isConcerned).map(([key]) => key),
      );
    }),
    markListsStale: by((state: State, keys: readonly ListKey[] | undefined) => markStale(state, keys)),
    /** Drops all lists, as when another account is chosen or letters are grouped differently. */
    forgetLists: (state: State) => {
      state.lists = {};
      forgetChoice(state);
    },
    /** Removes letters from the lists at once, while the database is still moving or deleting them. */
    beginRemoval: by((state: State, removal: Removal) => {
      state.removalsUnderWay += 1;
      const { letters, targetFolderId = 0 } = removal;
      const targets = Object.fromEntries(letters.map(({ id }) => [id, targetFolderId]));
      state.leavingTo = { ...originalState(state).leavingTo, ...targets };
      removeLetters(state, removal);
    }),
    /** Marks the lists as stale when the last pending removal has ended. */
    endRemoval: (state: State) => {
      state.removalsUnderWay -= 1;
      if (state.removalsUnderWay > 0) return;
      state.leavingTo = {};
      releaseLists(state);
    },
    setLongAction: set('longAction'),
    setConfirmedIds: set('confirmedIds'),

    changeReadMessages: by(
      (state: State, { ids, isViewed }: { readonly ids: readonly number[]; readonly isViewed: boolean }) => {
        const marked = new Set(ids);
        const opened = Object.values(originalState(state).messagesToView).flat();
        const unread = new Set(
          opened.filter((one) => !one.isViewed && !marked.has(one.id)).map(({ threadId }) => threadId),
        );
        // The row of a conversation is bold as long as any letter of it is unread.
        const isRowUnread = ({ chainLength, threadId }: MailMessage) =>
          (chainLength ?? 1) > 1 && unread.has(threadId);
        changeLetters(state, ids, (letter) => ({ ...letter, isViewed: isViewed && !isRowUnread(letter) }));
      },
    ),
    setMessagesIsLocal: by(
      (state: State, { ids, isLocal }: { readonly ids: readonly number[]; readonly isLocal: boolean }) =>
        changeLetters(state, ids, (letter) => ({ ...letter, localMessage: isLocal })),
    ),
    /** Updates what is known of a letter, such as the result of a signature check. */
    changeMessage: by(
      (state: State, { id, changes }: { readonly id: number; readonly changes: Partial<MailMessage> }) =>
        changeLetters(state, [id], (letter) => ({ ...letter, ...changes })),
    ),
    /** Replaces a letter by its stored row. `preview` lacks the length of the conversation, so the old `chainLength` is kept. */
    updateMessageInfo: by((state: State, preview: StoredPreview) => {
      const [renewed] = toLetters([preview]);
      changeLetters(state, [preview.id], ({ chainLength }) => ({ ...renewed!, chainLength }));
    }),

    setCheckedMessages: by((state: State, ids: readonly number[]) => choose(state, ids, knownRows(state))),
    /** Ticks rows of the shown list, even if they were never loaded, and keeps the ticks of `besides`. */
    checkRows: by(
      (
        state: State,
        { rows, besides = [] }: { readonly rows: readonly Row[]; readonly besides?: readonly number[] },
      ) =>
        choose(
          state,
          [...new Set([...besides, ...rows.map(({ id }) => id)])],
          // Loaded rows come last to replace `rows`, which may hold little more than ids.
          [...toLetters(rows), ...knownRows(state)],
        ),
    ),
    /** Restores the ticks of letters that come back to the list, as when they could not be moved. */
    tickAgain: by((state: State, rows: readonly MailMessage[]) =>
      choose(
        state,
        [...new Set([...originalState(state).checkedMessagesIds, ...rows.map(({ id }) => id)])],
        [...rows, ...knownRows(state)],
      ),
    ),
    /**
     * Updates ticks and selection with the result of `findChosen`. A selected letter that is no longer in the list stays selected
     * if the panel beside the list is open (`isShown`), because it still shows the letter.
     */
    renewChosen: by(
      (
        state: State,
        { rows, isShown }: { readonly rows: readonly RenewedRow[]; readonly isShown: boolean },
      ) => {
        const renewed = rows.flatMap(({ row }) => (row ? toLetters([row]) : []));
        const ids = new Map(rows.map(({ id, row }) => [id, row?.id]));
        const idNow = (id: number): number | undefined => (ids.has(id) ? ids.get(id) : id);
        const { checkedMessagesIds, selectedMessageId } = originalState(state);
        state.selectedMessageId = idNow(selectedMessageId) ?? (isShown ? selectedMessageId : 0);
        const ticked = new Set(checkedMessagesIds.flatMap((id) => idNow(id) ?? []));
        choose(state, [...ticked], [...knownRows(state), ...renewed]);
      },
    ),
    changeSelectedMessageId: set('selectedMessageId'),

    saveFilterParams: by(applyFilter),
    deleteFilterParam: by((state: State, keys: readonly (keyof MailFilter)[]) => {
      const others = Object.entries(state.filter).filter(([key]) => !keys.includes(key as keyof MailFilter));
      applyFilter(state, Object.fromEntries(others), state.filteredAmong);
    }),
    /**
     * Shows only the unread letters of a folder or, with the id 0, of the virtual folder `subtype`. Other conditions of the
     * filter stay.
     */
    showUnread: by(
      (state: State, { id, subtype }: { readonly id: number; readonly subtype?: FolderSubtype }) => {
        const { filter } = state;
        openFolder(state, id, subtype);
        const unread = { ...filter, readStatus: '=', folder: id, localMessage: false };
        applyFilter(state, unread, id ? undefined : subtype);
      },
    ),

    setShowFoldersPanel: set('showFoldersPanel'),
    setShowDeletionConsentDialog: set('showDeletionConsentDialog'),
    setManualSyncInProgress: set('manualSyncInProgress'),

    /** Shows letters in the tab with this key; the key 0 is the panel beside the list. */
    changeMessagesToView: by(
      (
        state: State,
        { key, preview }: { readonly key: string | number; readonly preview: readonly Row[] },
      ) => {
        state.messagesToView = { ...state.messagesToView, [key]: toLetters(preview) };
      },
    ),
    replaceOpened: by(replaceOpened),
    saveMailAttachFiles: by(
      (state: State, { id, files }: { readonly id: number; readonly files: readonly ListedAttachment[] }) => {
        state.attachFiles = { ...state.attachFiles, [id]: files };
      },
    ),
  },
  extraReducers: (builder) =>
    builder
      .addCase(applySearch, (state, { payload: { route, text } }) => {
        if (route === MAIL_ROUTE) applyFilter(state, { ...state.filter, containWords: text });
      })
      .addCase(clearSearch, (state, { payload: { route } }) => {
        if (route === MAIL_ROUTE) applyFilter(state, {});
      })
      // A change of certificates can affect whether an opened letter can be decrypted and its signature is valid, so check it
      // again.
      .addCase(certificatesActions.setStoresChangedAt, (state) => {
        const opened = Object.values(originalState(state).messagesToView).flat();
        const ids = opened.flatMap(({ id, isSigned, isDecrypted }) => (isSigned || isDecrypted ? id : []));
        const anew = { isBeingChecked: false, reVerifyed: false, reDecrypted: false, isOutdated: true };
        changeLetters(state, ids, (letter) => ({ ...letter, ...anew }));
      })
      .addCase(deleteTabData, (state, { payload: { route, index } }) => {
        if (route === 'mail') applyFilter(state, {});
        if (route === 'message' || route === 'messageDraft') forgetDraft(state, index);
        if (route === 'viewMessage') {
          const { [index]: _, ...others } = state.messagesToView;
          state.messagesToView = others;
          const { [index]: _moved, ...moved } = state.movedLetters;
          state.movedLetters = moved;
        }
      }),
});

export const messagesActions = messagesSlice.actions;

/** The list on the screen; undefined until it is loaded. */
export const selectShownList = ({ messages }: { readonly messages: State }) =>
  messages.lists[shownListKey(messages)];
