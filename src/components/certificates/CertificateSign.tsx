import type { PkiItem } from '../../types/pkiItem';
import { CertificateCategoryIcon } from '../certificateViews/CertificateCategoryIcon';

interface CertificateSignProps {
  readonly category?: string;
  readonly status: PkiItem['status'];
  readonly isUnproven?: boolean;
  /** What the picture says, in words. */
  readonly verdict: string;
}

/** The picture that begins a row of a list; its words show under the pointer. */
export const CertificateSign = ({ category, status, isUnproven, verdict }: CertificateSignProps) => (
  <span role="img" aria-label={verdict} data-tip={verdict} style={{ display: 'flex' }}>
    <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} />
  </span>
);
