import { composeInWorker } from './composeInWorker';
import type { ReportDocumentProps } from './report/reportContents';

/** Composes a report on A4 pages; gives the bytes of a PDF document. */
export const composeReport = (report: ReportDocumentProps): Promise<Uint8Array> =>
  composeInWorker({ report });
