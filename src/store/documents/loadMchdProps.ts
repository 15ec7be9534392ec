import type { DocumentFileEntry } from '../../types/documents';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { routeFamily } from '../user/routes';
import { documentsActions } from './documentsSlice';
import { parseAttorney } from './powerOfAttorney';

/**
 * Finds out whether a listed XML file is a power of attorney, and puts what it says onto its row. Most are none: what stands
 * against it is left to the journal.
 */
export const loadMchdProps =
  (route: string, { id, path }: DocumentFileEntry): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const found = await requestMain('getMCHDFileProps', { pathToMCHD: path }).catch(() => undefined);
    const attorney = found?.data?.map(parseAttorney)[0];
    dispatch(
      documentsActions.updateMCHDInfo({
        routeName: routeFamily(route),
        fullRoute: route,
        fileId: id,
        data: attorney?.xsdObject ? attorney : null,
      }),
    );
  };
