import { isOutOfResources } from '../../../../../platform/mail/isOutOfResources';
import {
  beginningOf,
  wholeOf,
  type LetterSource,
  type SourceRange,
} from '../../../../../platform/mail/mime/LetterSource';
import type { ParsedMessage } from '../../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../../types/errors';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { NewLetterInfo } from '../../../../types/mailResults';
import type { MessagePreview } from '../../../../types/messagePreview';
import { asErrorMsg, messageOf } from '../../../failure';
import type { FiledAttachment } from '../../../database/attachments/saveAttachment';
import { isBusy } from '../../../database/isBusy';
import { trySavepoint } from '../../../database/trySavepoint';
import { dataBase } from '../../../singletons';
import { readStoredLetter } from '../../server/storedLetter';
import { discard, fileAttachments } from './fileAttachments';
import { completeSimple, isSimple, type StoredLetter } from '../processing/completeSimple';
import { letterRecord } from './letterRecord';
import { readReport, type Confirmation } from '../processing/reports';
import {
  arrivalDate,
  allowedRuleActions,
  type RulesMay,
  type FolderSyncState,
} from '../processing/allowedRuleActions';

export interface FetchAndSaveResult {
  /** Always true: errors of a letter do not end the sync and are in `suberrors`. */
  readonly status: true;
  readonly suberrors: readonly ErrorMsg[];
  /** Whether the letter is older than the account's `syncPeriod`. It is stored all the same. */
  readonly dateRestrictionReached: boolean;
  /** Only if the letter was stored. */
  readonly recievedInfo?: readonly NewLetterInfo[];
  readonly previewId?: number;
  /** What the next sync has to fetch again: only this letter, or also all that were to be fetched after it. */
  readonly putOff?: 'letter' | 'rest';
}

/** The folder in which letters are stored. */
export interface Target extends FolderSyncState {
  readonly account: MailAccountProfile;
  readonly folderId: number;
}

export interface LetterToStore extends Pick<MessagePreview, 'UID' | 'uidValidity' | 'popUID' | 'allFlags'> {
  readonly source: LetterSource;
}

/** There is nothing to store: the letter is stored already, deleted on the server, or a draft that was replaced here. */
export const NOTHING_TO_STORE: FetchAndSaveResult = {
  status: true,
  suberrors: [],
  dateRestrictionReached: false,
};

export function failedFetch(error: unknown): FetchAndSaveResult {
  const about = { title: 'Не удалось получить сообщение по UID' };
  const text = `fetchAndSaveMessageByUid: ${messageOf(error)}`;
  return { ...NOTHING_TO_STORE, suberrors: [{ ...about, ...asErrorMsg(error, '', about), text }] };
}

const notRead = (error: unknown): FetchAndSaveResult => ({
  ...failedFetch(error),
  ...(isOutOfResources(error) && { putOff: 'letter' }),
});

interface ReadLetter {
  readonly letter: ParsedMessage;
  readonly confirmations?: readonly Confirmation[];
  readonly preview: MessagePreview;
  readonly rulesMay: RulesMay;
  readonly wasStored: boolean;
}

/** The result for a letter, in a form that can be passed between threads. */
export interface SavedLetter {
  readonly result: FetchAndSaveResult;
  /** Only if the letter was stored. */
  readonly stored?: { readonly previewId: number; readonly UID: number };
  /** What `completeLetters` still has to store. */
  readonly unfinished?: StoredLetter;
}

/** Returns undefined for a letter that a worker thread cannot store, such as a signed one. */
export type Parse = (source: LetterSource, folder: string) => Promise<ParsedMessage | undefined>;

/**
 * Stores letters with their sources. If a result has `unfinished`, as for signed letters, the caller must pass it to
 * `completeLetters`. Letters for which `parse` returns undefined are not stored, and their result is undefined. `folder` is a
 * temporary folder for large attachments.
 */
export async function saveLetters(
  target: Target,
  letters: readonly LetterToStore[],
  folder: string,
  parse: Parse,
): Promise<(SavedLetter | undefined)[]> {
  const { account } = target;
  const read = await Promise.all(
    letters.map((letter) =>
      readLetter(target, letter, folder, parse).catch((error) => ({ result: notRead(error) })),
    ),
  );
  const toStore = read.filter((each) => each !== undefined && 'preview' in each);
  const filed = await Promise.all(toStore.map((letter) => fileSimple(account, letter)));
  const isComplete: boolean[] = [];
  const rows = await dataBase.saveMessages(
    toStore.map(({ preview }) => preview),
    (previewId, place) => {
      const attachments = filed[place];
      const complete = () => completeSimple(account, { ...toStore[place]!, previewId }, attachments!);
      // If this fails, the letter is stored all the same and completed later.
      isComplete[place] =
        attachments !== undefined && trySavepoint(dataBase, complete).status === 'fulfilled';
    },
  );
  const saved = toStore.map((letter, place) => toResult(target, letter, rows[place]!, isComplete[place]));
  for (const [place, { stored, unfinished }] of saved.entries())
    if (!stored || unfinished) await discard(filed[place] ?? []);
  return read.map((each) => (each && 'preview' in each ? saved[toStore.indexOf(each)] : each));
}

async function fileSimple(
  { email: accountEmail }: MailAccountProfile,
  read: ReadLetter,
): Promise<readonly FiledAttachment[] | undefined> {
  const { letter, preview, wasStored } = read;
  return isSimple(read) && !wasStored ? fileAttachments(letter, { ...preview, accountEmail }) : undefined;
}

function toResult(
  { account }: Target,
  read: ReadLetter,
  row: PromiseSettledResult<number>,
  isComplete = false,
): SavedLetter {
  const { letter, confirmations, rulesMay, preview } = read;
  const { header, attachments, htmlInlineAttachments, decryptResult } = letter;
  const { signerCertificate, cosignerCertificates, signerIssuers } = letter;
  const dateRestrictionReached = isBeyond(account, header.date);
  if (row.status === 'rejected') return { result: { ...refused(read, row.reason), dateRestrictionReached } };
  const previewId = row.value;
  const recievedInfo = [{ from: header.from, subject: header.subject }];
  const signers = { signerCertificate, cosignerCertificates, signerIssuers };
  const kept = { attachments, htmlInlineAttachments, decryptResult, ...signers };
  return {
    result: { ...NOTHING_TO_STORE, recievedInfo, previewId, dateRestrictionReached },
    stored: { previewId, UID: preview.UID ?? 0 },
    unfinished: isComplete ? undefined : { previewId, letter: kept, confirmations, rulesMay },
  };
}

/** Two syncs may fetch the same new letter. If the other one has stored it, there is no error. */
function refused({ preview, wasStored }: ReadLetter, reason: unknown): FetchAndSaveResult {
  if (!wasStored && isStored(preview)) return NOTHING_TO_STORE;
  const result = failedFetch(asErrorMsg(reason, 'messageSave', { title: 'Не удалось сохранить сообщение' }));
  return isBusy(reason) ? { ...result, putOff: 'letter' } : result;
}

async function readLetter(
  target: Target,
  fetched: LetterToStore,
  folder: string,
  parse: Parse,
): Promise<ReadLetter | SavedLetter | undefined> {
  const { account, folderId, folderFlags } = target;
  const { source, ...place } = fetched;
  const whole = await wholeOf(source);
  if (whole.end === 0) throw new Error('Сервер прислал пустое письмо');
  const letter = await parse(source, folder);
  if (!letter) return undefined;
  const { messageID: messageId, date } = letter.header;
  if (await isOnItsWay({ ...place, folderId }, messageId, whole)) return { result: NOTHING_TO_STORE };
  if (dataBase.isReplacedDraft(folderId, { ...place, messageId, date: date?.toISOString() }))
    return { result: NOTHING_TO_STORE };
  // The mail service has stored this copy of a letter that was sent from here. Skip it: `adoptServerCopy` will link the stored
  // letter to it.
  if (date && dataBase.isSentLetterUnfiled({ folderId, messageId, date: date.toISOString() }))
    return { result: NOTHING_TO_STORE };
  const report = await readReport(letter);
  const preview = letterRecord(source, letter, {
    ...place,
    accountId: account.id,
    folderId,
    folderFlags,
    localMessage: account.eraseMailFromServer ? 1 : 0,
    isReport: report && !report.isFailure ? 1 : 0,
  });
  const arrival = arrivalDate((name) => letter.header.extraHeaderValueForName(name));
  const rulesMay = allowedRuleActions(target, preview.UID, arrival);
  return { letter, confirmations: report?.confirmations, preview, rulesMay, wasStored: isStored(preview) };
}

type Shown = Pick<MessagePreview, 'folderId' | 'UID' | 'uidValidity'>;

/**
 * Returns true for a letter that is being moved from or to this folder, and is therefore stored already. If its UID is not known
 * yet, stores the UID.
 */
async function isOnItsWay(shown: Shown, messageId: string, letter: SourceRange): Promise<boolean> {
  for (const { id } of dataBase.findMovingMessages(shown.folderId, messageId)) {
    if ((await dataBase.getSourceSize(id)) !== letter.end) continue;
    const { beginning } = await readStoredLetter(id);
    if (!beginning.equals(await beginningOf(letter, beginning.length))) continue;
    if (shown.UID && shown.uidValidity) dataBase.setFoundUid(id, shown);
    return true;
  }
  return false;
}

const isStored = ({ accountId, folderId, UID, popUID }: MessagePreview): boolean =>
  UID
    ? dataBase.isMessageExistsByUid(accountId, folderId, UID)
    : dataBase.checkMessageByPopUID(popUID ?? '', accountId);

/** Whether a letter is older than the account's `syncPeriod`. */
const isBeyond = ({ syncPeriod }: MailAccountProfile, date: Date | undefined): boolean =>
  Boolean(syncPeriod && date && date.getTime() < Date.now() - syncPeriod * 1000);
