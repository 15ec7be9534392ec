import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ReplacedDraft } from '../../database/messages/replacedDrafts';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';
import { secondOf, fetchDateHeader } from './fetchDateHeader';

/**
 * The number under which the server has a replaced draft, or 0. Where that was never told, or the server has numbered its letters anew,
 * the version is known by its date: but the newest stays, unless it is kept elsewhere, too, or the user has deleted the letter since.
 */
export async function findReplacedDraft(
  session: IMAPSession,
  folder: ServerFolder,
  draft: ReplacedDraft,
): Promise<number> {
  const { UID, uidValidity, messageId, date } = draft;
  const isNumberedSo = dataBase.messageGetUidValidity(folder.accountId, folder.id) === uidValidity;
  if (UID && isNumberedSo) {
    const [shown] = await session.identifyManyAsync(folder.name, [UID]);
    return shown?.messageId === messageId ? UID : 0;
  }
  const versions: { readonly uid: number; readonly second: number }[] = [];
  for (const { uid } of await session.findMessagesAsync(folder.name, messageId, 0))
    versions.push({ uid, second: await fetchDateHeader(session, folder.name, uid) });
  versions.sort((one, other) => one.second - other.second || one.uid - other.uid);
  // After new numbers, what is stored of the folder may have gone for these.
  const isDeleted = isNumberedSo && dataBase.getDraftsNamed(messageId).length === 0;
  if (!isDeleted && !dataBase.isKeptElsewhere(draft)) versions.pop();
  return versions.find(({ second }) => second === secondOf(new Date(date)))?.uid ?? 0;
}
