import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk, RootState } from '../../state';
import { asNewestVersion } from '../letters/asNewestVersion';
import { selectSelected, selectTicked } from '../letters/chosenLetters';
import type { RenewedRow } from '../messagesSlice';
import { shownListKey } from '../messagesState';
import { fetchBriefRows } from './fetchRows';
import { type ListQuery, showsThreads } from './listQuery';

const selectChosen = (state: RootState): readonly MailMessage[] => [
  ...selectTicked(state),
  ...[selectSelected(state) ?? []].flat(),
];

/**
 * After a list was read again, finds the rows that now stand for the ticked and selected letters. A conversation may have a newer
 * letter in its row, and a draft has a new row after each save. `row` is undefined if the letter is no longer in the list.
 */
export const findChosen =
  (question: ListQuery, rows: Awaited<ReturnType<typeof fetchBriefRows>>): AppThunk<Promise<RenewedRow[]>> =>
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
          // Always update a letter that was not on its server yet, because it may be there now.
          return isSame && !letter.isUnfiled ? [] : { id: letter.id, row };
        });
      // This is a loop, because the user may tick more rows while these are being read.
      for (const key of unseen) asked.add(key);
      const wanted = areThreads ? { threadIds: unseen } : { ids: unseen };
      for (const row of await fetchBriefRows(question, wanted)) found.set(keyOf(row), row);
      if (areThreads) continue;
      for (const letter of chosen)
        if (!found.has(letter.id) && !versions.has(letter.id))
          versions.set(letter.id, await dispatch(asNewestVersion(letter)));
    }
  };
