import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { placeOf, placesOf, type ServerPlace } from './placeOf';
import type { ServerSessions } from './ServerSessions';
import { settle } from './settle';

/** The last action on each letter that is under way. */
const underWay = new Map<number, Promise<unknown>>();

async function inTurn<T>(previewIds: readonly number[], action: () => Promise<T>): Promise<T> {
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
export const onLetter = <T>(
  sessions: ServerSessions,
  previewId: number,
  action: (place: ServerPlace | undefined) => Promise<T>,
): Promise<T> =>
  inTurn([previewId], async () => {
    await settle(sessions, previewId);
    return action(await placeOf(sessions, previewId));
  });

/** What an action is told of letters: those of one folder of a server, or those that no server has. */
export type LettersAction = (
  places: readonly ServerPlace[],
  elsewhere: readonly number[],
) => Promise<unknown>;

/** A command to a server must not become too long, and other actions on these letters wait. */
const LETTERS_AT_ONCE = 200;

/** Whether the next letter would fail for the same reason. */
const isBroken = (error: unknown): error is MailError =>
  error instanceof MailError && !['refused', 'gone', 'renumbered'].includes(error.failure);

/**
 * Runs an action on many letters as `onLetter` does on one, those of a folder together. Where it fails it is run again on
 * each of them alone, so it has to be one that may be cut off anywhere: what becomes of one letter touches no other.
 *
 * Gives the failures by letter. Letters that a broken connection has kept from their turn share one.
 */
export async function onLetters(
  sessions: ServerSessions,
  previewIds: readonly number[],
  action: LettersAction,
): Promise<Map<number, unknown>> {
  const failures = new Map<number, unknown>();
  const broken = new Map<string, MailError>();
  const fail = (id: number, error: unknown) => {
    if (isBroken(error) && !broken.has(error.message)) broken.set(error.message, error);
    failures.set(id, isBroken(error) ? broken.get(error.message) : error);
  };
  for (const group of groupsOf(previewIds)) {
    let isHopeless = false;
    const run = async (ids: readonly number[]): Promise<void> => {
      const alone: number[] = [];
      const attempt = async (some: readonly number[], work: () => Promise<unknown>) => {
        try {
          await work();
        } catch (error) {
          if (some.length > 1 && !isHopeless && !isBroken(error)) alone.push(...some);
          else for (const id of some) fail(id, error);
        }
      };
      await attempt(ids, () =>
        inTurn(ids, async () => {
          for (const id of ids) await settle(sessions, id);
          const places = await placesOf(sessions, ids);
          for (const together of groupByKey(places, ({ folderId }) => folderId).values())
            await attempt(
              together.map(({ id }) => id),
              () => action(together, []),
            );
          const found = new Set(places.map(({ id }) => id));
          const elsewhere = ids.filter((id) => !found.has(id));
          if (elsewhere.length > 0) await attempt(elsewhere, () => action([], elsewhere));
        }),
      );
      for (const id of alone) await run([id]);
      // A server that has refused each of so many letters is not asked for each of the others.
      isHopeless ||= alone.length === LETTERS_AT_ONCE && alone.every((id) => failures.has(id));
    };
    for (let start = 0; start < group.length; start += LETTERS_AT_ONCE)
      await run(group.slice(start, start + LETTERS_AT_ONCE));
  }
  return failures;
}

/** Letters of one folder; those apart that are kept only here, for they need no server. */
const groupsOf = (previewIds: readonly number[]): Iterable<readonly number[]> =>
  groupByKey(new Set(previewIds), (id) => {
    const folderId = dataBase.getMessagePreviewInfoById(id)?.folderId;
    return [folderId, dataBase.getMessageIsLocal(id), !dataBase.getUnsettledMessage(id)].join();
  }).values();

/**
 * Ends all that was cut off of actions on the account's letters. To be called before a synchronisation compares its folders;
 * gives the failures, each of which is one letter's.
 */
export async function settleAccount(sessions: ServerSessions, accountId: number): Promise<unknown[]> {
  const failures: unknown[] = [];
  for (const { id } of dataBase.getUnsettledMessages(accountId))
    await inTurn([id], () => settle(sessions, id)).catch((error: unknown) => failures.push(error));
  return failures;
}
