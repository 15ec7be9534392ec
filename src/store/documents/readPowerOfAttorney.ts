import type { DocumentFileEntry } from '../../types/documents';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { routeFamily } from '../user/routes';
import { documentsActions } from './documentsSlice';

/**
 * Finds out whether a listed XML file is a power of attorney, and puts what it says onto its row. Most are none: what stands
 * against it is left to the journal.
 */
export const readPowerOfAttorney =
  (route: string, { id, path }: DocumentFileEntry): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const found = await requestMain('getMCHDFileProps', { pathToMCHD: path }).catch(() => undefined);
    const read = found?.data?.[0];
    const parsed = (text?: string) => text && (JSON.parse(text) as object);
    const xsdObject = parsed(read?.xsdObject);
    dispatch(
      documentsActions.updateMCHDInfo({
        routeName: routeFamily(route),
        fullRoute: route,
        fileId: id,
        data:
          read && xsdObject
            ? {
                fileInfo: { ...read.fileInfo, id: read.fileInfo.path },
                xmlObject: parsed(read.xmlObject) || undefined,
                xsdObject,
              }
            : null,
      }),
    );
  };
