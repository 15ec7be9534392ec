import type { PkiItem } from '../../types/pkiItem';
import type { AppThunk } from '../state';
import { userActions } from '../user/userSlice';
import { certificatesActions } from './certificatesSlice';

/** Shows the details of a certificate over what the tab of `route` shows, with the chain from its root down to it. */
export const openCertificateInfo =
  (route: string, certificate: PkiItem): AppThunk =>
  (dispatch) => {
    const { hash } = certificate;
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
