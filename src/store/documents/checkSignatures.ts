import type { DocumentFileEntry } from '../../types/documents';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { routeFamily } from '../user/routes';
import { tellFailure } from '../user/tellFailure';
import { documentsActions } from './documentsSlice';
import { canBeChecked } from './signatureVerdict';

/** Has the signatures of a listed file checked, and puts what comes out onto its row. Nothing happens to other files. */
export const checkSignatures =
  (route: string, file: DocumentFileEntry): AppThunk<Promise<void>> =>
  async (dispatch) => {
    if (!canBeChecked(file)) return;
    const save = (data: Parameters<typeof documentsActions.updateFileInfo>[0]['data']) =>
      dispatch(
        documentsActions.updateFileInfo({
          routeName: routeFamily(route),
          fullRoute: route,
          fileId: file.id,
          data,
        }),
      );
    try {
      const { data, errorMsgs } = await requestMain('getSignProps', { filepath: file.path });
      save(data?.length ? data : [{ verifyError: true }]);
      dispatch(tellFailure(route, errorMsgs));
    } catch (error) {
      save([{ verifyError: true }]);
      dispatch(tellFailure(route, error));
    }
  };
