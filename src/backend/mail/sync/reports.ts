import { beginningOf, wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { messageIdOf } from '../../../../platform/mail/mime/messageId';
import type { ReadMessage } from '../../../../platform/mail/mime/readMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { ReportInfo } from '../../../types/reportInfo';
import { failure } from '../../failure';
import { dataBase } from '../../singletons';

/** What a report says of one recipient. */
export type Confirmation = Omit<ReportInfo, 'previewId'>;

export interface Report {
  /** None when the letter has not arrived, or was not read. */
  readonly confirmations: readonly Confirmation[];
  /** A recipient will never get the letter. Its sender has to see that, also when he hides reports. */
  readonly isFailure: boolean;
}

/** What a letter tells that is a report on a sent one; undefined for all other letters. */
export async function readReport(letter: ReadMessage): Promise<Report | undefined> {
  const { header } = letter;
  const type = header.extraHeaderValueForName('Content-Type');
  const reportDate = (header.date ?? new Date()).toUTCString();
  if (
    /report-type="?disposition-notification/i.test(type) ||
    header.subject.includes('Уведомление о прочтении')
  ) {
    const disposition = fieldOf(await partOf(letter, /^message\/disposition-notification/i), 'Disposition');
    const isFailure = false;
    if (/;\s*(deleted|denied|failed)/i.test(disposition)) return { confirmations: [], isFailure };
    const [targetMessageId = ''] = header.inReplyTo;
    // Other programs than this one rarely say where to reply.
    const readRecipient = targetMessageId && (header.replyTo[0] ?? header.from);
    return { confirmations: [{ targetMessageId, reportDate, readRecipient }], isFailure };
  }
  if (!/report-type="?delivery-status/i.test(type)) return undefined;
  const sent = await partOf(letter, /^(text\/rfc822-headers|message\/rfc822)/i);
  const targetMessageId = messageIdOf(Buffer.from(sent.split(/\r?\n\r?\n/, 1)[0]!));
  const status = await partOf(letter, /^message\/delivery-status/i);
  const confirmations = deliveredTo(status).map((recipient) => ({
    targetMessageId,
    reportDate,
    deliveryRecipient: targetMessageId && recipient,
  }));
  return { confirmations, isFailure: /^Action:[ \t]*failed/im.test(status) };
}

/** Nobody writes longer ones. */
const MAX_REPORT = 1 << 18;

async function partOf({ attachments }: ReadMessage, type: RegExp): Promise<string> {
  const part = attachments.findLast(({ mimeType }) => type.test(mimeType));
  return part ? (await beginningOf(await wholeOf(part), MAX_REPORT)).toString() : '';
}

const fieldOf = (text: string, name: string): string =>
  new RegExp(`^${name}:[ \\t]*(.*)$`, 'im').exec(text)?.[1]?.trim() ?? '';

/** The recipients of a delivery status (RFC 3464) that the letter has reached; an empty text for one without a name. */
function deliveredTo(status: string): string[] {
  const recipients = status
    .split(/\r?\n\r?\n/)
    .filter((group) => fieldOf(group, 'Action') || fieldOf(group, 'Original-Recipient'));
  if (recipients.length === 0) return [''];
  return recipients
    .filter((group) => !/^(failed|delayed)/i.test(fieldOf(group, 'Action')))
    .map((group) => fieldOf(group, 'Original-Recipient').replace(/^[^;]*;\s*/, ''));
}

/** Stores what a report says and notes it with the letter that it is about. Gives the failures. */
export function processReport(accountId: number, reportInfo: ReportInfo): readonly ErrorMsg[] {
  try {
    dataBase.addReportInfo(reportInfo);
    return dataBase.applyNewReportForMessage(accountId, reportInfo);
  } catch (error) {
    const title = `Ошибка сохранения отчёта собщения messageId=${reportInfo.targetMessageId}`;
    return [failure({ title, text: `${title}: ${String(error)}` })];
  }
}
