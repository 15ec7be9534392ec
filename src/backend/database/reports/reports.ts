import { getEmail } from '../../../shared/mail/addresses';
import type { ErrorMsg } from '../../../types/errors';
import type { PreviewRow } from '../../../types/messagePreview';
import type { ReportInfo } from '../../../types/reportInfo';
import { failure } from '../../failure';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';

/**
 * Reports are delivery and read receipts for sent letters. A report may be stored before the letter itself, so it gets a row in
 * `ReportsInfo`, and is added to the letter's lists of recipients once both are stored.
 */

type Lists = Pick<PreviewRow, 'recipientsOfDeliveryReport' | 'recipientsOfReadReport'>;

/** Stores a report, once for each recipient. */
export function addReportInfo(store: Store, reportInfo: ReportInfo): void {
  const { previewId, targetMessageId, reportDate, deliveryRecipient, readRecipient } = reportInfo;
  const column = deliveryRecipient ? 'deliveryRecipient' : 'readRecipient';
  const recipient = deliveryRecipient || readRecipient;
  if (!recipient) throw new Error('Add report info error: delivery or read recipient is not specified!');
  store.transaction(() => {
    const query = `SELECT 1 FROM ReportsInfo WHERE previewId = ? AND targetMessageId = ? AND ${column} = ?`;
    if (hasRow(store, query, previewId, targetMessageId, recipient)) return;
    const row = { previewId, targetMessageId, reportDate, deliveryRecipient: '', readRecipient: '' };
    insertRow(store, 'ReportsInfo', { ...row, [column]: recipient });
  });
}

export const getRportsInfos = (store: Store, messageId: string): ReportInfo[] =>
  store.rows(
    'SELECT * FROM ReportsInfo INDEXED BY report_info_by_msg_id WHERE targetMessageId = ? ORDER BY rowid',
    messageId,
  );

const addressOf = (recipient: string | null | undefined): string => getEmail(recipient ?? '').toLowerCase();
const entryFor = (recipient: string | null | undefined, reportDate: string): string =>
  `<${addressOf(recipient)}>:${reportDate}`;

/** Returns the list with the recipient added, or undefined if the recipient is already in it. */
function withRecipient(
  list: string | null,
  recipient: string | null | undefined,
  reportDate: string,
): string | undefined {
  const address = addressOf(recipient);
  if (!address || list?.includes(`<${address}>:`)) return undefined;
  return [list, entryFor(recipient, reportDate)].filter(Boolean).join('; ');
}

/** Returns the folder id of the letter that a report is about, if that letter is stored. */
export const getFolderOfReported = (
  store: Store,
  accountId: number,
  targetMessageId: string,
): number | undefined =>
  store.row<Pick<PreviewRow, 'folderId'>>(
    'SELECT folderId FROM Preview WHERE messageId = ? AND accountId = ? ORDER BY id LIMIT 1',
    targetMessageId,
    accountId,
  )?.folderId;

/** Adds a new report to the letter that it is about, if that letter is stored. Returns the errors. */
export function applyNewReportForMessage(store: Store, accountId: number, report: ReportInfo): ErrorMsg[] {
  const { targetMessageId, reportDate } = report;
  let id: number | undefined;
  try {
    store.transaction(() => {
      const target = store.row<Lists & Pick<PreviewRow, 'id'>>(
        `SELECT id, recipientsOfDeliveryReport, recipientsOfReadReport FROM Preview
         WHERE messageId = ? AND accountId = ? ORDER BY id LIMIT 1`,
        targetMessageId,
        accountId,
      );
      if (!target) return;
      id = target.id;
      const delivery = withRecipient(target.recipientsOfDeliveryReport, report.deliveryRecipient, reportDate);
      const read = withRecipient(target.recipientsOfReadReport, report.readRecipient, reportDate);
      if (delivery === undefined && read === undefined) return;
      store.run(
        `UPDATE Preview SET
           recipientsOfDeliveryReport = coalesce(@delivery, recipientsOfDeliveryReport),
           enableDeliveryReport = CASE WHEN @delivery IS NULL THEN enableDeliveryReport ELSE 1 END,
           recipientsOfReadReport = coalesce(@read, recipientsOfReadReport)
         WHERE id = @id`,
        { id, delivery, read },
      );
    });
    return [];
  } catch {
    return [
      failure({
        title: `ошибка при обновлении статуса письма messageId=${targetMessageId}`,
        text: `Error while update table Preview messageId=${targetMessageId}, WHERE id='${id ?? ''}'`,
      }),
    ];
  }
}

/** Adds earlier reports to a letter that has just been stored. */
export function applyReportInfosForNewMessage(store: Store, messageId: string, folderId: number): void {
  if (!messageId) return;
  store.transaction(() => {
    const infos = getRportsInfos(store, messageId);
    const listOf = (field: 'deliveryRecipient' | 'readRecipient') =>
      infos
        .filter((info) => info[field])
        .map((info) => entryFor(info[field], info.reportDate))
        .join('; ');
    // Most letters have no reports. The last condition avoids rewriting their rows.
    store.run(
      `UPDATE Preview INDEXED BY preview_by_messageid
       SET recipientsOfDeliveryReport = @delivery, recipientsOfReadReport = @read
       WHERE messageId = @messageId AND folderId = @folderId
         AND (coalesce(recipientsOfDeliveryReport, '') <> @delivery
           OR coalesce(recipientsOfReadReport, '') <> @read)`,
      { messageId, folderId, delivery: listOf('deliveryRecipient'), read: listOf('readRecipient') },
    );
  });
}

const isAddressedTo = (accountId: string): string =>
  `EXISTS (SELECT 1 FROM MailAccount WHERE id = ${accountId}
     AND instr(lower(Preview."to" || ' ' || coalesce(Preview.cc, '')), lower(email)) > 0)`;

/**
 * Marks the read receipt for a letter as sent, so that the window no longer offers to send it. If the account is a recipient (To,
 * Cc), copies in other accounts are marked too, unless these are recipients themselves and send their own receipts.
 */
export function markReadReceiptSent(store: Store, accountId: number, messageId: string): void {
  store.run(
    `UPDATE Preview SET sendReadReceipt = 0 WHERE messageId = @messageId
     AND (accountId = @accountId OR ${isAddressedTo('@accountId')} AND NOT ${isAddressedTo('Preview.accountId')})`,
    { accountId, messageId },
  );
}
