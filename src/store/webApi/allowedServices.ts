import { isSameInStore } from '../../shared/certificates/certificateLists';
import { isAlike } from '../../shared/isAlike';
import { readableNames } from '../../shared/text/readableNames';
import type { PkiItem } from '../../types/pkiItem';
import type { TrustedServiceRecord } from '../../types/trustedService';
import { dataOf } from '../requests/dataOf';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { fullRoute, tabKey } from '../user/routes';
import { selectErrorRoute } from '../user/selectors';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { userActions } from '../user/userSlice';
import { webApiActions } from './webApiSlice';

/** "torgi.example:8443" of "https://torgi.example:8443" */
const withoutScheme = (origin: string): string => origin.replace(/^https?:\/\//, '').trim();

/** What the user reads. */
export const nameOfService = (origin: string): string => readableNames(withoutScheme(origin));

const routeOf = (origin: string): string =>
  fullRoute('/trustedServiceSettings/:index', withoutScheme(origin));

export const loadTrustedServices = (): AppThunk<Promise<void>> =>
  withFailureNotice('global', async (dispatch) => {
    // Nothing when they could not be read: the main process has told why.
    const services = await requestMain('getTrustedServices');
    if (services) dispatch(webApiActions.saveTrustedServices(services));
  });

/** A tab that is open already is only shown: what was changed there stays. */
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
 * Stores what a tab has changed since it was `begun`: the rest may have been changed elsewhere. False when that has failed, and
 * the tab still has everything.
 */
export const saveEditedService =
  (route: string, begun: TrustedServiceRecord): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const draft = getState().webApi.trustedServiceDrafts[tabKey(route)];
    if (!draft) return false;
    // The service may have shown a new certificate meanwhile, which the user has accepted: that one stays.
    const { id, name, certificate: _, certificateX509: __, chain: ___, ...own } = draft;
    const changes = Object.entries(own).filter(
      ([field, value]) => !isAlike(value, begun[field as keyof TrustedServiceRecord]),
    );
    try {
      dataOf(await requestMain('saveTrustedService', { ...Object.fromEntries(changes), id, name }));
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return false;
    }
    await dispatch(loadTrustedServices());
    return true;
  };

/** Stored services that sign with one of the certificates are left without one. */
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
      dataOf(await requestMain('saveTrustedService', { id, name, signCertificate: null }));
    }
    await dispatch(loadTrustedServices());
  };

/** The service has to ask the user again from now on. */
export const removeTrustedService =
  ({ id, name }: TrustedServiceRecord): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await dispatch(withFailureNotice('global', () => requestMain('removeTrustedService', { id: id!, name })));
    await dispatch(loadTrustedServices());
    // Saved from an open tab it would be allowed again.
    dispatch(closeSettingsOfRemoved(name));
  };

const closeSettingsOfRemoved =
  (origin: string): AppThunk =>
  (dispatch, getState) => {
    const isStored = getState().webApi.trustedServices.some(({ name }) => name === origin);
    if (!isStored) dispatch(userActions.closeTab(routeOf(origin)));
  };
