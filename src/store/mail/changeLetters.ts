import { type Draft, original } from '@reduxjs/toolkit';
import { FolderSubtype, NOT_IN_ALL_MAIL } from '../../constants/mailFlags';
import { groupByKey } from '../../shared/lists';
import type { MailMessage } from '../../types/mailMessage';
import {
  type FolderCounters,
  type LetterList,
  type ListKey,
  type MessagesState,
  REPORTS,
  SAVED,
  shownListKey,
} from './messagesState';

/** The state before the action, as plain objects. Reading thousands of letters through the proxies of Immer would be slow. */
export const originalState = (state: MessagesState): MessagesState =>
  (original(state as Draft<MessagesState>) ?? state) as MessagesState;

function changeLists(state: MessagesState, change: (list: LetterList, key: ListKey) => LetterList): void {
  const lists = Object.entries(originalState(state).lists) as [ListKey, LetterList][];
  const changed = lists.map(([key, list]) => [key, change(list, key)]);
  state.lists = Object.fromEntries(changed) as MessagesState['lists'];
}

type Change = (letter: MailMessage) => MailMessage;

/** What is to be added to the counters of a folder; negative for letters that leave it. */
interface CounterChange extends FolderCounters {
  readonly folderId: number;
}

/** Adds the changes to the counters, never below 0. Counters that are not loaded yet stay undefined. */
function add<C extends Partial<FolderCounters>>(counters: C, changes: readonly CounterChange[] = []): C {
  const { messageCount, messageUnread = 0 } = counters;
  if (messageCount === undefined || changes.length === 0) return counters;
  const sum = (key: keyof FolderCounters): number =>
    changes.reduce((total, change) => total + change[key], 0);
  return {
    ...counters,
    messageCount: Math.max(0, messageCount + sum('messageCount')),
    messageUnread: Math.max(0, messageUnread + sum('messageUnread')),
  };
}

const showsReports = (state: MessagesState): boolean =>
  shownListKey(state) === REPORTS || (state.isFilterActive && state.filteredAmong === FolderSubtype.reports);

function countOn(state: MessagesState, changes: readonly CounterChange[]): void {
  const { folders, virtualFolders } = originalState(state);
  const { allMail, reports } = FolderSubtype;
  const change = (subtype: FolderSubtype, some: readonly CounterChange[]): void => {
    const counters = virtualFolders[subtype];
    if (counters) state.virtualFolders = { ...virtualFolders, [subtype]: add(counters, some) };
  };
  // `MailMessage` does not tell whether a letter is a report (delivery or read receipt). Assume so while the list of reports is
  // shown, and leave the counters of folders alone, because they do not include reports.
  if (showsReports(state)) {
    change(reports, changes);
    return;
  }
  const byFolder = groupByKey(changes, ({ folderId }) => folderId);
  const listed = Object.values(folders)
    .flat()
    .filter(({ flags }) => ((flags ?? 0) & NOT_IN_ALL_MAIL) === 0);
  change(
    allMail,
    listed.flatMap(({ id }) => byFolder.get(id) ?? []),
  );
  state.folders = Object.fromEntries(
    Object.entries(folders).map(([id, some]) => [
      id,
      some.map((folder) => add(folder, byFolder.get(folder.id))),
    ]),
  );
}

/**
 * Changes letters in all lists and opened tabs, and updates the counters of unread letters. A letter that is shown in several
 * places counts once.
 */
export function changeLetters(state: MessagesState, ids: readonly number[], change: Change): void {
  const wanted = new Set(ids);
  const changed = new Map<number, readonly [MailMessage, MailMessage]>();
  const renew = (letter: MailMessage): MailMessage => {
    if (!wanted.has(letter.id)) return letter;
    const renewed = change(letter);
    changed.set(letter.id, changed.get(letter.id) ?? [letter, renewed]);
    return renewed;
  };
  // Change opened letters before the lists, because only the first change of each letter updates the counters. The row of a
  // conversation would give a wrong count: it may stay unread although its newest letter is read.
  state.messagesToView = Object.fromEntries(
    Object.entries(originalState(state).messagesToView).map(([key, letters]) => [key, letters.map(renew)]),
  );
  changeLists(state, (list) => renewList(list, wanted, renew));
  const read = [...changed.values()].flatMap(([old, { isViewed }]) =>
    old.isViewed === isViewed
      ? []
      : { folderId: old.Folder_ID, messageCount: 0, messageUnread: isViewed ? -1 : 1 },
  );
  if (read.length > 0) countOn(state, read);
}

function renewList(list: LetterList, wanted: ReadonlySet<number>, renew: Change): LetterList {
  const changed = Object.entries(list.rows).filter(([, { id }]) => wanted.has(id));
  if (changed.length === 0) return list;
  const rows = Object.fromEntries(changed.map(([place, letter]) => [place, renew(letter)]));
  return { ...list, rows: { ...list.rows, ...rows } };
}

export interface Removal {
  readonly letters: readonly MailMessage[];
  /** Undefined if the letters are deleted for ever. */
  readonly targetFolderId?: number;
}

/**
 * Removes letters from the lists before the database has moved or deleted them. `isHeld` marks the changed lists until
 * `releaseLists`, because reading them again would bring the letters back.
 */
export function removeLetters(state: MessagesState, { letters, targetFolderId }: Removal): void {
  const gone = new Set(letters.map(({ id }) => id));
  const { filter, filteredAmong, messagesToView, lists } = originalState(state);
  /**
   * Whether moved letters stay in a list. They do in the list of saved letters and in the results of a search through all
   * folders, because both show letters from any folder.
   */
  const isStaying = (key: ListKey): boolean =>
    targetFolderId !== undefined &&
    (key === SAVED || (key === 'filtered' && !filter.folder && filteredAmong === undefined));
  changeLists(state, (list, key) => (isStaying(key) ? list : without(list, gone)));

  const moving = letters.filter(({ Folder_ID }) => Folder_ID !== targetFolderId);
  const left = moving.map(({ Folder_ID, isViewed }) => ({
    folderId: Folder_ID,
    messageCount: -1,
    messageUnread: isViewed ? 0 : -1,
  }));
  const arrived = moving.flatMap(({ isViewed }) =>
    targetFolderId === undefined || showsReports(state)
      ? []
      : { folderId: targetFolderId, messageCount: 1, messageUnread: isViewed ? 0 : 1 },
  );
  countOn(state, [...left, ...arrived]);
  state.checkedMessagesIds = state.checkedMessagesIds.filter((id) => !gone.has(id));
  const opened = messagesToView[0]?.filter(({ id }) => !gone.has(id));
  if (gone.has(state.selectedMessageId)) {
    const isOfConversation = opened && opened.length < messagesToView[0]!.length;
    // Keep the conversation selected: its row now shows the newest of the remaining letters.
    state.selectedMessageId = (isOfConversation && opened.at(-1)?.id) || 0;
  }
  if (opened) state.messagesToView = { ...messagesToView, 0: opened };
  if (opened?.length === 0)
    forgetRowOf(state, messagesToView[0]![0], Object.values(lists.chosen?.rows ?? {}));
}

/**
 * Unticks and deselects the conversation whose opened letters were removed. If a new letter has arrived, the row stays in the
 * list, but the user has not chosen that letter, so the next action must not include it.
 */
function forgetRowOf(
  state: MessagesState,
  read: MailMessage | undefined,
  chosen: readonly MailMessage[],
): void {
  const row = chosen.find(
    ({ threadId, chainLength }) => threadId && threadId === read?.threadId && chainLength !== undefined,
  );
  if (!row) return;
  state.checkedMessagesIds = state.checkedMessagesIds.filter((id) => id !== row.id);
  if (state.selectedMessageId === row.id) state.selectedMessageId = 0;
}

function without(list: LetterList, gone: ReadonlySet<number>): LetterList {
  let passed = 0;
  const rows: Record<number, MailMessage> = {};
  for (const [place, letter] of Object.entries(list.rows))
    if (gone.has(letter.id)) passed += 1;
    else rows[Number(place) - passed] = letter;
  return passed ? { ...list, count: Math.max(0, list.count - passed), rows, isHeld: true } : list;
}

/** Marks all lists as stale and no longer held. Called when the database has finished all moves and deletions. */
export const releaseLists = (state: MessagesState): void =>
  changeLists(state, ({ count, rows }) => ({ count, rows, isStale: true }));

/** Marks these lists as stale, or all without `keys`. A stale list is read again as soon as it is shown. */
export const markStale = (state: MessagesState, keys?: readonly ListKey[]): void =>
  changeLists(state, (list, key) => (!keys || keys.includes(key) ? { ...list, isStale: true } : list));
