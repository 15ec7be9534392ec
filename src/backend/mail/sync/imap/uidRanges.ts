import { MailError } from '../../../../../platform/mail/connection/MailError';
import type { ServerMessage } from '../../../../../platform/mail/imap/types';
import { asErrorMsg } from '../../../failure';
import { shownFolderName } from '../../shownFolderName';
import type { FolderRun } from './FolderRun';

/** `first` and `last` are both included. */
export interface NumberRange {
  readonly first: number;
  readonly last: number;
}

export interface ShownRange extends NumberRange {
  /** In ascending order of UID. */
  readonly shown: readonly ServerMessage[];
}

const FIRST_WIDTH = 200;
/** UIDs have gaps, long ones in old folders. Ranges grow until one contains this many letters. */
const ENOUGH = 1000;

/**
 * Calls `work` for one range of letters after another, from the highest UID down, until it returns false. Two ranges are
 * processed at a time: letters of one are fetched while those of the other are stored.
 */
export async function forEachUidRange(
  run: FolderRun,
  numbers: NumberRange,
  work: (range: ShownRange) => Promise<boolean>,
): Promise<void> {
  Object.assign(run, { passed: 0, numbers: numbers.last - numbers.first + 1 });
  const ranges = shownDown(run, numbers);
  const goDown = async () => {
    for await (const range of ranges) if (!(await work(range))) break;
  };
  // With a limit of age or number, process one range at a time, in order to stop at the right letter.
  const isInOrder = run.oldest !== '' || run.task.fetchLast !== undefined;
  const ends = await Promise.allSettled(isInOrder ? [goDown()] : [goDown(), goDown()]);
  for (const end of ends) if (end.status === 'rejected') throw end.reason;
}

/**
 * Lists the letters on the server range by range, from the highest UID down. Skips a range that the server refuses and records
 * the error.
 */
async function* shownDown(run: FolderRun, { first, last }: NumberRange): AsyncGenerator<ShownRange> {
  const { session, folder } = run.task;
  let width = FIRST_WIDTH;
  for (let end = last; end >= first;) {
    const range = { first: Math.max(first, end - width + 1), last: end };
    const shown = await session
      .fetchMessagesByUIDAsync(folder.name, range.first, range.last)
      .catch((error: unknown) => {
        const title = `Не удалось получить сообщения в папке ${shownFolderName(folder.name)}.`;
        const failure = asErrorMsg(error, 'fetchMessagesByUID', { title });
        if (session.isDisconnected) throw failure;
        run.suberrors.push(failure);
        // 0 ends the sync of this folder: do not ask a busy server for the remaining ranges.
        const isBusy = error instanceof MailError && error.failure === 'busy';
        run.putOffFrom = isBusy ? 0 : Math.min(run.putOffFrom, range.first);
      });
    if (run.putOffFrom === 0) return;
    if (shown) yield { ...range, shown };
    if (shown && shown.length < ENOUGH) width *= 4;
    end = range.first - 1;
  }
}
