/*
 * Checks how delivery and read reports reach the letter whose Message-ID they name. A report
 * letter is saved before each test, and `receive` stores a report, then applies it. In one test
 * the sent letter is there first; in the other it is saved after the reports, which are then
 * applied to it in a separate call.
 */
import { beforeEach, expect, it } from 'vitest';
import type { ReportInfo } from '../../../types/reportInfo';
import { eachMailStore } from '../eachMailStore.fixture';
import { addAccount } from '../mailStore.fixture';

const store = eachMailStore();
let previewId: number;
beforeEach(async () => {
  previewId = await store.save({ isReport: 1 });
});

const reportDate = 'Tue, 05 Mar 2024 10:00:00 GMT';
const aReport = (report: Partial<ReportInfo>) => ({
  previewId,
  targetMessageId: 'sent',
  reportDate,
  ...report,
});
function receive(report: Partial<ReportInfo>, accountId = store.accountId): void {
  store.dataBase.addReportInfo(aReport(report));
  expect(store.dataBase.applyNewReportForMessage(accountId, aReport(report))).toEqual([]);
}
const listsOf = (id: number) => {
  const letter = store.dataBase.getPreviewById(id)!;
  return [letter.recipientsOfDeliveryReport, letter.recipientsOfReadReport, letter.enableDeliveryReport];
};

it('adds each recipient once to the letter that the reports are about', async () => {
  const sent = await store.save({ messageId: 'sent' });
  const elsewhere = addAccount(store.dataBase, 'olga@b.ru');
  // It has the same Message-ID, but the reports are applied for the first account, so this letter
  // must stay unchanged.
  const copy = await store.save({
    messageId: 'sent',
    accountId: elsewhere.accountId,
    folderId: elsewhere.folders.INBOX,
  });
  for (const deliveryRecipient of ['joann@x.ru', 'Анна <ANN@x.ru>', 'ann@x.ru', 'joann@x.ru'])
    receive({ deliveryRecipient });
  receive({ readRecipient: 'ann@x.ru' });
  const delivered = `<joann@x.ru>:${reportDate}; <ann@x.ru>:${reportDate}`;
  expect(listsOf(sent)).toEqual([delivered, `<ann@x.ru>:${reportDate}`, 1]);
  expect(listsOf(copy)).toEqual([null, null, null]);
  // Five reports were passed in, one of them an exact repeat.
  expect(store.dataBase.getRportsInfos('sent')).toHaveLength(4);
  expect(() => store.dataBase.addReportInfo(aReport({ readRecipient: '' }))).toThrow('not specified');
});

it('keeps a report until its letter comes', async () => {
  receive({ deliveryRecipient: 'a@x' });
  receive({ readRecipient: 'b@x' });
  const sent = await store.save({ messageId: 'sent' });
  store.dataBase.applyReportInfosForNewMessage('sent', store.folders.INBOX);
  expect(listsOf(sent)).toEqual([`<a@x>:${reportDate}`, `<b@x>:${reportDate}`, null]);
  expect(listsOf(previewId)).toEqual([null, null, null]);
});
