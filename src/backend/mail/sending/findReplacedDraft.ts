import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ReplacedDraft } from '../../database/messages/replacedDrafts';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';
import { toUnixSeconds, fetchDateHeader } from './fetchDateHeader';

/**
 * Returns the UID of a replaced draft on the server, or 0. If its UID is unknown or outdated, the date identifies the draft.
 * The newest version is then left alone, unless it is also stored elsewhere or the user has deleted the letter.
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
  // After a change of UIDVALIDITY, the store deletes its drafts of the folder: then missing ones do not mean that the user has
  // deleted the letter.
  const isDeleted = isNumberedSo && dataBase.getDraftsByMessageId(messageId).length === 0;
  if (!isDeleted && !dataBase.isKeptElsewhere(draft)) versions.pop();
  return versions.find(({ second }) => second === toUnixSeconds(new Date(date)))?.uid ?? 0;
}
