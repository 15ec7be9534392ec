import { withStatusOrImportHint } from '../../store/certificates/withCurrentStatus';
import { useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateLines } from '../certificateViews/CertificateLines';

/** Card for a chosen certificate, for narrow panels. */
export const CertificateCard = ({ certificate }: { readonly certificate: PkiItem }) => (
  <CertificateLines
    isInCard
    certificate={useAppSelector((state) => withStatusOrImportHint(state, certificate))}
  />
);
