import type { DocumentFileEntry } from '../../types/documents';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { routeFamily } from '../user/routes';
import { documentsActions } from './documentsSlice';
import { parseAttorney } from './powerOfAttorney';

/**
 * Stores the content of an XML file in its row if it is a power of attorney. Errors are only logged, because most XML files are
 * something else.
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
