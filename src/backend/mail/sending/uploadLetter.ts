import { MailError } from '../../../../platform/mail/connection/MailError';
import { isMailboxFull } from '../../../../platform/mail/imap/connect';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { MessageFlag } from '../../../constants';
import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg, failure } from '../../failure';
import { dataBase } from '../../singletons';
import { appendLetter } from '../letters/appendLetter';
import { makeLocalOnly } from '../letters/makeLocalOnly';
import { runLetterAction } from '../server/runLetterAction';
import { placeOf } from '../server/placeOf';
import { expectNumbers, serverFolder, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { isTransient } from '../sessions/isTransient';
import { meaningOf } from '../sessions/statuses';
import { adoptServerCopy } from './adoptServerCopy';
import { secondOf, fetchDateHeader } from './fetchDateHeader';

/** Why a letter is not on its server, when it is stored here all the same. */
export function notOnServer(error: unknown): ErrorMsg {
  const title = 'Не удалось сохранить на сервере';
  if (!(error instanceof MailError)) return asErrorMsg(error, 'putOnServer', { title });
  const refusal = isMailboxFull(error) ? 'Почтовый ящик переполнен' : 'Сервер не принимает письмо';
  const description = error.failure === 'refused' ? refusal : meaningOf(error);
  const text = `${error.message}: ${description}. Code: ${error.status}`;
  return failure({ title: `${title}. ${description}`, text });
}

/** Letters during whose upload the connection has broken. The next run tries again; only where it breaks once more, the letter may be why. */
const brokenOff = new Set<number>();

/**
 * Gives a letter that was written here to its folder's server, unless that has it already. Without a connection the next
 * synchronisation does it, and also when this process is ended in between; a letter that the server refuses stays here. One that
 * has `justGone` out is only looked for: a run that comes a little later looks again, and gives it to the server if it is still
 * missing. The process of the mailings does no more than look, so that two never give the same letter. Of a draft that is put there
 * `isAgain`, an earlier process may have been ended when its server had got it.
 */
export async function uploadLetter(
  sessions: ServerSessions,
  previewId: number,
  { justGone = false, isAgain = false }: Partial<Pick<Filing, 'justGone' | 'isAgain'>> = {},
): Promise<void> {
  let isGiven = false;
  const noting = (work: () => Promise<void>) =>
    work().catch((error: unknown) => {
      // Of a draft, a newer version stands for it by now.
      if (!dataBase.getMessagePreviewInfoById(previewId)) return;
      const isBroken = isGiven && error instanceof MailError && error.failure === 'connection';
      const isRepeated = isBroken && brokenOff.has(previewId);
      if (isBroken) brokenOff.add(previewId);
      if (isTransient(error)) dataBase.fileLater(previewId, isRepeated ? 'brokenOff' : undefined);
      else dataBase.markAsFiled(previewId);
      throw error;
    });
  const folderOf = () => serverFolder(dataBase.getMessagePreviewInfoById(previewId)?.folderId ?? 0);

  // While a server is silent the letter is free for other actions: a newer version may stand for it meanwhile.
  await noting(async () => {
    const folder = dataBase.isUnfiled(previewId) ? folderOf() : undefined;
    if (folder && !(isErased(folder) && isDraft(previewId)))
      await (await sessions.of(folder.accountId)).loginIfNeededAsync();
  });
  await runLetterAction(sessions, previewId, async () => {
    if (!dataBase.isUnfiled(previewId)) return;
    await noting(async () => {
      const folder = folderOf();
      const begin = () => void (isGiven = true);
      const isDone = !folder || (await file(sessions, folder, previewId, { justGone, isAgain, begin }));
      if (isDone) dataBase.markAsFiled(previewId);
      else dataBase.fileLater(previewId, 'justGone');
    });
  });
}

const isErased = ({ accountId }: ServerFolder): boolean =>
  dataBase.getMailAccount(accountId).eraseMailFromServer === 1;

const isDraft = (previewId: number): boolean =>
  Boolean((dataBase.getPreviewFlags(previewId) ?? 0) & MessageFlag.MessageFlagDraft);

interface Filing {
  readonly justGone: boolean;
  readonly isAgain: boolean;
  /** Called before the server gets the letter. */
  readonly begin: () => void;
}

/** False when the copy of the service may still come. */
async function file(
  sessions: ServerSessions,
  folder: ServerFolder,
  previewId: number,
  { justGone, isAgain, begin }: Filing,
): Promise<boolean> {
  if (!isDraft(previewId) && (await adoptServerCopy(sessions, folder, previewId))) {
    const place = isErased(folder) && (await placeOf(sessions, previewId));
    if (place) await makeLocalOnly(sessions, [place]);
    return true;
  }
  if (justGone) return false;
  if (isErased(folder)) return true;
  // When this fails nothing has been sent; after that the copy may have arrived in spite of a failure.
  const session = await sessions.of(folder.accountId);
  await session.loginIfNeededAsync();
  await expectNumbers(session, folder);
  if (isDraft(previewId)) {
    if (isAgain && (await hasArrived(session, folder, previewId))) return true;
    // No run is to wait until its server has taken it.
    dataBase.fileLater(previewId, 'brokenOff');
  }
  begin();
  const UID = await appendLetter(sessions, previewId, folder);
  dataBase.markAsOnServer(previewId, UID);
  dataBase.noteArrival(previewId, UID);
  return true;
}

/** What a server has added something to is not found again as the draft that was cut off: a second try would leave two. */
async function hasArrived(
  session: IMAPSession,
  { id, name }: ServerFolder,
  previewId: number,
): Promise<boolean> {
  const { messageId, date } = dataBase.getPreviewById(previewId)!;
  const replaced = new Set(dataBase.getReplacedDrafts(id).map(({ UID }) => UID));
  for (const { uid } of await session.findMessagesAsync(name, messageId!, 0)) {
    const stored = dataBase.getPreviewId(id, uid);
    // The user may have saved it twice in a second.
    const isEarlier = replaced.has(uid) || (stored > 0 && stored < previewId);
    if (!isEarlier && (await fetchDateHeader(session, name, uid)) === secondOf(new Date(date ?? 0)))
      return true;
  }
  return false;
}
