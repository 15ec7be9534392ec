import { getArrayOfObjectsWithUniqueKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { messagesActions } from '../messagesSlice';

const PORTION = 200;

interface Outcome {
  readonly failures: readonly ErrorMsg[];
  /** Nothing could be done to any of the letters. */
  readonly isHopeless: boolean;
}

interface Work {
  /** Of the tab that is told what fails. */
  readonly route: string;
  /** For the line below the list, while there are thousands: "Перемещение писем". */
  readonly name: string;
  readonly total: number;
}

/** Services with labels show one letter in several folders. */
const areCopies = (one: MailMessage, other: MailMessage): boolean =>
  Boolean(one.Message_ID) &&
  one.Message_ID === other.Message_ID &&
  one.Date === other.Date &&
  one.Folder_ID !== other.Folder_ID;

/** Copies of a letter, which stand side by side, stay together: what is done to one decides about the others. */
export function* portionsOf(letters: readonly MailMessage[]): Generator<readonly MailMessage[]> {
  for (let start = 0, end = 0; start < letters.length; start = end) {
    end = Math.min(start + PORTION, letters.length);
    while (end < letters.length && areCopies(letters[end - 1]!, letters[end]!)) end++;
    yield letters.slice(start, end);
  }
}

/**
 * Works on many letters a portion at a time, so that other requests get their turn and the window can show how far it has
 * come. Each reason of a failure is told once; when it alone comes back, the remaining letters are left as they are. True when nothing has failed.
 */
export const inPortions =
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
