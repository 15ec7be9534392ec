import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { ErrorMsg } from '../../types/errors';
import { composeInWorker } from './composeInWorker';
import type { ReportDocumentProps } from './report/reportContents';

/** 5000 entries take 800 pages and 1 GB of memory. Several times as many would crash the window. */
const MOST_ENTRIES = 5000;

/** Creates a report with A4 pages, and returns the bytes of the PDF document. */
export async function composeReport(report: ReportDocumentProps): Promise<Uint8Array> {
  const count = report.sortedEntries?.length ?? 0;
  if (count > MOST_ENTRIES) {
    throw [
      {
        title: `Выбрано событий: ${count}. Напечатать можно не больше ${MOST_ENTRIES}`,
        service: SECTION.journal,
        operation: 'Печать',
        timestamp: timestampOf(),
      } satisfies ErrorMsg,
    ];
  }
  return composeInWorker({ report });
}
