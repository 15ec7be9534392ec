import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { inTurn, LETTERS_AT_ONCE } from './onLetter';
import { placesOf, type ServerPlace } from './placeOf';
import type { ServerSessions } from './ServerSessions';
import { settleTogether } from './settle';

/** What an action is told of letters: those of one folder of a server, or those that no server has. */
export type LettersAction = (
  places: readonly ServerPlace[],
  elsewhere: readonly number[],
) => Promise<unknown>;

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
  atOnce = LETTERS_AT_ONCE,
): Promise<Map<number, unknown>> {
  const failures = new Map<number, unknown>();
  const broken = new Map<string, unknown>();
  const fail = (id: number, error: unknown) => {
    if (isBroken(error) && !broken.has(error.message)) broken.set(error.message, error);
    failures.set(id, isBroken(error) ? broken.get(error.message) : error);
  };
  for (const group of groupsOf(previewIds)) {
    // A server that has refused each of so many letters is not asked for each of the others.
    let isHopeless = false;
    for (let start = 0; start < group.length; start += atOnce) {
      const ids = group.slice(start, start + atOnce);
      for (const [id, error] of await runTogether(sessions, ids, action)) {
        const isFinal = ids.length === 1 || isHopeless || isBroken(error);
        const reason = isFinal ? error : (await runTogether(sessions, [id], action)).get(id);
        if (reason) fail(id, reason);
      }
      isHopeless = ids.length === LETTERS_AT_ONCE && ids.every((id) => failures.has(id));
    }
  }
  return failures;
}

/** Whether the next letter would fail for the same reason. */
const isBroken = (error: unknown): error is MailError =>
  error instanceof MailError && !['refused', 'gone', 'renumbered'].includes(error.failure);

/** Letters of one folder; those apart that are kept only here, for they need no server. */
function groupsOf(previewIds: readonly number[]): Iterable<readonly number[]> {
  const places = dataBase.getMessagePlaces(previewIds);
  return groupByKey(new Set(previewIds), (id) => {
    const { folderId, localMessage, isUnsettled } = places.get(id) ?? {};
    return [folderId, localMessage, isUnsettled].join();
  }).values();
}

/** Gives the failures: a failure of some is one of each. */
async function runTogether(
  sessions: ServerSessions,
  ids: readonly number[],
  action: LettersAction,
): Promise<Map<number, unknown>> {
  const failures = new Map<number, unknown>();
  const attempt = async (some: readonly number[], work: () => Promise<unknown>) => {
    try {
      await work();
    } catch (error) {
      for (const id of some) failures.set(id, error);
    }
  };
  await attempt(ids, () =>
    inTurn(ids, async () => {
      await settleTogether(sessions, ids, (error) => {
        throw error;
      });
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
  return failures;
}
