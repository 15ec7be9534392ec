import { getArrayOfObjectsWithUniqueKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { messagesActions } from '../messagesSlice';

const PORTION = 200;

interface Outcome {
  readonly failures: readonly ErrorMsg[];
  /** None of the letters could be processed. */
  readonly isHopeless: boolean;
}

interface Work {
  /** Route of the tab that shows the failures. */
  readonly route: string;
  /** Shown below the list with the progress of long actions, such as "Перемещение писем". */
  readonly name: string;
  readonly total: number;
}

/** Whether two rows are copies of one letter. Mail services with labels show it in several folders. */
const areCopies = (one: MailMessage, other: MailMessage): boolean =>
  Boolean(one.Message_ID) &&
  one.Message_ID === other.Message_ID &&
  one.Date === other.Date &&
  one.Folder_ID !== other.Folder_ID;

/**
 * Splits letters into batches. Adjacent copies of a letter stay together, because an action on one of them affects the others.
 */
export function* splitIntoBatches(letters: readonly MailMessage[]): Generator<readonly MailMessage[]> {
  for (let start = 0, end = 0; start < letters.length; start = end) {
    end = Math.min(start + PORTION, letters.length);
    while (end < letters.length && areCopies(letters[end - 1]!, letters[end]!)) end++;
    yield letters.slice(start, end);
  }
}

/**
 * Runs `work` on one batch of letters after another, so that other requests get their turn and progress can be shown. Stops if a
 * whole batch fails with the same errors as earlier ones. Returns true if nothing has failed.
 */
export const processInBatches =
  (
    { route, name, total }: Work,
    portions: Iterable<readonly MailMessage[]> | AsyncIterable<readonly MailMessage[]>,
    work: (letters: readonly MailMessage[]) => Promise<Outcome>,
  ): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    let failures: ErrorMsg[] = [];
    let done = 0;
    let isWhole = true;
    const isLong = total > PORTION;
    try {
      for await (const letters of portions) {
        if (isLong) dispatch(messagesActions.setLongAction({ name, done, total }));
        const outcome = await work(letters);
        isWhole &&= !outcome.isHopeless;
        const known = failures.length;
        failures = getArrayOfObjectsWithUniqueKey('text', [...failures, ...outcome.failures]);
        if (outcome.isHopeless && failures.length === known) break;
        done += letters.length;
      }
    } catch (error) {
      isWhole = false;
      dispatch(notifyFailure(route, error));
    }
    if (failures.length > 0) dispatch(notifyFailure(route, failures));
    if (isLong) dispatch(messagesActions.setLongAction(undefined));
    return isWhole && failures.length === 0;
  };
