import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { dateOf } from '../../../../platform/mail/mime/dateOf';
import { fieldValue, splitEntity } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import type { ReplacedDraft } from '../../database/messages/replacedDrafts';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';

/** Enough for the header of a draft. */
const BEGINNING = 1 << 14;

/** Letters tell their time in whole seconds. */
const secondOf = (date: Date | undefined): number => Math.floor((date?.getTime() ?? 0) / 1000);

async function writtenAt(session: IMAPSession, path: string, uid: number): Promise<number> {
  const content = Buffer.from(await session.fetchPieceAsync(path, uid, 0, BEGINNING));
  const { fields } = await splitEntity(await wholeOf({ content }));
  return secondOf(dateOf(fieldValue(fields, 'date')));
}

/**
 * The number under which the server has a replaced draft, or 0. After it has numbered its letters anew, the version is known by its
 * date: but the newest stays, unless it is kept elsewhere, too.
 */
export async function findReplacedDraft(
  session: IMAPSession,
  folder: ServerFolder,
  draft: ReplacedDraft,
): Promise<number> {
  const { UID, uidValidity, messageId, date } = draft;
  if (UID && dataBase.messageGetUidValidity(folder.accountId, folder.id) === uidValidity) {
    const [shown] = await session.identifyManyAsync(folder.name, [UID]);
    return shown?.messageId === messageId ? UID : 0;
  }
  if (!date) return 0;
  const versions: { readonly uid: number; readonly second: number }[] = [];
  for (const { uid } of await session.findMessagesAsync(folder.name, messageId, 0))
    versions.push({ uid, second: await writtenAt(session, folder.name, uid) });
  versions.sort((one, other) => one.second - other.second || one.uid - other.uid);
  if (!dataBase.isKeptElsewhere(draft)) versions.pop();
  return versions.find(({ second }) => second === secondOf(new Date(date)))?.uid ?? 0;
}
