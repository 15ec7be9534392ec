import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import { dataBase } from '../../singletons';
import { inTurn, LETTERS_AT_ONCE } from './runLetterAction';
import { placesOf, type ServerPlace } from './locateOnServer';
import type { ServerSessions } from './ServerSessions';
import { finishInterruptedActions } from './finishInterruptedAction';

/** Gets either letters of one server folder (`places`) or letters that no IMAP server has (`elsewhere`). */
export type LettersAction = (
  places: readonly ServerPlace[],
  elsewhere: readonly number[],
) => Promise<unknown>;

/**
 * `runLetterAction` for many letters, in batches of one folder. If `action` fails for a batch, it may run again for each letter
 * alone, so it must be safe to repeat.
 *
 * Returns the errors by letter id. Letters that failed because of the same broken connection share one error object.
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
    // If a whole batch has failed, the next ones will probably fail too. Their letters are not retried one by one, which would
    // take long.
    let isHopeless = false;
    for (let start = 0; start < group.length; start += atOnce) {
      const ids = group.slice(start, start + atOnce);
      for (const [id, error] of await runTogether(sessions, ids, action)) {
        const isFinal = ids.length === 1 || isHopeless || isBroken(error) || error === UIDVALIDITY_CHANGED;
        const reason = isFinal ? error : (await runTogether(sessions, [id], action)).get(id);
        if (reason) fail(id, reason);
      }
      isHopeless = ids.length === LETTERS_AT_ONCE && ids.every((id) => failures.has(id));
    }
  }
  return failures;
}

/** The server gave the folder new UIDs, so the letter was deleted here before the action. The next sync fetches it again. */
export const UIDVALIDITY_CHANGED = new MailError('renumbered', 'Сервер пронумеровал письма заново');

/** Whether the next letter would fail for the same reason. */
const isBroken = (error: unknown): error is MailError =>
  error instanceof MailError && !['refused', 'gone', 'renumbered'].includes(error.failure);

/** Groups letters by folder. Letters that are kept only here are in groups of their own, as they need no server. */
function groupsOf(previewIds: readonly number[]): Iterable<readonly number[]> {
  const places = dataBase.getMessagePlaces(previewIds);
  return groupByKey(new Set(previewIds), (id) => {
    const { folderId, localMessage, isUnsettled } = places.get(id) ?? {};
    return [folderId, localMessage, isUnsettled].join();
  }).values();
}

/** Notes the folder's UIDVALIDITY. The returned function tells which letters were deleted here because of a new one. */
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

/**
 * Runs `action` once for all letters of a folder. Returns the errors by letter id: if `action` fails for several letters at once,
 * each of them gets the error.
 */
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
      // Check only letters that were not found on the server. The others may be in `forgotten` because the action itself has
      // deleted them, which is no error.
      const others = ids.filter((id) => !found.has(id));
      for (const id of others) if (forgotten.has(id)) failures.set(id, UIDVALIDITY_CHANGED);
      const elsewhere = others.filter((id) => !forgotten.has(id));
      if (elsewhere.length > 0) await attempt(elsewhere, () => action([], elsewhere));
    }),
  );
  return failures;
}
