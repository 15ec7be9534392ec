import { beginningOf, wholeOf } from '../../../../../platform/mail/mime/LetterSource';
import { bareMessageId, messageIdOf } from '../../../../../platform/mail/mime/messageId';
import type { ReadMessage } from '../../../../../platform/mail/mime/readMessage';
import { FolderFlag } from '../../../../constants';
import type { ErrorMsg } from '../../../../types/errors';
import type { ReportInfo } from '../../../../types/reportInfo';
import { failure } from '../../../failure';
import { dataBase } from '../../../singletons';
import { scheduleFolderRefresh } from '../notify/folderRefresh';

/** What a delivery report or read receipt says about one recipient. */
export type Confirmation = Omit<ReportInfo, 'previewId'>;

export interface Report {
  /** Empty if the report confirms neither delivery nor reading. */
  readonly confirmations: readonly Confirmation[];
  /** Whether delivery to a recipient has failed for good. Such a report is shown even if the user hides reports. */
  readonly isFailure: boolean;
}

/** Subject of the read receipts that this program sends. Only the subject identifies them, as they have no `report-type`. */
const OWN_NOTICE = 'Уведомление о прочтении';

/** Reads a delivery report or read receipt. Returns undefined for all other letters. */
export async function readReport(letter: ReadMessage): Promise<Report | undefined> {
  const { header } = letter;
  const type = header.extraHeaderValueForName('Content-Type');
  const reportDate = (header.date ?? new Date()).toUTCString();
  // The subject must match completely, because a reply to a read receipt is an ordinary letter.
  if (/report-type="?disposition-notification/i.test(type) || header.subject.trim() === OWN_NOTICE) {
    const notice = await partOf(letter, /^message\/(global-)?disposition-notification/i);
    const isFailure = false;
    if (/;\s*(deleted|denied|failed)/i.test(fieldOf(notice, 'Disposition')))
      return { confirmations: [], isFailure };
    const targetMessageId = header.inReplyTo[0] ?? originalId(notice);
    // Read receipts from other programs rarely have a Reply-To header, so the sender counts then.
    const readRecipient = targetMessageId && (header.replyTo[0] ?? (header.from || recipientIn(notice)));
    return { confirmations: [{ targetMessageId, reportDate, readRecipient }], isFailure };
  }
  if (!/report-type="?delivery-status/i.test(type)) return undefined;
  const sent = await partOf(letter, /^(text\/rfc822-headers|message\/(rfc822|global(-headers)?)$)/i);
  const status = await partOf(letter, /^message\/(global-)?delivery-status/i);
  // Not all reports contain the header of the original letter, so try other fields too.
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

/** In bytes. The fields of a report are all within this size. */
const MAX_REPORT = 1 << 18;

async function partOf({ attachments }: ReadMessage, type: RegExp): Promise<string> {
  const part = attachments.findLast(({ mimeType }) => type.test(mimeType));
  return part ? (await beginningOf(await wholeOf(part), MAX_REPORT)).toString() : '';
}

const fieldOf = (text: string, name: string): string =>
  new RegExp(`^${name}:[ \\t]*(.*)$`, 'im').exec(text)?.[1]?.trim() ?? '';

const originalId = (report: string): string => bareMessageId(fieldOf(report, 'Original-Message-ID'));

/**
 * Returns the address from a field such as "rfc822; anna@office.ru" (RFC 3464, 8098). Many programs send only `Final-Recipient`.
 */
const recipientIn = (report: string): string =>
  (fieldOf(report, 'Original-Recipient') || fieldOf(report, 'Final-Recipient')).replace(/^[^;]*;\s*/, '');

/** First digit of the status code (RFC 3463), for reports without `Action`. */
const OUTCOMES: Readonly<Record<string, string>> = { 2: 'delivered', 4: 'delayed', 5: 'failed' };

/** "failed", "delayed", "delivered" and so on; empty if the report has neither `Action` nor `Status`. */
const outcomeOf = (group: string): string =>
  /^\w*/.exec(fieldOf(group, 'Action').toLowerCase())![0] ||
  (OUTCOMES[fieldOf(group, 'Status')[0] ?? ''] ?? '');

/** A delivery status (RFC 3464) has one group of fields for each recipient. */
const recipientGroups = (status: string): string[] =>
  status.split(/\r?\n\r?\n/).filter((group) => outcomeOf(group) || recipientIn(group));

/** Returns the recipients who got the letter, with an empty string for one that the report does not name. */
function deliveredTo(status: string): string[] {
  const groups = recipientGroups(status);
  if (groups.length === 0) return [''];
  return groups.filter((group) => !['failed', 'delayed'].includes(outcomeOf(group))).map(recipientIn);
}

/** Stops offering to send a read receipt if the user has sent it from another computer. */
export function applyOwnReadReceipt(
  accountId: number,
  { previewId, targetMessageId, readRecipient }: ReportInfo,
): void {
  const folderId = dataBase.getMessagePreviewInfoById(previewId)?.folderId;
  const isSent = folderId && dataBase.getFolderFlags(folderId) & FolderFlag.FolderFlagSentMail;
  if (isSent && readRecipient) dataBase.markReadReceiptSent(accountId, targetMessageId);
}

/** Stores a delivery report or read receipt and updates the letter that it is about. Returns the errors. */
export function processReport(accountId: number, reportInfo: ReportInfo): readonly ErrorMsg[] {
  try {
    dataBase.addReportInfo(reportInfo);
    const failures = dataBase.applyNewReportForMessage(accountId, reportInfo);
    applyOwnReadReceipt(accountId, reportInfo);
    const folderId = dataBase.getFolderOfReported(accountId, reportInfo.targetMessageId);
    if (folderId) scheduleFolderRefresh(accountId, folderId);
    return failures;
  } catch (error) {
    const title = `Ошибка сохранения отчёта собщения messageId=${reportInfo.targetMessageId}`;
    return [failure({ title, text: `${title}: ${String(error)}` })];
  }
}
