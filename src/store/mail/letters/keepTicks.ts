import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk, RootState } from '../../state';
import { selectListQuery } from '../list/listQuery';
import { messagesActions } from '../messagesSlice';
import { shownListKey } from '../messagesState';

const selectChoice = (state: RootState) => ({
  question: selectListQuery(state, shownListKey(state.messages)),
  selected: state.messages.selectedMessageId,
  ticked: state.messages.checkedMessagesIds,
});
type Choice = ReturnType<typeof selectChoice>;

const isSame = (one: Choice, other: Choice): boolean =>
  one.question === other.question &&
  one.selected === other.selected &&
  one.ticked.length === other.ticked.length &&
  one.ticked.every((id, place) => id === other.ticked[place]);

/**
 * `leave` removes letters from the lists, and so their ticks. Returns a function that ticks letters again if they come back,
 * unless the user has changed the selection since: their next action must not include more than they have chosen.
 */
export const keepTicks =
  (leave: () => void): AppThunk<(returned: readonly MailMessage[]) => void> =>
  (dispatch, getState) => {
    const { checkedMessagesIds, lists } = getState().messages;
    const ids = new Set(checkedMessagesIds);
    const ticked = Object.values(lists.chosen?.rows ?? {}).filter(({ id }) => ids.has(id));
    leave();
    const choice = selectChoice(getState());
    return (returned) => {
      const letters = new Set(returned.map(({ id }) => id));
      const threads = new Set(returned.map(({ threadId }) => threadId));
      const rows = ticked.filter(
        ({ id, threadId, chainLength }) =>
          letters.has(id) || (chainLength !== undefined && threadId && threads.has(threadId)),
      );
      if (rows.length > 0 && isSame(selectChoice(getState()), choice))
        dispatch(messagesActions.tickAgain(rows));
    };
  };
