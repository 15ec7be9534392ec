import { MailError } from '../../../../platform/mail/connection/MailError';
import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { LetterPlaceResult, ThreadsPlaceResult } from '../../../types/mailResults';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { runBulkAction } from '../server/runBulkAction';
import { serverFolder } from '../server/serverFolders';
import { withSessions } from '../server/ServerSessions';
import { meaningOf } from '../sessions/statuses';
import { appendLetter } from './appendLetter';
import { expectSource, fetchSources, makeLocalOnly } from './makeLocalOnly';
import { excludeMovedLetters } from './excludeMovedLetters';

/** What came of each letter, in their order. A failure that has kept many from their turn stands in the first alone. */
export type PlaceChange = (previewIds: readonly number[]) => Promise<LetterPlaceResult[]>;

/** Takes letters from their servers: their only copy is here from now on. */
export const removeMessagesFromServer: PlaceChange = async (previewIds) => {
  const changing = previewIds.filter((id) => !dataBase.getMessageIsLocal(id) && dataBase.getUidById(id));
  await fetchSources(changing);
  const movedOn = new Map<number, unknown>();
  const failures = await withSessions((sessions) =>
    runBulkAction(sessions, changing, async (places, elsewhere) => {
      await makeLocalOnly(sessions, places);
      // The server has lost these letters, but the next synchronisation must not take them from here.
      for (const id of await excludeMovedLetters(sessions, elsewhere, movedOn)) {
        await expectSource(id);
        dataBase.setMessageIsLocal(id, true);
        dataBase.markAsSettled(id);
      }
    }),
  );
  return resultsOf(previewIds, changing, new Map([...failures, ...movedOn]), (error) =>
    asErrorMsg(error, '', { title: 'Не удалось удалить сообщение с сервера' }),
  );
};

/** Puts letters whose only copy is here back into their folders on the server. */
export const appendMessagesToServer: PlaceChange = async (previewIds) => {
  const changing = previewIds.filter((id) => dataBase.getMessageIsLocal(id));
  const failures = await withSessions((sessions) =>
    runBulkAction(
      sessions,
      changing,
      async (_, [id]) => {
        // Another call has put the letter back already.
        if (!id) return;
        const folderId = dataBase.getMessagePreviewInfoById(id)?.folderId;
        const folder = folderId ? serverFolder(folderId) : undefined;
        if (!folder) throw new Error('Папки этого письма нет на сервере');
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
  const reason = new Error(`${meaningOf(error)}. Code: ${error.status}`);
  return asErrorMsg(reason, 'appendMessageToServer', { title });
}

function resultsOf(
  previewIds: readonly number[],
  changing: readonly number[],
  failures: ReadonlyMap<number, unknown>,
  recordOf: (error: unknown) => ErrorMsg,
): LetterPlaceResult[] {
  const wanted = new Set(changing);
  const told = new Set<unknown>();
  return previewIds.map((id) => {
    if (!wanted.has(id)) return { status: true, messagesChanged: 0, suberrors: [] };
    const error = failures.get(id);
    const isNew = error !== undefined && !told.has(error);
    told.add(error);
    const changed = error === undefined ? [id] : [];
    const { folderId = 0 } = dataBase.getMessagePreviewInfoById(id) ?? {};
    return {
      status: error === undefined,
      messagesChanged: changed.length,
      folderChanges: { folderId, recieved: [], changed, removed: [] },
      suberrors: isNew ? [recordOf(error)] : [],
    };
  });
}

/** The same with all letters of conversations. */
export async function changeThreads(
  change: PlaceChange,
  threadIds: readonly number[],
): Promise<ThreadsPlaceResult> {
  const letters = dataBase.getCopiesOfThreads(threadIds);
  const results = await change(letters.map(({ id }) => id));
  const changes = results.flatMap(({ folderChanges }) =>
    folderChanges?.changed.length ? folderChanges : [],
  );
  const folderChanges = [...groupByKey(changes, ({ folderId }) => folderId)].map(([folderId, some]) => ({
    folderId,
    recieved: [],
    changed: some.flatMap(({ changed }) => changed),
    removed: [],
  }));
  return {
    status: true,
    messagesChanged: changes.length,
    profileChanges: { accountId: 0, folderChanges },
    suberrors: results.flatMap(({ suberrors }) => suberrors),
  };
}
