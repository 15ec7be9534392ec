import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { ErrorMsg } from '../../types/errors';
import { composeInWorker } from './composeInWorker';
import type { ReportDocumentProps } from './report/reportContents';

/** 800 pages and a gigabyte of memory; several times as much would end the window. */
const MOST_ENTRIES = 5000;

/** Composes a report on A4 pages; gives the bytes of a PDF document. */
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
