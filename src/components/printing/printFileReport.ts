import { checkSignatures } from '../../store/documents/checkSignatures';
import type { DocumentList } from '../../store/documents/documentsState';
import { parseAttorney, settleAttorneySign } from '../../store/documents/powerOfAttorney';
import { isSigned } from '../../store/documents/signatureVerdict';
import { requestMain } from '../../store/requests/requestMain';
import type { AppThunk } from '../../store/state';
import { notifyFailure } from '../../store/user/notifyFailure';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { DocumentFileEntry, PowerOfAttorney } from '../../types/documents';
import { printReport } from './printReport';

/**
 * Files are read and checked again before each report. Since the last check, another program may have changed them, or a
 * certificate may have expired or been revoked.
 */

/** Reads a power of attorney again. If it cannot be read, shows an error and returns undefined. */
const readAnew =
  (route: string, { fileInfo: { path } }: PowerOfAttorney): AppThunk<Promise<PowerOfAttorney | undefined>> =>
  async (dispatch) => {
    const { data = [], errorMsgs } = await requestMain('getMCHDFileProps', { pathToMCHD: path });
    if (data.length === 0) dispatch(notifyFailure(route, errorMsgs));
    return data.map(parseAttorney)[0];
  };

/** Prints a report on a file: the verdict on its signatures, and the contents if it is a power of attorney. */
export const printFileReport = (route: string, file: DocumentFileEntry): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    const MCHD = file.xmlProps ? await dispatch(readAnew(route, file.xmlProps)) : undefined;
    if (file.xmlProps && !MCHD) return;
    const options = { isRepeated: true, isLastWord: true };
    const [checked = file] = isSigned(file) ? await dispatch(checkSignatures(route, [file], options)) : [];
    const selectedFile = isSigned(file) ? checked : undefined;
    await dispatch(printReport(route, { selectedFile, MCHDParams: MCHD && { MCHD } }));
  });

/** Prints a power of attorney with the principal's signatures, which are in separate files. */
export const printAttorney = (
  route: string,
  attorney: PowerOfAttorney,
  chosenSigns: DocumentList,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    const MCHD = await dispatch(readAnew(route, attorney));
    if (!MCHD) return;
    const { path } = MCHD.fileInfo;
    const signs = await Promise.all(chosenSigns.map((sign) => settleAttorneySign(path, sign)));
    await dispatch(printReport(route, { MCHDParams: { MCHD, signs } }));
  });
