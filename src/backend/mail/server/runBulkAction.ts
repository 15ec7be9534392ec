import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { inTurn, LETTERS_AT_ONCE } from './runLetterAction';
import { placesOf, type ServerPlace } from './placeOf';
import type { ServerSessions } from './ServerSessions';
import { finishInterruptedActions } from './finishInterruptedAction';

/** What an action is told of letters: those of one folder of a server, or those that no server has. */
export type LettersAction = (
  places: readonly ServerPlace[],
  elsewhere: readonly number[],
) => Promise<unknown>;

/**
 * Runs an action on many letters as `runLetterAction` does on one, those of a folder together. Where it fails it is run again on
 * each of them alone, so it has to be one that may be cut off anywhere: what becomes of one letter touches no other.
 *
 * Gives the failures by letter. Letters that a broken connection has kept from their turn share one.
 */
export async function runBulkAction(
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
        const isFinal = ids.length === 1 || isHopeless || isBroken(error) || error === NUMBERED_ANEW;
        const reason = isFinal ? error : (await runTogether(sessions, [id], action)).get(id);
        if (reason) fail(id, reason);
      }
      isHopeless = ids.length === LETTERS_AT_ONCE && ids.every((id) => failures.has(id));
    }
  }
  return failures;
}

/**
 * The store has just forgotten the letter, for its server has numbered its folder anew. It comes again as another one, to which nothing
 * has been done.
 */
export const NUMBERED_ANEW = new MailError('renumbered', 'Сервер пронумеровал письма заново');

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

/** Remembers how the folder of these letters is numbered, and later tells which of them the store has forgotten with that. */
function rememberNumbers(ids: readonly number[]): () => ReadonlySet<number> {
  const before = dataBase.getMessagePlaces(ids);
  const [place] = before.values();
  const numbering = () => place?.folderId && dataBase.messageGetUidValidity(place.accountId, place.folderId);
  const known = numbering();
  return () => {
    if (numbering() === known) return new Set();
    const now = dataBase.getMessagePlaces(ids);
    return new Set(ids.filter((id) => before.has(id) && !now.has(id)));
  };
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
      const forgottenSince = rememberNumbers(ids);
      await finishInterruptedActions(sessions, ids, (error) => {
        throw error;
      });
      const places = await placesOf(sessions, ids);
      for (const together of groupByKey(places, ({ folderId }) => folderId).values())
        await attempt(
          together.map(({ id }) => id),
          () => action(together, []),
        );
      const found = new Set(places.map(({ id }) => id));
      const forgotten = forgottenSince();
      // Those that were found are not there any more when the action was to delete them.
      const others = ids.filter((id) => !found.has(id));
      for (const id of others) if (forgotten.has(id)) failures.set(id, NUMBERED_ANEW);
      const elsewhere = others.filter((id) => !forgotten.has(id));
      if (elsewhere.length > 0) await attempt(elsewhere, () => action([], elsewhere));
    }),
  );
  return failures;
}
