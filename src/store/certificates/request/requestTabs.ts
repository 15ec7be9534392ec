import type { CertificateRequestParams } from '../../../types/certificates';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { fullRoute, tabKey } from '../../user/routes';
import { selectErrorRoute } from '../../user/selectors';
import { notifySuccess } from '../../user/notifySuccess';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { answerCommand } from '../../webApi/answers';
import { selectCommand } from '../../webApi/commandTabs';
import { requestsActions } from './requestsSlice';

export const openCertificateRequest = (): AppThunk => (dispatch, getState) => {
  const route = fullRoute(
    '/certificateRequest/:index',
    getState().certificateRequest.certificateRequestTabIndex,
  );
  const parentRoute = selectErrorRoute(getState());
  dispatch(userActions.createNewTab({ route, label: 'Запрос на сертификат', parentRoute }));
  dispatch(requestsActions.changeCertificateRequestTabIndex());
};

/**
 * Creates a certificate request or a self-signed certificate, and closes the tab. If that fails, the tab stays open. "taken"
 * means that a key container with the chosen name already exists.
 */
export const submitRequest =
  (route: string, params: CertificateRequestParams): AppThunk<Promise<'done' | 'taken' | 'failed'>> =>
  async (dispatch, getState) => {
    // Read the command now: one that arrives while the request is being created must not be answered with this request.
    const command = selectCommand(getState(), 'certificateRequest', tabKey(route));
    try {
      const { cert, errorMsgs, isContainerTaken } = await invokeBackend('certificateRequest', params);
      if (!cert && isContainerTaken) return 'taken';
      if (!cert) throw errorMsgs;
      if (command) dispatch(answerCommand(command, { cert }));
      const tab = getState().user.userTabs.find((one) => one.route === route);
      dispatch(userActions.closeTab(route));
      const place = tab?.parentRoute ?? selectErrorRoute(getState());
      dispatch(
        notifySuccess(place, {
          title: params.selfSigned
            ? 'Самоподписанный сертификат создан и установлен в “Личные сертификаты”'
            : params.CRSavePath && !errorMsgs
              ? `Запрос на сертификат создан и сохранён в папке ${params.CRSavePath}`
              : 'Запрос на сертификат создан. Он в разделе «Сертификаты», в списке «Запросы»',
          operation: 'Создание сертификата',
        }),
      );
      dispatch(notifyFailure(place, errorMsgs));
      return 'done';
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return 'failed';
    }
  };
