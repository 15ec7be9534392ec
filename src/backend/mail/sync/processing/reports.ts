import { beginningOf, wholeOf } from '../../../../../platform/mail/mime/LetterSource';
import { bareMessageId, messageIdOf } from '../../../../../platform/mail/mime/messageId';
import type { ReadMessage } from '../../../../../platform/mail/mime/readMessage';
import { FolderFlag } from '../../../../constants';
import type { ErrorMsg } from '../../../../types/errors';
import type { ReportInfo } from '../../../../types/reportInfo';
import { failure } from '../../../failure';
import { dataBase } from '../../../singletons';
import { scheduleFolderRefresh } from '../notify/folderRefresh';

/** What a report says of one recipient. */
export type Confirmation = Omit<ReportInfo, 'previewId'>;

export interface Report {
  /** None when the letter has not arrived, or was not read. */
  readonly confirmations: readonly Confirmation[];
  /** A recipient will never get the letter. Its sender has to see that, also when he hides reports. */
  readonly isFailure: boolean;
}

/** What this program's notices are called, which say nothing else of themselves. */
const OWN_NOTICE = 'Уведомление о прочтении';

/** What a letter tells that is a report on a sent one; undefined for all other letters. */
export async function readReport(letter: ReadMessage): Promise<Report | undefined> {
  const { header } = letter;
  const type = header.extraHeaderValueForName('Content-Type');
  const reportDate = (header.date ?? new Date()).toUTCString();
  // An answer to a notice is a letter like any other.
  if (/report-type="?disposition-notification/i.test(type) || header.subject.trim() === OWN_NOTICE) {
    const notice = await partOf(letter, /^message\/(global-)?disposition-notification/i);
    const isFailure = false;
    if (/;\s*(deleted|denied|failed)/i.test(fieldOf(notice, 'Disposition')))
      return { confirmations: [], isFailure };
    const targetMessageId = header.inReplyTo[0] ?? originalId(notice);
    // Other programs than this one rarely say where to reply.
    const readRecipient = targetMessageId && (header.replyTo[0] ?? (header.from || recipientIn(notice)));
    return { confirmations: [{ targetMessageId, reportDate, readRecipient }], isFailure };
  }
  if (!/report-type="?delivery-status/i.test(type)) return undefined;
  const sent = await partOf(letter, /^(text\/rfc822-headers|message\/(rfc822|global(-headers)?)$)/i);
  const status = await partOf(letter, /^message\/(global-)?delivery-status/i);
  // Not all programs send the header of the letter back.
  const targetMessageId =
    messageIdOf(Buffer.from(sent.split(/\r?\n\r?\n/, 1)[0]!)) ||
    originalId(status) ||
    (header.inReplyTo[0] ?? '');
  const confirmations = deliveredTo(status).map((recipient) => ({
    targetMessageId,
    reportDate,
    deliveryRecipient: targetMessageId && recipient,
  }));
  return { confirmations, isFailure: recipientGroups(status).some((group) => outcomeOf(group) === 'failed') };
}

/** In bytes: all that a report has to say stands before that. */
const MAX_REPORT = 1 << 18;

async function partOf({ attachments }: ReadMessage, type: RegExp): Promise<string> {
  const part = attachments.findLast(({ mimeType }) => type.test(mimeType));
  return part ? (await beginningOf(await wholeOf(part), MAX_REPORT)).toString() : '';
}

const fieldOf = (text: string, name: string): string =>
  new RegExp(`^${name}:[ \\t]*(.*)$`, 'im').exec(text)?.[1]?.trim() ?? '';

const originalId = (report: string): string => bareMessageId(fieldOf(report, 'Original-Message-ID'));

/** RFC 3464 and 8098: "rfc822; anna@office.ru". Many programs name only the one whom they have reached in the end. */
const recipientIn = (report: string): string =>
  (fieldOf(report, 'Original-Recipient') || fieldOf(report, 'Final-Recipient')).replace(/^[^;]*;\s*/, '');

/** First digit of the status code (RFC 3463), for reports without `Action`. */
const OUTCOMES: Readonly<Record<string, string>> = { 2: 'delivered', 4: 'delayed', 5: 'failed' };

/** "failed", "delayed", "delivered" and so on; empty if the report says neither. */
const outcomeOf = (group: string): string =>
  /^\w*/.exec(fieldOf(group, 'Action').toLowerCase())![0] ||
  (OUTCOMES[fieldOf(group, 'Status')[0] ?? ''] ?? '');

/** A delivery status (RFC 3464) has one group of fields for each recipient. */
const recipientGroups = (status: string): string[] =>
  status.split(/\r?\n\r?\n/).filter((group) => outcomeOf(group) || recipientIn(group));

/** The recipients that the letter has reached; an empty text for one without a name. */
function deliveredTo(status: string): string[] {
  const groups = recipientGroups(status);
  if (groups.length === 0) return [''];
  return groups.filter((group) => !['failed', 'delayed'].includes(outcomeOf(group))).map(recipientIn);
}

/** Another computer has told a sender that his letter was read: nobody here is asked about that any more. */
export function takeOwnNotice(
  accountId: number,
  { previewId, targetMessageId, readRecipient }: ReportInfo,
): void {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  const isSent = folderId && dataBase.getFolderFlags(folderId) & FolderFlag.FolderFlagSentMail;
  if (isSent && readRecipient) dataBase.readReceiptWasSent(accountId, targetMessageId);
}

/** Stores what a report says and notes it with the letter that it is about. Gives the failures. */
export function processReport(accountId: number, reportInfo: ReportInfo): readonly ErrorMsg[] {
  try {
    dataBase.addReportInfo(reportInfo);
    const failures = dataBase.applyNewReportForMessage(accountId, reportInfo);
    takeOwnNotice(accountId, reportInfo);
    const folderId = dataBase.getFolderOfReported(accountId, reportInfo.targetMessageId);
    if (folderId) scheduleFolderRefresh(accountId, folderId);
    return failures;
  } catch (error) {
    const title = `Ошибка сохранения отчёта собщения messageId=${reportInfo.targetMessageId}`;
    return [failure({ title, text: `${title}: ${String(error)}` })];
  }
}
