import { asKeptNow } from '../../store/certificates/withCurrentStatus';
import { useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateCategoryIcon } from './CertificateCategoryIcon';

/** The small sign of a certificate that a contact keeps, with what is known of it now. */
export function KeptCertificateIcon({ certificate }: { readonly certificate: PkiItem }) {
  const { category, status, isUnproven } = useAppSelector((state) => asKeptNow(state, certificate));
  return <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} size={20} />;
}
