import { wholeOf, type LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { parseMessage, type ParsedMessage } from '../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { RecievedInfo } from '../../../types/mailResults';
import type { MessagePreview } from '../../../types/messagePreview';
import { asErrorMsg, failure, messageOf } from '../../failure';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { readStoredLetter } from '../server/storedLetter';
import { completeLetter } from './completeLetter';
import { isNewLetter, type Watched } from './isNewLetter';
import { letterRecord } from './letterRecord';
import { readReport, type Confirmation } from './reports';

export interface FetchAndSaveResult {
  /** Failures never end a synchronisation: they stand in `suberrors`. */
  readonly status: true;
  readonly suberrors: readonly ErrorMsg[];
  /** The letter is older than the account keeps letters; it is stored all the same. */
  readonly dateRestrictionReached: boolean;
  /** Only of a letter that was stored. */
  readonly recievedInfo?: readonly RecievedInfo[];
  readonly previewId?: number;
}

/** The folder into which letters come. */
export interface Target extends Watched {
  readonly account: MailAccountProfile;
  readonly folderId: number;
}

/** A letter that its server has given. */
export interface FetchedLetter extends Pick<MessagePreview, 'UID' | 'popUID' | 'allFlags'> {
  readonly source: LetterSource;
}

/** Has the server delete its copies of letters. They are safe by then. */
export type Erase = (
  letters: readonly { readonly previewId: number; readonly UID: number }[],
) => Promise<void>;

/** Nothing had to be done: the letter has gone, or is here already. */
export const NOT_STORED: FetchAndSaveResult = {
  status: true,
  suberrors: [],
  dateRestrictionReached: false,
};

export function notStored(error: unknown): FetchAndSaveResult {
  const about = { title: 'Не удалось получить сообщение по UID' };
  const text = `fetchAndSaveMessageByUid: ${messageOf(error)}`;
  return { ...NOT_STORED, suberrors: [{ ...about, ...asErrorMsg(error, '', about), text }] };
}

interface ReadLetter {
  readonly letter: ParsedMessage;
  readonly confirmations?: readonly Confirmation[];
  readonly preview: MessagePreview;
  readonly wasStored: boolean;
}

/**
 * Stores letters, all in one transaction, and then one after another what belongs to them. Gives what came of each; none
 * touches the others.
 */
export const storeLetters = (
  target: Target,
  letters: readonly FetchedLetter[],
  erase: Erase,
): Promise<FetchAndSaveResult[]> =>
  inTempSubfolder(async (folder) => {
    const read = await Promise.allSettled(letters.map((letter) => readLetter(target, letter, folder)));
    const toStore = read.flatMap((letter) => (letter.status === 'fulfilled' ? (letter.value ?? []) : []));
    const saved = await dataBase.saveMessages(toStore.map(({ preview }) => preview));
    const failures = target.account.eraseMailFromServer ? await tryToErase(erase, toStore, saved) : [];
    const results: FetchAndSaveResult[] = [];
    for (const letter of read)
      if (letter.status === 'rejected') results.push(notStored(letter.reason));
      else if (!letter.value) results.push(NOT_STORED);
      else results.push(await finish(target, letter.value, saved[toStore.indexOf(letter.value)]!));
    // Letters are erased together, so one of them tells what has gone wrong.
    const first = results.findIndex(({ previewId }) => previewId !== undefined);
    return results.map((result, index) =>
      index === first ? { ...result, suberrors: [...failures, ...result.suberrors] } : result,
    );
  });

async function tryToErase(
  erase: Erase,
  letters: readonly ReadLetter[],
  saved: readonly PromiseSettledResult<number>[],
): Promise<ErrorMsg[]> {
  const stored = letters.flatMap(({ preview: { UID } }, index) => {
    const row = saved[index]!;
    return row.status === 'fulfilled' ? [{ previewId: row.value, UID: UID ?? 0 }] : [];
  });
  try {
    if (stored.length > 0) await erase(stored);
    return [];
  } catch (error) {
    const title = 'Не удалось удалить сообщение с сервера';
    return [failure({ title, text: `sessionStoreFlagsByUID/expunge: ${messageOf(error)}` })];
  }
}

async function readLetter(
  target: Target,
  fetched: FetchedLetter,
  folder: string,
): Promise<ReadLetter | undefined> {
  const { account, folderId, folderFlags } = target;
  const { source, ...place } = fetched;
  const { end: size } = await wholeOf(source);
  if (size === 0) throw new Error('Сервер прислал пустое письмо');
  const letter = await parseMessage(source, folder);
  if (await isOnItsWay(folderId, letter.header.messageID, size)) return undefined;
  const confirmations = await readReport(letter);
  const preview = letterRecord(source, letter, {
    ...place,
    accountId: account.id,
    folderId,
    folderFlags,
    localMessage: account.eraseMailFromServer ? 1 : 0,
    isReport: confirmations ? 1 : 0,
  });
  return { letter, confirmations, preview, wasStored: isStored(preview) };
}

/** A letter that is being moved from or to the folder is stored already, whichever copy of it the server shows. */
async function isOnItsWay(folderId: number, messageId: string, size: number): Promise<boolean> {
  for (const { id } of dataBase.findMovingMessages(folderId, messageId))
    if ((await readStoredLetter(id)).size === size) return true;
  return false;
}

const isStored = ({ accountId, folderId, UID, popUID }: MessagePreview): boolean =>
  UID
    ? dataBase.isMessageExistsByUid(accountId, folderId, UID)
    : dataBase.checkMessageByPopUID(popUID ?? '', accountId);

async function finish(
  target: Target,
  read: ReadLetter,
  saved: PromiseSettledResult<number>,
): Promise<FetchAndSaveResult> {
  const { account } = target;
  const { letter, confirmations, preview } = read;
  const { header } = letter;
  const dateRestrictionReached = isBeyond(account, header.date);
  if (saved.status === 'rejected') {
    // Two runs may come upon a new letter at once.
    if (!read.wasStored && isStored(preview)) return { ...NOT_STORED, dateRestrictionReached };
    const record = asErrorMsg(saved.reason, 'messageSave', { title: 'Не удалось сохранить сообщение' });
    return { ...notStored(record), dateRestrictionReached };
  }
  const previewId = saved.value;
  const isNew = isNewLetter(target, preview.UID, header.date);
  try {
    const suberrors = await completeLetter(account, { previewId, letter, confirmations, isNew });
    const recievedInfo = [{ from: header.from, subject: header.subject }];
    return { status: true, suberrors, dateRestrictionReached, recievedInfo, previewId };
  } catch (error) {
    return { ...notStored(error), dateRestrictionReached, previewId };
  }
}

/** Older than the account keeps letters. */
const isBeyond = ({ syncPeriod }: MailAccountProfile, date: Date | undefined): boolean =>
  Boolean(syncPeriod && date && date.getTime() < Date.now() - syncPeriod * 1000);
