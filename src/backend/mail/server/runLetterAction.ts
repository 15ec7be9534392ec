import { dataBase } from '../../singletons';
import { locateOnServer, type ServerPlace } from './locateOnServer';
import type { ServerSessions } from './ServerSessions';
import { finishInterruptedAction, finishInterruptedActions } from './finishInterruptedAction';

/** Batch size. Other actions on the letters of a batch wait until it is done. */
export const LETTERS_AT_ONCE = 100;

/** The last queued action on each letter, by letter id. */
const underWay = new Map<number, Promise<unknown>>();

/** Runs an action once all earlier ones on these letters have ended. */
export async function inTurn<T>(previewIds: readonly number[], action: () => Promise<T>): Promise<T> {
  const turn = Promise.all(previewIds.map((id) => underWay.get(id))).then(action);
  const ended = turn.catch(() => {});
  for (const id of previewIds) underWay.set(id, ended);
  try {
    return await turn;
  } finally {
    for (const id of previewIds) if (underWay.get(id) === ended) underWay.delete(id);
  }
}

/**
 * Runs an action on a letter after all earlier ones, and completes an interrupted one first. `place` is undefined if no IMAP
 * server has the letter.
 */
export const runLetterAction = <T>(
  sessions: ServerSessions,
  previewId: number,
  action: (place: ServerPlace | undefined) => Promise<T>,
): Promise<T> =>
  inTurn([previewId], async () => {
    await finishInterruptedAction(sessions, previewId);
    return action(await locateOnServer(sessions, previewId));
  });

/**
 * Completes all interrupted actions on letters of the account. A full sync calls this before it compares folders. Returns one
 * error for each letter that failed.
 */
export async function finishActionsOfAccount(
  sessions: ServerSessions,
  accountId: number,
): Promise<unknown[]> {
  const failures: unknown[] = [];
  const ids = dataBase.getUnsettledMessages(accountId).map(({ id }) => id);
  for (let start = 0; start < ids.length; start += LETTERS_AT_ONCE) {
    const some = ids.slice(start, start + LETTERS_AT_ONCE);
    await inTurn(some, () => finishInterruptedActions(sessions, some, (error) => failures.push(error)));
  }
  return failures;
}
