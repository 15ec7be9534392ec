import { MailError } from '../../../../../platform/mail/connection/MailError';
import type { ServerMessage } from '../../../../../platform/mail/imap/types';
import { asErrorMsg } from '../../../failure';
import { shownFolderName } from '../../shownFolderName';
import type { FolderRun } from './FolderRun';

/** Both included. */
export interface NumberRange {
  readonly first: number;
  readonly last: number;
}

export interface ShownRange extends NumberRange {
  /** In rising order. */
  readonly shown: readonly ServerMessage[];
}

const FIRST_WIDTH = 200;
/** Numbers have gaps, in old folders long ones: ranges grow until the server shows so many letters of one. */
const ENOUGH = 1000;

/**
 * Works on the letters that the server shows between two numbers, from the last one down, until `work` says false. Two ranges
 * are under way at a time: letters of one come while those of the other are stored.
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
  // Where letters have an end before the last, only their order tells it.
  const isInOrder = run.oldest !== '' || run.task.fetchLast !== undefined;
  const ends = await Promise.allSettled(isInOrder ? [goDown()] : [goDown(), goDown()]);
  for (const end of ends) if (end.status === 'rejected') throw end.reason;
}

/**
 * The letters that the server shows between two numbers, range by range from the last one down. A range that it refuses
 * is left out, and stands among the failures of the run.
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
        // Of a server that wants to be left alone the other ranges are not asked for either.
        const isBusy = error instanceof MailError && error.failure === 'busy';
        run.putOffFrom = isBusy ? 0 : Math.min(run.putOffFrom, range.first);
      });
    if (run.putOffFrom === 0) return;
    if (shown) yield { ...range, shown };
    if (shown && shown.length < ENOUGH) width *= 4;
    end = range.first - 1;
  }
}
