import type { PkiItem } from '../../types/pkiItem';
import { CertificateCategoryIcon } from '../certificateViews/CertificateCategoryIcon';

interface CertificateSignProps {
  readonly category?: string;
  readonly status: PkiItem['status'];
  readonly isUnproven?: boolean;
  /** The status in words, for the tooltip and for screen readers. */
  readonly verdict: string;
}

/** Icon at the start of a table row, with its verdict as a tooltip. */
export const CertificateRowIcon = ({ category, status, isUnproven, verdict }: CertificateSignProps) => (
  <span role="img" aria-label={verdict} data-tip={verdict} style={{ display: 'flex' }}>
    <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} />
  </span>
);
