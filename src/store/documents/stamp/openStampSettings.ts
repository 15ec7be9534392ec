/*
 * Opens the stamp settings of one route with two dispatches in a row: the first picks the
 * "certification" area, the second shows the settings panel.
 */
import { documentsActions } from '../documentsSlice';
import type { AppThunk } from '../../state';

export const openStampSettings =
  (fullRoute: string): AppThunk =>
  (dispatch) => {
    const { changePdfViewerParameters, changeOpenSettingsPanel } = documentsActions;
    dispatch(changePdfViewerParameters({ fullRoute, params: { pdfSettingsAreaType: 'certification' } }));
    dispatch(changeOpenSettingsPanel({ fullRoute, params: { showPdfMarkedAreaSettings: true } }));
  };
