import { isSameInStore } from '../../shared/certificates/certificateLists';
import { haveSameJson } from '../../shared/haveSameJson';
import { readableNames } from '../../shared/text/readableNames';
import type { PkiItem } from '../../types/pkiItem';
import type { TrustedServiceRecord } from '../../types/trustedService';
import { unwrapResult } from '../requests/unwrapResult';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { fullRoute, tabKey } from '../user/routes';
import { selectErrorRoute } from '../user/selectors';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { userActions } from '../user/userSlice';
import { webApiActions } from './webApiSlice';

/** Returns "torgi.example:8443" for "https://torgi.example:8443". */
const withoutScheme = (origin: string): string => origin.replace(/^https?:\/\//, '').trim();

/** Returns the name of a web service as the user sees it. */
export const nameOfService = (origin: string): string => readableNames(withoutScheme(origin));

const routeOf = (origin: string): string =>
  fullRoute('/trustedServiceSettings/:index', withoutScheme(origin));

export const loadTrustedServices = (): AppThunk<Promise<void>> =>
  withFailureNotice('global', async (dispatch) => {
    // The result is false if the services could not be read. The main process reports that error itself.
    const services = await requestMain('getTrustedServices');
    if (services) dispatch(webApiActions.saveTrustedServices(services));
  });

/** Opens the settings of a web service. If they are already open, shows that tab with the user's changes. */
export const editTrustedService =
  (service: TrustedServiceRecord): AppThunk =>
  (dispatch, getState) => {
    const route = routeOf(service.name);
    if (!getState().user.userTabs.some((tab) => tab.route === route)) {
      dispatch(webApiActions.beginServiceDraft({ key: tabKey(route), service }));
    }
    const parentRoute = selectErrorRoute(getState());
    dispatch(userActions.createNewTab({ route, label: nameOfService(service.name), parentRoute }));
  };

/**
 * Saves only the settings that differ from `begun`, their state when the tab was opened, because others may have been changed
 * elsewhere. Returns false if saving fails.
 */
export const saveEditedService =
  (route: string, begun: TrustedServiceRecord): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const draft = getState().webApi.trustedServiceDrafts[tabKey(route)];
    if (!draft) return false;
    // Leave out the certificate of the service. The user may have accepted a new one while the tab was open.
    const { id, name, certificate: _, certificateX509: __, chain: ___, ...own } = draft;
    const changes = Object.entries(own).filter(
      ([field, value]) => !haveSameJson(value, begun[field as keyof TrustedServiceRecord]),
    );
    try {
      unwrapResult(await requestMain('saveTrustedService', { ...Object.fromEntries(changes), id, name }));
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return false;
    }
    await dispatch(loadTrustedServices());
    return true;
  };

/** Removes the certificates from the settings of web services that use them for signing. */
export const forgetServiceCertificates =
  (certificates: readonly PkiItem[]): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const services = (await requestMain('getTrustedServices')) || [];
    const changed = services.filter(
      ({ signCertificate }) =>
        signCertificate && certificates.some((certificate) => isSameInStore(signCertificate, certificate)),
    );
    if (changed.length === 0) return;
    for (const { id, name } of changed) {
      unwrapResult(await requestMain('saveTrustedService', { id, name, signCertificate: null }));
    }
    await dispatch(loadTrustedServices());
  };

/** Removes a web service from the allowed ones. It must ask the user for access again. */
export const removeTrustedService =
  ({ id, name }: TrustedServiceRecord): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(withFailureNotice('global', () => requestMain('removeTrustedService', { id: id!, name })));
    await dispatch(loadTrustedServices());
    // Close the settings of the service, because saving them would allow it again.
    dispatch(closeSettingsOfRemoved(name));
  };

const closeSettingsOfRemoved =
  (origin: string): AppThunk =>
  (dispatch, getState) => {
    const isStored = getState().webApi.trustedServices.some(({ name }) => name === origin);
    if (!isStored) dispatch(userActions.closeTab(routeOf(origin)));
  };
