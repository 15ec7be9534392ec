import { checkSignatures } from '../../store/documents/checkSignatures';
import type { AppThunk } from '../../store/state';
import { requestMain } from '../../store/requests/requestMain';
import { telling } from '../../store/user/telling';
import type { DocumentFileEntry } from '../../types/documents';
import { composeReport } from './composeReport';
import type { ReportDocumentProps } from './report/reportContents';

/** Composes a report and shows it as it will be printed. What goes wrong is told in the tab that asked. */
export const printReport = (route: string, contents: ReportDocumentProps): AppThunk<Promise<void>> =>
  telling(route, async () => {
    const bytes = await composeReport(contents);
    if (contents.selectedMessage) await requestMain('printMailSign', bytes);
    else await requestMain('printDocument', { arrayBuffer: bytes });
  });

/**
 * The report speaks of the document as it is now. Since its last check another program may have changed it, or a certificate
 * has expired or was revoked.
 */
export const printSignatureReport =
  (route: string, file: DocumentFileEntry): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const [selectedFile = file] = await dispatch(
      checkSignatures(route, [file], { isRepeated: true, isLastWord: true }),
    );
    await dispatch(printReport(route, { selectedFile }));
  };
