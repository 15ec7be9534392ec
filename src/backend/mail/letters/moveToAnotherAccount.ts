import { MailError } from '../../../../platform/mail/connection/MailError';
import type { MoveBetweenAccountsRequest } from '../../../types/mailRequests';
import type { MessageMoveResult } from '../../../types/mailResults';
import { asErrorMsg, failure, isErrorMsg, messageOf } from '../../failure';
import { dataBase } from '../../singletons';
import { runBulkAction } from '../server/runBulkAction';
import { PopDeletions } from '../server/PopDeletions';
import type { ServerPlace } from '../server/locateOnServer';
import { serverFolder, type ServerFolder } from '../server/serverFolders';
import { withSessions, type ServerSessions } from '../server/ServerSessions';
import { describeMailError } from '../sessions/statuses';
import { appendLetter } from './appendLetter';
import { lettersInPopInbox } from './lettersInPopInbox';
import { moveFromServers, storeMove } from './moveLetters';

const title = 'Ошибка перемещения сообщения в другой аккаунт';

/**
 * Moves letters to a folder of another account. Returns a result for each letter, beginning with the ids that the store does
 * not know.
 */
export async function moveMessagesToAnotherAccount(
  request: MoveBetweenAccountsRequest,
): Promise<MessageMoveResult[]> {
  try {
    const { resultInfos, idsWithErrors } = await dataBase.getMessagesInfo(request.previewIds);
    const unknown = idsWithErrors.map((id) => ({
      status: false,
      messageId: String(id),
      suberrors: [failure({ title, text: `Не найдено сообщение с идентификатором ${id}` })],
    }));
    const ids = resultInfos.map(({ id }) => id);
    const isServerNeeded = resultInfos.some(({ localMessage }) => localMessage !== 1);
    const moved = await withSessions((sessions) => moveAll(sessions, request, ids, isServerNeeded));
    return [...unknown, ...moved];
  } catch (error) {
    throw asErrorMsg(error, 'Не удалось переместить сообщение', { title });
  }
}

async function moveAll(
  sessions: ServerSessions,
  { sourceAccountId, sourceFolderId, targetAccountId, targetFolderId }: MoveBetweenAccountsRequest,
  ids: readonly number[],
  isServerNeeded: boolean,
): Promise<MessageMoveResult[]> {
  if (!dataBase.getFolder(targetFolderId, targetAccountId))
    return ids.map((id) => ({
      status: false,
      messageId: String(id),
      suberrors: [notMoved(id, new Error('Папка назначения не найдена'))],
    }));
  const isPop = dataBase.getMailAccount(sourceAccountId).incomeProtocol === 'pop';
  // Accounts with `eraseMailFromServer` keep their letters only on this device, so nothing is uploaded.
  const { eraseMailFromServer } = dataBase.getMailAccount(targetAccountId);
  const target = eraseMailFromServer ? undefined : serverFolder(targetFolderId);
  const inPopInbox = lettersInPopInbox(sourceAccountId, ids);
  const logIn = async (accountId: number) => (await sessions.of(accountId)).loginIfNeededAsync();
  if (isServerNeeded && !isPop) await reach('текущего', () => logIn(sourceAccountId));
  if (isServerNeeded && target) await reach('целевого', () => logIn(targetAccountId));
  const popServer =
    inPopInbox.length > 0 ? await reach('текущего', () => PopDeletions.begin(sourceAccountId)) : undefined;
  const listed = popServer?.idsOf(inPopInbox) ?? new Map<number, string>();

  const moving = target
    ? appendLetters(sessions, ids, target, new Set(inPopInbox))
    : moveFromServers(sessions, ids, targetFolderId);
  const failures = await moving.catch(async (error: unknown) => {
    await popServer?.end();
    throw error;
  });
  for (const id of failures.keys()) listed.delete(id);
  // If the POP3 server does not delete a letter, it is not fetched again: `moveMessages` of the store has noted its POP3 id.
  const leftBehind = (await popServer?.removeAll(listed)) ?? new Map<number, unknown>();

  const removal = { folderId: sourceFolderId, recieved: [], changed: [] };
  const told = new Set<unknown>();
  return ids.map((id) => {
    const error = failures.get(id) ?? leftBehind.get(id);
    const suberrors = error && !told.has(error) ? [notMoved(id, error)] : [];
    told.add(error);
    if (failures.has(id)) return { status: false, messageId: String(id), suberrors };
    const entry = { ...removal, removed: [id] };
    // The result has one entry for the deletion on the server and one for the move in the store. Both look the same.
    const folderChanges = isServerNeeded ? [entry, entry] : [entry];
    const profileChanges = { accountId: sourceAccountId, folderChanges };
    return { status: true, messageId: String(id), suberrors, profileChanges };
  });
}

const notMoved = (id: number, error: unknown) =>
  isErrorMsg(error)
    ? error
    : failure({ title, text: `Ошибка перемещения сообщения с id=${id}: ${messageOf(error)}` });

/**
 * Turns a failed login into an error for the user. `moveAll` logs in to all servers first, so that no letter is moved if one of
 * them is unreachable.
 */
async function reach<T>(account: 'текущего' | 'целевого', logIn: () => Promise<T>): Promise<T> {
  try {
    return await logIn();
  } catch (error) {
    const text =
      error instanceof MailError
        ? `Не удалось переместить: ${describeMailError(error)}. Code: ${error.status}`
        : `Ошибка при создании сессии для ${account} аккаунта: ${messageOf(error)}`;
    throw failure({ title, text });
  }
}

/**
 * Uploads letters and deletes them on their old server, one by one, because other actions on a letter wait until its whole
 * batch is done. Letters that are stored only on this device are not uploaded.
 */
const appendLetters = (
  sessions: ServerSessions,
  ids: readonly number[],
  target: ServerFolder,
  inPopInbox: ReadonlySet<number>,
) =>
  runBulkAction(
    sessions,
    ids,
    async ([place], [elsewhere]) => {
      const previewId = place?.id ?? elsewhere!;
      if (dataBase.getMessageIsLocal(previewId))
        return storeMove([{ previewId }], { folderId: target.id, makeLocal: true });
      if (!place && !inPopInbox.has(previewId)) throw new MailError('gone', 'Письма больше нет на сервере');
      const UID = await appendLetter(sessions, previewId, target).catch(
        toldAs('Не удалось добавить сообщение на сервер'),
      );
      if (place) await deleteOriginal(sessions, place, { ...target, UID });
      return storeMove([{ previewId, UID }], { folderId: target.id });
    },
    1,
  );

/** Returns an error handler that puts the failed task in front of a server's message and throws again. */
const toldAs = (task: string) => (cause: unknown) => {
  if (!(cause instanceof MailError)) throw cause;
  throw new MailError(cause.failure, `${task}: ${cause.message}`, { cause });
};

/**
 * Deletes a letter on its old server. If that server refuses, deletes the new copy instead, so that the letter is not on both.
 */
async function deleteOriginal(
  sessions: ServerSessions,
  place: ServerPlace,
  copy: ServerFolder & { readonly UID: number },
): Promise<void> {
  try {
    await (await sessions.of(place.accountId)).deleteMessageAsync(place.path, place.UID);
  } catch (error) {
    if (error instanceof MailError && error.failure === 'refused') {
      await (await sessions.of(copy.accountId)).deleteMessageAsync(copy.name, copy.UID);
      dataBase.markAsSettled(place.id);
    }
    toldAs('deleteMessageDraft')(error);
  }
}
