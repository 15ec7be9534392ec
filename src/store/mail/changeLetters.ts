import { type Draft, original } from '@reduxjs/toolkit';
import { FolderFlag, FolderSubtype } from '../../constants/mailFlags';
import type { MailMessage } from '../../types/mailMessage';
import type { FolderCounters, LetterList, ListKey, MailFolderEntry, MessagesState } from './messagesState';

/** As it was before the action. Read from the state itself, each of many thousands would be watched for changes. */
export const before = (state: MessagesState): MessagesState =>
  (original(state as Draft<MessagesState>) ?? state) as MessagesState;

const entriesOf = (lists: MessagesState['lists']) => Object.entries(lists) as [ListKey, LetterList][];

type Change = (letter: MailMessage) => MailMessage;

/** Folders whose letters "Все входящие" leaves out. */
const LEFT_OUT =
  FolderFlag.FolderFlagSentMail |
  FolderFlag.FolderFlagTrash |
  FolderFlag.FolderFlagDrafts |
  FolderFlag.FolderFlagSpam;

/** Adds to the counters of a folder; none falls below 0, and those that have not come yet stay away. */
export function countOn(
  state: MessagesState,
  accountId: number,
  folderId: number,
  changes: Partial<FolderCounters>,
): void {
  const add = <C extends Partial<FolderCounters>>(counters: C): C => ({
    ...counters,
    ...Object.fromEntries(
      Object.entries(changes).flatMap(([name, difference]) => {
        const count = counters[name as keyof FolderCounters];
        return count === undefined ? [] : [[name, Math.max(0, count + difference)]];
      }),
    ),
  });
  const folders = state.folders[accountId] ?? [];
  const folder = folders.find(({ id }) => id === folderId);
  state.folders = {
    ...state.folders,
    [accountId]: folders.map((one): MailFolderEntry => (one === folder ? add(one) : one)),
  };
  const all = state.virtualFolders[FolderSubtype.allMail];
  if (all && folder && ((folder.flags ?? 0) & LEFT_OUT) === 0)
    state.virtualFolders = { ...state.virtualFolders, [FolderSubtype.allMail]: add(all) };
}

/**
 * Changes letters wherever they are shown: in folders, in virtual ones, among those found and among those opened. Nothing else
 * does that. Counters of unread letters follow what has really changed, once for each letter.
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
  const { lists, messagesToView } = before(state);
  const renewedLists = entriesOf(lists).map(([key, list]) => [key, renewList(list, wanted, renew)]);
  state.lists = Object.fromEntries(renewedLists) as MessagesState['lists'];
  state.messagesToView = Object.fromEntries(
    Object.entries(messagesToView).map(([key, letters]) => [key, letters.map(renew)]),
  );
  for (const [old, { isViewed }] of changed.values())
    if (old.isViewed !== isViewed)
      countOn(state, old.profileId, old.Folder_ID, { messageUnread: isViewed ? -1 : 1 });
}

function renewList(list: LetterList, wanted: ReadonlySet<number>, renew: Change): LetterList {
  const changed = Object.entries(list.rows).filter(([, { id }]) => wanted.has(id));
  if (changed.length === 0) return list;
  const rows = Object.fromEntries(changed.map(([place, letter]) => [place, renew(letter)]));
  return { ...list, rows: { ...list.rows, ...rows } };
}

/**
 * Takes letters that were moved or deleted out of all lists at once; those below move up. What the store says comes right
 * after: the lists are marked for that.
 */
export function removeLetters(state: MessagesState, ids: readonly number[]): void {
  const gone = new Set(ids);
  const { lists } = before(state);
  const removed = new Map<number, MailMessage>();
  const without = (list: LetterList): LetterList => {
    let passed = 0;
    const rows: Record<number, MailMessage> = {};
    for (const [place, letter] of Object.entries(list.rows))
      if (gone.has(letter.id)) {
        passed += 1;
        removed.set(letter.id, letter);
      } else rows[Number(place) - passed] = letter;
    return passed ? { count: Math.max(0, list.count - passed), rows, isStale: true } : list;
  };
  state.lists = Object.fromEntries(
    entriesOf(lists).map(([key, list]) => [key, without(list)]),
  ) as MessagesState['lists'];
  for (const { profileId, Folder_ID, isViewed } of removed.values())
    countOn(state, profileId, Folder_ID, { messageCount: -1, messageUnread: isViewed ? 0 : -1 });
  state.checkedMessagesIds = state.checkedMessagesIds.filter((id) => !gone.has(id));
  if (gone.has(state.selectedMessageId)) state.selectedMessageId = 0;
}

/** The lists are read again when they are next shown, or now if they are. All of them when no keys are given. */
export function markStale(state: MessagesState, keys?: readonly ListKey[]): void {
  const isMeant = (key: ListKey): boolean => !keys || keys.includes(key);
  state.lists = Object.fromEntries(
    entriesOf(before(state).lists).map(([key, list]) => [
      key,
      isMeant(key) ? { ...list, isStale: true } : list,
    ]),
  ) as MessagesState['lists'];
}
