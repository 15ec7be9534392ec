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
import { locateOnServer } from '../server/locateOnServer';
import { ensureFolderOpened, serverFolder, type ServerFolder } from '../server/serverFolders';
import type { ServerSessions } from '../server/ServerSessions';
import { isTransient } from '../sessions/isTransient';
import { describeMailError } from '../sessions/statuses';
import { adoptServerCopy } from './adoptServerCopy';
import { toUnixSeconds, fetchDateHeader } from './fetchDateHeader';

/** Returns the error for a letter that is stored here but could not be uploaded. */
export function uploadFailure(error: unknown): ErrorMsg {
  const title = 'Не удалось сохранить на сервере';
  if (!(error instanceof MailError)) return asErrorMsg(error, 'putOnServer', { title });
  const refusal = isMailboxFull(error) ? 'Почтовый ящик переполнен' : 'Сервер не принимает письмо';
  const description = error.failure === 'refused' ? refusal : describeMailError(error);
  const text = `${error.message}: ${description}. Code: ${error.status}`;
  return failure({ title: `${title}. ${description}`, text });
}

/**
 * Letters during whose upload the connection broke. If it breaks again at the same letter, the letter may be the cause. Its next
 * try is then delayed, so that the other letters are uploaded.
 */
const brokenOff = new Set<number>();

/**
 * Uploads a letter that was written here to its folder on the server, unless the server has it already. If the server cannot be
 * reached, the next sync tries again. If the server refuses the letter, it stays only on this device.
 */
export async function uploadLetter(
  sessions: ServerSessions,
  previewId: number,
  { justGone = false, isAgain = false }: Partial<Pick<Filing, 'justGone' | 'isAgain'>> = {},
): Promise<void> {
  let isGiven = false;
  const noting = (work: () => Promise<void>) =>
    work().catch((error: unknown) => {
      // A newer version has replaced the draft, so its failure does not matter.
      if (!dataBase.getMessagePreviewInfoById(previewId)) return;
      const isBroken = isGiven && error instanceof MailError && error.failure === 'connection';
      const isRepeated = isBroken && brokenOff.has(previewId);
      if (isBroken) brokenOff.add(previewId);
      if (isTransient(error)) dataBase.postponeUpload(previewId, isRepeated ? 'brokenOff' : undefined);
      else dataBase.markAsFiled(previewId);
      throw error;
    });
  const folderOf = () => serverFolder(dataBase.getMessagePreviewInfoById(previewId)?.folderId ?? 0);

  // Log in before `runLetterAction`, which blocks other actions on the letter: while a server does not respond, a newer version
  // may still replace it.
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
      else dataBase.postponeUpload(previewId, 'justGone');
    });
  });
}

const isErased = ({ accountId }: ServerFolder): boolean =>
  dataBase.getMailAccount(accountId).eraseMailFromServer === 1;

const isDraft = (previewId: number): boolean =>
  Boolean((dataBase.getPreviewFlags(previewId) ?? 0) & MessageFlag.MessageFlagDraft);

interface Filing {
  /**
   * The letter was sent a moment ago: only look for a copy that its mail service has stored, and leave the upload to a later
   * sync. This also keeps the mailer worker from uploading a letter at the same time as a sync.
   */
  readonly justGone: boolean;
  /** An earlier process may have been killed while it uploaded this draft: look for it on the server first. */
  readonly isAgain: boolean;
  /** Called right before the upload. If the connection breaks after that, the letter may be the cause. */
  readonly begin: () => void;
}

/**
 * Uploads the letter, or links it to a copy that is on the server already. With `eraseMailFromServer`, uploads nothing and
 * deletes such a copy. Returns false while the mail service may still store one.
 */
async function file(
  sessions: ServerSessions,
  folder: ServerFolder,
  previewId: number,
  { justGone, isAgain, begin }: Filing,
): Promise<boolean> {
  if (!isDraft(previewId) && (await adoptServerCopy(sessions, folder, previewId))) {
    const place = isErased(folder) && (await locateOnServer(sessions, previewId));
    if (place) await makeLocalOnly(sessions, [place]);
    return true;
  }
  if (justGone) return false;
  if (isErased(folder)) return true;
  // Errors up to `begin` mean that nothing was uploaded. After that, the letter may have arrived in spite of an error.
  const session = await sessions.of(folder.accountId);
  await session.loginIfNeededAsync();
  await ensureFolderOpened(session, folder);
  if (isDraft(previewId)) {
    if (isAgain && (await hasArrived(session, folder, previewId))) return true;
    // The draft stays in the upload queue until the server has it. Postpone it there before the upload begins, or else the next
    // sync would try it, too, and wait until this upload ends.
    dataBase.postponeUpload(previewId, 'brokenOff');
  }
  begin();
  const UID = await appendLetter(sessions, previewId, folder);
  dataBase.markAsOnServer(previewId, UID);
  dataBase.setReplacedDraftUid(previewId, UID);
  return true;
}

/**
 * Whether an interrupted upload of the draft has reached the server. Compares only Message-ID and date, as servers may add
 * headers.
 */
async function hasArrived(
  session: IMAPSession,
  { id, name }: ServerFolder,
  previewId: number,
): Promise<boolean> {
  const { messageId, date } = dataBase.getPreviewById(previewId)!;
  const replaced = new Set(dataBase.getReplacedDrafts(id).map(({ UID }) => UID));
  for (const { uid } of await session.findMessagesAsync(name, messageId!, 0)) {
    const stored = dataBase.getPreviewId(id, uid);
    // Skip earlier versions. They may have the same date, if the user saved the letter twice within a second.
    const isEarlier = replaced.has(uid) || (stored > 0 && stored < previewId);
    if (!isEarlier && (await fetchDateHeader(session, name, uid)) === toUnixSeconds(new Date(date ?? 0)))
      return true;
  }
  return false;
}
