/*
 * Opens and closes the details of one certificate by changing two slices together: one holds the
 * certificate and the hash noted for the route, the other whether the details are visible.
 */
import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { userActions } from '../user/userSlice';
import { certificatesActions } from './certificatesSlice';

/** Shows the details of a certificate, with its chain, over the content of the tab `route`. */
export const openCertificateInfo =
  (route: string, certificate: PkiItem): AppThunk =>
  (dispatch) => {
    const { hash } = certificate;
    // Without a hash nothing is noted for the route, but the details still open.
    if (hash) dispatch(certificatesActions.addClickedCert({ fullRoute: route, info: hash }));
    dispatch(certificatesActions.setCertToShow(certificate));
    dispatch(userActions.setShowCertificateInfo(true));
  };

export const closeCertificateInfo =
  (route: string): AppThunk =>
  (dispatch) => {
    dispatch(userActions.setShowCertificateInfo(false));
    dispatch(certificatesActions.setCertToShow(undefined));
    dispatch(certificatesActions.deleteClickedCert(route));
  };
