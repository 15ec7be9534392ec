/*
 * Switches letters between being kept on their mail server and only on this device, in either
 * direction. Both operations first pick the letters that need the change, run it through
 * `runBulkAction` within shared sessions, and collect errors by letter id. `resultsOf` then turns
 * those errors into one result per requested id. For conversations, the ids of their letters go
 * through the same operations, and the single results are merged by folder.
 */
import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { LetterPlaceResult, ThreadsPlaceResult } from '../../../types/mailResults';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { runBulkAction } from '../server/runBulkAction';
import { serverFolder } from '../server/serverFolders';
import { withSessions } from '../server/ServerSessions';
import { describeMailError } from '../sessions/statuses';
import { appendLetter } from './appendLetter';
import { expectSource, fetchSources, makeLocalOnly } from './makeLocalOnly';
import { excludeMovedLetters } from './excludeMovedLetters';

/**
 * Returns a result for each letter, in the order of the ids. An error that several letters share is reported only with the
 * first.
 */
export type PlaceChange = (previewIds: readonly number[]) => Promise<LetterPlaceResult[]>;

/** Deletes letters on their servers, so that their only copy is on this device. */
export const removeMessagesFromServer: PlaceChange = async (previewIds) => {
  const changing = previewIds.filter((id) => !dataBase.getMessageIsLocal(id) && dataBase.getUidById(id));
  // Finishes before the first deletion starts. A rejection here rejects the whole call, with no
  // results for single letters.
  await fetchSources(changing);
  const movedOn = new Map<number, unknown>();
  const failures = await withSessions((sessions) =>
    runBulkAction(sessions, changing, async (places, elsewhere) => {
      await makeLocalOnly(sessions, places);
      // These letters are no longer on their server. Unless they are marked as local, the next sync deletes them here, too.
      for (const id of await excludeMovedLetters(sessions, elsewhere, movedOn)) {
        // Must come before the marking: if it rejects, this letter is not marked as local and the
        // rest of the loop is skipped.
        await expectSource(id);
        dataBase.setMessageIsLocal(id, true);
        dataBase.markAsSettled(id);
      }
    }),
  );
  // If an id is in both maps, the entry from `movedOn` wins, because it is spread last.
  return resultsOf(previewIds, changing, new Map([...failures, ...movedOn]), (error) =>
    asErrorMsg(error, '', { title: 'Не удалось удалить сообщение с сервера' }),
  );
};

/** Uploads letters that exist only on this device to their folders on the server. */
export const appendMessagesToServer: PlaceChange = async (previewIds) => {
  const changing = previewIds.filter((id) => dataBase.getMessageIsLocal(id));
  // The callback handles just the first id of its second list, so letters must come one at a time.
  // A second one in the same batch would be left out, yet reported as changed.
  const failures = await withSessions((sessions) =>
    runBulkAction(
      sessions,
      changing,
      async (_, [id]) => {
        // Another call has already uploaded the letter.
        if (!id) return;
        const folderId = dataBase.getMessagePreviewInfoById(id)?.folderId;
        const folder = folderId ? serverFolder(folderId) : undefined;
        if (!folder) throw new Error('Папки этого письма нет на сервере');
        // The letter is marked only after the upload has succeeded; a failed upload leaves it
        // local.
        dataBase.markAsOnServer(id, await appendLetter(sessions, id, folder));
      },
      1,
    ),
  );
  return resultsOf(previewIds, changing, failures, notAppended);
};

function notAppended(error: unknown): ErrorMsg {
  const title = 'Не удалось сохранить сообщение на сервер';
  if (!(error instanceof MailError) || error.failure === 'refused') return asErrorMsg(error, '', { title });
  const reason = new Error(`${describeMailError(error)}. Code: ${error.status}`);
  return asErrorMsg(reason, 'appendMessageToServer', { title });
}

function resultsOf(
  previewIds: readonly number[],
  changing: readonly number[],
  failures: ReadonlyMap<number, unknown>,
  recordOf: (error: unknown) => ErrorMsg,
): LetterPlaceResult[] {
  const wanted = new Set(changing);
  // Compares errors by identity. If letters 2 and 3 fail with the same error object, both get
  // `status: false`, but only letter 2 carries the suberror.
  const told = new Set<unknown>();
  return previewIds.map((id) => {
    if (!wanted.has(id)) return { status: true, messagesChanged: 0, suberrors: [] };
    const error = failures.get(id);
    const isNew = error !== undefined && !told.has(error);
    told.add(error);
    const changed = error === undefined ? [id] : [];
    // Read after the change; 0 stands for a letter whose preview info is not found.
    const { folderId = 0 } = dataBase.getMessagePreviewInfoById(id) ?? {};
    return {
      status: error === undefined,
      messagesChanged: changed.length,
      folderChanges: { folderId, recieved: [], changed, removed: [] },
      suberrors: isNew ? [recordOf(error)] : [],
    };
  });
}

/** Runs `change` on all letters of conversations. */
export async function changeThreads(
  change: PlaceChange,
  threadIds: readonly number[],
): Promise<ThreadsPlaceResult> {
  const letters = dataBase.getCopiesOfThreads(threadIds);
  const results = await change(letters.map(({ id }) => id));
  // Drops letters that were skipped or failed.
  const changes = results.flatMap(({ folderChanges }) =>
    folderChanges?.changed.length ? folderChanges : [],
  );
  // Letters 4 and 5 changed in folder 7 and letter 6 in folder 8 give two entries, with `changed`
  // [4, 5] and [6].
  const folderChanges = [...groupByKey(changes, ({ folderId }) => folderId)].map(([folderId, some]) => ({
    folderId,
    recieved: [],
    changed: some.flatMap(({ changed }) => changed),
    removed: [],
  }));
  // `status` stays true even if letters fail, so callers find failures in `suberrors`.
  return {
    status: true,
    messagesChanged: changes.length,
    profileChanges: { accountId: 0, folderChanges },
    suberrors: results.flatMap(({ suberrors }) => suberrors),
  };
}
