import { MailError } from '../../../../platform/mail/connection/MailError';
import type { ServerMessage } from '../../../../platform/mail/imap/types';
import { asErrorMsg } from '../../failure';
import { shownFolderName } from '../shownFolderName';
import type { FolderRun } from './FolderRun';

/** Both included. */
export interface NumberRange {
  readonly first: number;
  readonly last: number;
}

interface ShownRange extends NumberRange {
  /** In rising order. */
  readonly shown: readonly ServerMessage[];
}

const FIRST_WIDTH = 200;
/** Numbers have gaps, in old folders long ones: ranges grow until the server shows so many letters of one. */
const ENOUGH = 1000;

/**
 * The letters that the server shows between two numbers, range by range from the last one down. A range that it refuses
 * is left out, and stands among the failures of the run.
 */
export async function* shownDown(run: FolderRun, { first, last }: NumberRange): AsyncGenerator<ShownRange> {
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
