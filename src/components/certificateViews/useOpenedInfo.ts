import { useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';

/** Returns the certificate whose details are shown over the view of this tab, if any. */
export const useOpenedInfo = (route: string): PkiItem | undefined =>
  useAppSelector(({ user, certificate: { certToShow, clickedCert } }) =>
    user.showCertificateInfo && certToShow?.hash === clickedCert[route] ? certToShow : undefined,
  );
