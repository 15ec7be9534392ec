import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { messagesActions } from '../messagesSlice';
import { type LetterList, type ListKey, MAIL_ROUTE, shownListKey } from '../messagesState';
import { fetchRemainingRows } from './fetchRemainingRows';
import { fetchRowCount, fetchRows, fetchRowsOf } from './fetchRows';
import { findChosen } from './findChosen';
import { type ListQuery, selectListQuery, showsThreads } from './listQuery';

const PAGE = 30;
const ROWS_AHEAD = 30;
/** A list that has loaded more rows than this drops those out of view. */
const MOST_ROWS = 10_000;
/** The rows in view keep their place if up to this many letters arrive above them at once. */
const MOST_NEW_LETTERS = 1000;

/** Indexes of rows, both included. */
export interface Range {
  readonly first: number;
  readonly last: number;
}

/** Rounds to whole pages, so that scrolling does not request each row on its own. */
const pagesOf = (first: number, last: number): Range => ({
  first: Math.floor(Math.max(first, 0) / PAGE) * PAGE,
  last: (Math.floor(last / PAGE) + 1) * PAGE - 1,
});

/** Returns which rows to load for a list that is new or stale. */
function rowsToRenew(inView: Range, count: number, countBefore = count): Range {
  const last = Math.min(inView.last, Math.max(count - 1, 0));
  const first = Math.min(inView.first, last);
  // New letters have moved the rows in view down, removed ones up.
  const moved = Math.min(Math.max(count - countBefore, -MOST_NEW_LETTERS), MOST_NEW_LETTERS);
  // While many letters are arriving, about as many more arrive before the rows are read: hence twice `moved`.
  return pagesOf(first - ROWS_AHEAD + Math.min(moved, 0), last + ROWS_AHEAD + Math.max(2 * moved, 0));
}

/** Returns which rows are not loaded yet in view and a little beyond. */
function missingRows({ count, rows }: LetterList, inView: Range): Range | undefined {
  const [first, last] = [
    Math.max(inView.first - ROWS_AHEAD, 0),
    Math.min(inView.last + ROWS_AHEAD, count - 1),
  ];
  const missing = Array.from({ length: Math.max(last - first + 1, 0) }, (_, index) => first + index).filter(
    (place) => !rows[place],
  );
  return missing.length > 0 ? pagesOf(missing[0]!, missing.at(-1)!) : undefined;
}

/**
 * How often, and at which interval, `loadStayingRows` checks whether the move or deletion has ended. Most end within half a
 * second, and then the list is simply read again.
 */
const LOOKS = 10;
const LOOK_MS = 50;

/**
 * Loads rows while letters are being moved or deleted, which can take long if a server does not respond. Reads them by id: the
 * database still has the moved letters, so its indexes differ from those in the window.
 */
const loadStayingRows =
  (question: ListQuery, known: LetterList, inView: Range): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const missing = missingRows(known, inView);
    if (!missing && !known.isStale) return;
    const isHeld = () => getState().messages.lists[question.list]?.isHeld;
    for (let look = 0; look < LOOKS && isHeld(); look++)
      await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
    if (!isHeld()) return;
    const staying = await dispatch(fetchRemainingRows(question));
    const { first, last } =
      missing && !known.isStale ? missing : rowsToRenew(inView, staying.length, known.count);
    const page = staying.slice(first, last + 1);
    const areThreads = showsThreads(question);
    const wanted = page.flatMap((row) => (areThreads ? row.threadId : row.id) ?? []);
    const preview = await fetchRowsOf(question, areThreads ? { threadIds: wanted } : { ids: wanted });
    const list = getState().messages.lists[question.list];
    if (!list?.isHeld || selectListQuery(getState(), question.list) !== question) return;
    const rows = { list: question.list, preview, startIndex: first };
    const count = staying.length;
    dispatch(
      count === list.count && !list.isStale
        ? messagesActions.addMessages(rows)
        : messagesActions.setMessages({ ...rows, count, isHeld: true }),
    );
  };

/** Loads missing rows in view and a few around them. If the list is stale, loads its length and all these rows again. */
const loadRows =
  (question: ListQuery, inView: Range): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { list } = question;
    const known = getState().messages.lists[list];
    if (known?.isHeld) {
      await dispatch(loadStayingRows(question, known, inView));
      return;
    }
    const isValid = known && !known.isStale;
    const isFull = isValid && Object.keys(known.rows).length > MOST_ROWS;
    let count = isValid ? known.count : await fetchRowCount(question);
    const missing = isValid ? missingRows(known, inView) : rowsToRenew(inView, count, known?.count);
    if (!missing) return;
    const { first, last } = isFull ? rowsToRenew(inView, count) : missing;
    const preview = await fetchRows(question, first, last);
    // Do not update the ticked rows during a long move or deletion: the list is read again at the end.
    const { longAction, removalsUnderWay } = getState().messages;
    const areLeaving = longAction !== undefined && removalsUnderWay > 0;
    const renewed = isValid || areLeaving ? [] : await dispatch(findChosen(question, preview));
    const isHeld = getState().messages.lists[list]?.isHeld;
    if (isHeld || selectListQuery(getState(), list) !== question) return;
    // If fewer rows come than requested, the list ends there, whatever the count says.
    count = preview.length <= last - first ? first + preview.length : Math.max(count, last + 1);
    const rows = { list, preview, startIndex: first };
    const isAddition = isValid && !isFull && count === known.count;
    const isOutdated = !isValid && getState().messages.lists[list] !== known;
    dispatch(
      isAddition ? messagesActions.addMessages(rows) : messagesActions.setMessages({ ...rows, count }),
    );
    if (renewed.length > 0)
      dispatch(messagesActions.renewChosen({ rows: renewed, isShown: getState().user.showRightPanel }));
    if (isOutdated) dispatch(messagesActions.markListsStale([list]));
  };

let inView: Range = { first: 0, last: 0 };
/** The query whose rows are being loaded. */
let asked: ListQuery | undefined;

/**
 * Loads the rows in view of the list on the screen. Requests run one at a time, so rows that the user scrolls past quickly are
 * never loaded.
 */
export const loadRowsInView =
  (question: ListQuery, first: number, last: number): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const isShown = () => selectListQuery(getState(), shownListKey(getState().messages)) === question;
    inView = { first, last };
    if (question === asked) return;
    asked = question;
    try {
      for (let loaded: Range | undefined; loaded !== inView && isShown();) {
        const wanted = inView;
        loaded = wanted;
        const load = () => dispatch(loadRows(question, wanted));
        // Retry once if the worker has crashed, or else nothing would be loaded until the user scrolls.
        await load().catch(load);
      }
    } catch (error) {
      dispatch(notifyFailure(MAIL_ROUTE, error));
    } finally {
      if (asked === question) asked = undefined;
    }
  };

let isLoadingFirstPages = false;

/**
 * Loads the first rows of each folder of the chosen account, the inbox first, so that a folder shows its letters as soon as it
 * is opened.
 */
export const loadFirstPages = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  if (isLoadingFirstPages) return;
  isLoadingFirstPages = true;
  const accountId = getState().mailAccounts.choosedMailAccountId;
  const folders = getState().messages.folders[accountId] ?? [];
  const inInbox = ({ name }: { readonly name: string | null }) => Number(name === 'INBOX');
  try {
    for (const { id } of folders.toSorted((one, other) => inInbox(other) - inInbox(one))) {
      const { mailAccounts, messages } = getState();
      const list: ListKey = `folder.${id}`;
      if (mailAccounts.choosedMailAccountId !== accountId) return;
      if (messages.lists[list] || list === shownListKey(messages)) continue;
      await dispatch(loadRows(selectListQuery(getState(), list), { first: 0, last: 0 }));
    }
  } catch (error) {
    dispatch(notifyFailure(MAIL_ROUTE, error));
  } finally {
    isLoadingFirstPages = false;
  }
};
