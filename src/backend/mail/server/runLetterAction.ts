import { dataBase } from '../../singletons';
import { placeOf, type ServerPlace } from './placeOf';
import type { ServerSessions } from './ServerSessions';
import { finishInterruptedAction, finishInterruptedActions } from './finishInterruptedAction';

/** While these are under way other actions on them wait. */
export const LETTERS_AT_ONCE = 100;

/** The last action on each letter that is under way. */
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
 * Runs an action on a letter: after all earlier ones on it, and once what was cut off of them has been ended. The action is
 * told where the server has the letter, or nothing when it does not have it.
 */
export const runLetterAction = <T>(
  sessions: ServerSessions,
  previewId: number,
  action: (place: ServerPlace | undefined) => Promise<T>,
): Promise<T> =>
  inTurn([previewId], async () => {
    await finishInterruptedAction(sessions, previewId);
    return action(await placeOf(sessions, previewId));
  });

/**
 * Ends all that was cut off of actions on the account's letters. To be called before a synchronisation compares its folders;
 * gives the failures, each of which is one letter's.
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
