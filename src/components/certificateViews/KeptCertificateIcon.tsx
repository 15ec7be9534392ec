import { withStatusOrImportHint } from '../../store/certificates/withCurrentStatus';
import { useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateCategoryIcon } from './CertificateCategoryIcon';

/** Small icon for a certificate that is stored in a contact, with its current status. */
export function KeptCertificateIcon({ certificate }: { readonly certificate: PkiItem }) {
  const { category, status, isUnproven } = useAppSelector((state) =>
    withStatusOrImportHint(state, certificate),
  );
  return <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} size={20} />;
}
