import type { AppThunk } from '../../store/state';
import { requestMain } from '../../store/requests/requestMain';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import { composeReport } from './composeReport';
import type { ReportDocumentProps } from './report/reportContents';

/** Creates a report and shows its print preview. Errors are shown in the tab `route`. */
export const printReport = (route: string, contents: ReportDocumentProps): AppThunk<Promise<void>> =>
  withFailureNotice(route, async () => {
    const bytes = await composeReport(contents);
    if (contents.selectedMessage) await requestMain('printMailSign', bytes);
    else await requestMain('printDocument', { arrayBuffer: bytes });
  });
