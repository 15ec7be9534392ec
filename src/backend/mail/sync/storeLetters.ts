import {
  beginningOf,
  wholeOf,
  type LetterSource,
  type Stretch,
} from '../../../../platform/mail/mime/LetterSource';
import { parseMessage, type ParsedMessage } from '../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { RecievedInfo } from '../../../types/mailResults';
import type { MessagePreview } from '../../../types/messagePreview';
import { asErrorMsg, failure, messageOf } from '../../failure';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { readStoredLetter } from '../server/storedLetter';
import { completeLetters, completePlain, isPlain } from './completeLetters';
import { letterRecord } from './letterRecord';
import { readReport, type Confirmation } from './reports';
import { runRules } from './runRules';
import { whatRulesMay, type RulesMay, type Watched } from './whatRulesMay';

export interface FetchAndSaveResult {
  /** Failures never end a synchronisation: they stand in `suberrors`. */
  readonly status: true;
  readonly suberrors: readonly ErrorMsg[];
  /** The letter is older than the account keeps letters; it is stored all the same. */
  readonly dateRestrictionReached: boolean;
  /** Only of a letter that was stored. */
  readonly recievedInfo?: readonly RecievedInfo[];
  readonly previewId?: number;
  /** The server does not give this letter now, or neither it nor the next ones: the next run asks for them again. */
  readonly putOff?: 'letter' | 'rest';
}

/** The folder into which letters come. */
export interface Target extends Watched {
  readonly account: MailAccountProfile;
  readonly folderId: number;
}

/** A letter that its server has given. */
export interface FetchedLetter extends Pick<MessagePreview, 'UID' | 'uidValidity' | 'popUID' | 'allFlags'> {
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
  readonly rulesMay: RulesMay;
  readonly wasStored: boolean;
}

/**
 * Stores letters, all in one transaction, and then what belongs to them. Gives what came of each; none
 * touches the others.
 */
export const storeLetters = (
  target: Target,
  letters: readonly FetchedLetter[],
  erase: Erase,
): Promise<FetchAndSaveResult[]> =>
  inTempSubfolder(async (folder) => {
    const { account } = target;
    const read = await Promise.allSettled(letters.map((letter) => readLetter(target, letter, folder)));
    const toStore = read.flatMap((letter) => (letter.status === 'fulfilled' ? (letter.value ?? []) : []));
    const saved = await dataBase.saveMessages(
      toStore.map(({ preview }) => preview),
      (previewId, place) => {
        const letter = { ...toStore[place]!, previewId };
        if (isPlain(letter)) completePlain(account, letter);
      },
    );
    const stored = toStore.flatMap((letter, index) => {
      const row = saved[index]!;
      return row.status === 'rejected' ? [] : { ...letter, previewId: row.value };
    });
    const failures = account.eraseMailFromServer ? await tryToErase(erase, stored) : [];
    const unfinished = stored.filter((letter) => !isPlain(letter));
    const completed = await completeLetters(account, unfinished);
    await runRules(account);
    const results = new Map<MessagePreview, FetchAndSaveResult>();
    toStore.forEach((letter, index) => {
      const row = saved[index]!;
      if (row.status === 'rejected') results.set(letter.preview, refused(letter, row.reason));
    });
    stored.forEach((letter, index) => {
      const { preview, previewId } = letter;
      const { header } = letter.letter;
      // Letters are erased together, so the first tells what has gone wrong.
      const suberrors = [...(index === 0 ? failures : []), ...(completed[unfinished.indexOf(letter)] ?? [])];
      const recievedInfo = [{ from: header.from, subject: header.subject }];
      results.set(preview, { ...NOT_STORED, suberrors, recievedInfo, previewId });
    });
    return read.map((letter) => {
      if (letter.status === 'rejected') return notStored(letter.reason);
      if (!letter.value) return NOT_STORED;
      const { preview, letter: parsed } = letter.value;
      const dateRestrictionReached = isBeyond(target.account, parsed.header.date);
      return { ...results.get(preview)!, dateRestrictionReached };
    });
  });

/** Two runs may come upon a new letter at once: then it is stored, and nothing is wrong. */
function refused({ preview, wasStored }: ReadLetter, reason: unknown): FetchAndSaveResult {
  if (!wasStored && isStored(preview)) return NOT_STORED;
  return notStored(asErrorMsg(reason, 'messageSave', { title: 'Не удалось сохранить сообщение' }));
}

async function tryToErase(
  erase: Erase,
  letters: readonly { readonly previewId: number; readonly preview: MessagePreview }[],
): Promise<ErrorMsg[]> {
  try {
    if (letters.length > 0)
      await erase(letters.map(({ previewId, preview: { UID } }) => ({ previewId, UID: UID ?? 0 })));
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
  const whole = await wholeOf(source);
  if (whole.end === 0) throw new Error('Сервер прислал пустое письмо');
  const letter = await parseMessage(source, folder);
  if (await isOnItsWay(folderId, letter.header.messageID, whole)) return undefined;
  const report = await readReport(letter);
  const preview = letterRecord(source, letter, {
    ...place,
    accountId: account.id,
    folderId,
    folderFlags,
    localMessage: account.eraseMailFromServer ? 1 : 0,
    isReport: report && !report.isFailure ? 1 : 0,
  });
  const rulesMay = whatRulesMay(target, preview.UID, letter.header.date);
  return { letter, confirmations: report?.confirmations, preview, rulesMay, wasStored: isStored(preview) };
}

/** A letter that is being moved from or to the folder is stored already, whichever copy of it the server shows. */
async function isOnItsWay(folderId: number, messageId: string, letter: Stretch): Promise<boolean> {
  for (const { id } of dataBase.findMovingMessages(folderId, messageId)) {
    const { size, beginning } = await readStoredLetter(id);
    if (size === letter.end && beginning.equals(await beginningOf(letter, beginning.length))) return true;
  }
  return false;
}

const isStored = ({ accountId, folderId, UID, popUID }: MessagePreview): boolean =>
  UID
    ? dataBase.isMessageExistsByUid(accountId, folderId, UID)
    : dataBase.checkMessageByPopUID(popUID ?? '', accountId);

/** Older than the account keeps letters. */
const isBeyond = ({ syncPeriod }: MailAccountProfile, date: Date | undefined): boolean =>
  Boolean(syncPeriod && date && date.getTime() < Date.now() - syncPeriod * 1000);
