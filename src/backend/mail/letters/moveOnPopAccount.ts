import { MailError } from '../../../../platform/mail/connection/MailError';
import type { ErrorMsg } from '../../../types/errors';
import type { MailOperationResult } from '../../../types/mailResults';
import { failure, messageOf } from '../../failure';
import { dataBase } from '../../singletons';
import { PopDeletions } from '../server/PopDeletions';
import { expectSource, fetchSources } from './makeLocalOnly';
import { lettersInPopInbox } from './lettersInPopInbox';

const notMoved = (text: string): ErrorMsg =>
  failure({
    title: 'Не удалось переместить сообщение',
    text: `movingMessagesToFolders (POP3): ${text}`,
  });

/** Moves letters of a POP3 account. POP3 servers have only an inbox, so letters that leave it are kept only on this device. */
export async function moveOnPopAccount(
  accountId: number,
  previewIds: readonly number[],
  folderId: number,
): Promise<MailOperationResult> {
  const listed = lettersInPopInbox(accountId, previewIds);
  await fetchSources(listed);
  const suberrors: ErrorMsg[] = [];
  const leaving = new Set<number>();
  const stuck = new Set<number>();
  for (const id of listed)
    try {
      await expectMovable(id);
      leaving.add(id);
    } catch (error) {
      suberrors.push(notMoved(messageOf(error)));
      stuck.add(id);
    }
  let deletions: PopDeletions | undefined;
  try {
    if (leaving.size > 0) deletions = await PopDeletions.begin(accountId);
  } catch (error) {
    return { status: false, suberrors: [notMoved(messageOf(error))] };
  }
  // While `begin` waited for the mailbox, another action may have moved letters out of the inbox. If they are on another server
  // now, they must stay there.
  const left = new Set(lettersInPopInbox(accountId, [...leaving]));
  for (const id of leaving) {
    if (left.has(id)) continue;
    leaving.delete(id);
    if (dataBase.getMessageIsLocal(id)) continue;
    suberrors.push(notMoved('Письма здесь больше нет, его уже удалили или переместили'));
    stuck.add(id);
  }
  const moving = previewIds.filter((id) => !stuck.has(id));
  const failures = await dataBase
    .moveMessages(
      moving.map((previewId) => ({ previewId })),
      { folderId, makeLocal: true },
    )
    .catch(async (error: unknown) => {
      await deletions?.end();
      throw error;
    });
  suberrors.push(...failures);
  // If the server does not delete a letter now, the next full sync deletes it there, because it is marked as local here.
  const moved = [...leaving].filter((id) => dataBase.getMessageIsLocal(id));
  if (deletions) suberrors.push(...(await deleteThere(deletions, moved)));
  return { status: true, suberrors };
}

async function expectMovable(id: number): Promise<void> {
  const messageId = dataBase.getMessagePreviewInfoById(id)?.messageId;
  if (!dataBase.getPopUidById(id)) throw new Error(`Не указан UID для сообщения c message-id:${messageId}`);
  await expectSource(id);
}

async function deleteThere(deletions: PopDeletions, previewIds: readonly number[]): Promise<ErrorMsg[]> {
  const failures: ErrorMsg[] = [];
  try {
    for (const [id, popUID] of deletions.idsOf(previewIds)) {
      const reason = await whyNotDeleted(deletions, id, popUID);
      if (reason) failures.push(notMoved(reason));
    }
    await deletions.end();
  } catch (error) {
    // The POP3 connection broke. The letters are stored here; the next full sync deletes them on the server.
    const title = 'Перемещено, но с почтового сервера пока не удалено';
    failures.push(failure({ title, text: messageOf(error) }));
    await deletions.end().catch(() => {});
  }
  return failures;
}

async function whyNotDeleted(
  deletions: PopDeletions,
  id: number,
  popUID: string,
): Promise<string | undefined> {
  try {
    if (await deletions.remove(popUID, id)) return undefined;
  } catch (error) {
    if (!(error instanceof MailError) || error.failure !== 'refused') throw error;
    return `Ошибка удаляние сообщения с сервера. Ошибка ${error.status}`;
  }
  const messageId = dataBase.getMessagePreviewInfoById(id)?.messageId;
  return `Сообщение не найдено на сервере. UID = ${popUID}, Message-id = ${messageId}`;
}
