import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk, RootState } from '../../state';
import { asNewestVersion } from '../letters/asNewestVersion';
import { selectSelected, selectTicked } from '../letters/chosenLetters';
import type { RenewedRow } from '../messagesSlice';
import { shownListKey } from '../messagesState';
import { askBriefRows } from './fetchRows';
import { type ListQuery, showsThreads } from './listQuery';

const selectChosen = (state: RootState): readonly MailMessage[] => [
  ...selectTicked(state),
  ...[selectSelected(state) ?? []].flat(),
];

/**
 * Which chosen rows are others in a list that was read anew: a conversation has the row of its newest letter, and a draft that of
 * its last version. A letter may have left the list, such as one that was ticked among the unread ones and read since.
 */
export const findChosen =
  (question: ListQuery, rows: Awaited<ReturnType<typeof askBriefRows>>): AppThunk<Promise<RenewedRow[]>> =>
  async (dispatch, getState) => {
    if (question.list !== shownListKey(getState().messages)) return [];
    const areThreads = showsThreads(question);
    const keyOf = ({ id, threadId }: { readonly id: number; readonly threadId: number | null }) =>
      areThreads ? threadId : id;
    const found = new Map(rows.map((row) => [keyOf(row), row]));
    const asked = new Set(found.keys());
    const versions = new Map<number, MailMessage>();
    const keyNow = (letter: MailMessage) => keyOf(versions.get(letter.id) ?? letter);
    for (;;) {
      const chosen = selectChosen(getState());
      const unseen = chosen.flatMap((letter) => keyNow(letter) ?? []).filter((key) => !asked.has(key));
      if (unseen.length === 0)
        return chosen.flatMap((letter) => {
          const row = found.get(keyNow(letter));
          const length = row && 'chainLength' in row ? row.chainLength : undefined;
          const isSame = row?.id === letter.id && length === letter.chainLength;
          // One that was just sent may have reached its server since.
          return isSame && !letter.isUnfiled ? [] : { id: letter.id, row };
        });
      // More may be ticked while the answer is on its way.
      for (const key of unseen) asked.add(key);
      const wanted = areThreads ? { threadIds: unseen } : { ids: unseen };
      for (const row of await askBriefRows(question, wanted)) found.set(keyOf(row), row);
      if (areThreads) continue;
      for (const letter of chosen)
        if (!found.has(letter.id) && !versions.has(letter.id))
          versions.set(letter.id, await dispatch(asNewestVersion(letter)));
    }
  };
