import type { AppThunk } from '../../store/state';
import { requestMain } from '../../store/requests/requestMain';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import { composeReport } from './composeReport';
import type { ReportDocumentProps } from './report/reportContents';

/** Composes a report and shows it as it will be printed. What goes wrong is told in the tab that asked. */
export const printReport = (route: string, contents: ReportDocumentProps): AppThunk<Promise<void>> =>
  withFailureNotice(route, async () => {
    const bytes = await composeReport(contents);
    if (contents.selectedMessage) await requestMain('printMailSign', bytes);
    else await requestMain('printDocument', { arrayBuffer: bytes });
  });
