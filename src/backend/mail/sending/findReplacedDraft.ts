import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ReplacedDraft } from '../../database/messages/replacedDrafts';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';
import { toUnixSeconds, fetchDateHeader } from './fetchDateHeader';

/**
 * Returns the UID of a replaced draft on the server, or 0 if none is to be deleted. If its UID is unknown or outdated, the date
 * identifies the draft among its versions, and the newest version is not returned if it may be the only copy of the letter.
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
  // If no draft is stored here, the user has deleted the letter. But after a change of UIDVALIDITY this proves nothing, as the
  // store then deletes the drafts of the folder by itself.
  const isDeleted = isNumberedSo && dataBase.getDraftsByMessageId(messageId).length === 0;
  if (!isDeleted && !dataBase.isKeptElsewhere(draft)) versions.pop();
  return versions.find(({ second }) => second === toUnixSeconds(new Date(date)))?.uid ?? 0;
}
