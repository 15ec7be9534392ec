import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions, selectShownList } from '../messagesSlice';
import { MAIL_ROUTE, shownListKey } from '../messagesState';
import { fetchRemainingRows } from './fetchRemainingRows';
import { fetchRows } from './fetchRows';
import { selectListQuery } from './listQuery';

/** A row of the list on the screen. */
interface Place {
  /** -1 if only the id is known. */
  readonly index: number;
  /** Undefined if only the index is known. */
  readonly id?: number;
}

/** Returns the rows from one end to the other, both included, or undefined if an end is missing. */
function between<Row extends { readonly id: number }>(
  rows: readonly Row[],
  offset: number,
  ends: readonly Place[],
): readonly Row[] | undefined {
  const places = ends.map(({ index, id }) =>
    id === undefined ? index - offset : rows.findIndex((row) => row.id === id),
  );
  const [first, last] = [Math.min(...places), Math.max(...places)];
  return first < 0 ? undefined : rows.slice(first, last + 1);
}

/** Ticks or unticks all rows of the list on the screen between these two, even if they were never loaded. */
export const tickRange = (from: Place, to: Place, isTicked: boolean): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch, getState) => {
    const question = () => selectListQuery(getState(), shownListKey(getState().messages));
    const asked = question();
    const [first, last] = [Math.min(from.index, to.index), Math.max(from.index, to.index)];
    const isKnown = first >= 0 && !selectShownList(getState())?.isHeld;
    let rows = isKnown
      ? between(await fetchRows(asked, first, last, { isBrief: true }), first, [from, to])
      : undefined;
    if (!rows) {
      // Letters may have been added or removed, so the indexes are outdated or unknown: find the rows in the whole list.
      const all = await dispatch(fetchRemainingRows(asked));
      rows = between(all, 0, [from, to]) ?? all.filter(({ id }) => id === to.id);
    }
    // The user may have opened another list.
    if (question() !== asked) return;
    const { checkedMessagesIds } = getState().messages;
    const range = new Set(rows.map(({ id }) => id));
    dispatch(
      isTicked
        ? messagesActions.checkRows({ rows, besides: checkedMessagesIds })
        : messagesActions.setCheckedMessages(checkedMessagesIds.filter((id) => !range.has(id))),
    );
  });
