/*
 * Shows chosen certificates as a compact row of icons and owner names, followed by a count of
 * those left out. Each name looks up its own certificate in the store, so a status change there
 * can recolour it.
 */
import { styled } from '@mui/material/styles';
import { withStatusOrImportHint } from '../../../store/certificates/withCurrentStatus';
import { useAppSelector } from '../../../store/state';
import type { PkiItem } from '../../../types/pkiItem';
import { CertificateCategoryIcon } from '../../certificateViews/CertificateCategoryIcon';
import { OwnerName } from '../../certificateViews/OwnerName';
import { EllipsisText } from '../../common/text/EllipsisText';

/**
 * With 5 certificates, 3 names and "Еще 2" appear; with exactly 3, there is no count.
 */
const SHOWN = 3;

/**
 * Names may shrink to an ellipsis because of the zero minimum width, while the count keeps its
 * full width.
 */
const Names = styled('span')(({ theme: { palette } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 24,
  minWidth: 0,
  '& > span': { display: 'flex', alignItems: 'center', gap: 8, minWidth: 0 },
  '& > .broken': { color: palette.error.main },
  '& > .more': { flexShrink: 0 },
}));

/** Owners of the first certificates in one line, and how many others there are. */
export const CertificateNames = ({ certificates }: { readonly certificates: readonly PkiItem[] }) => (
  <Names>
    {certificates.slice(0, SHOWN).map((certificate) => (
      <CertificateName key={certificate.hash ?? certificate.id} certificate={certificate} />
    ))}
    {certificates.length > SHOWN && <span className="more">Еще {certificates.length - SHOWN}</span>}
  </Names>
);

/**
 * A component of its own because hooks may not run in a loop whose length changes with the list.
 */
function CertificateName({ certificate }: { readonly certificate: PkiItem }) {
  const known = useAppSelector((state) => withStatusOrImportHint(state, certificate));
  const { category, status, isUnproven } = known;
  return (
    <span className={status === false ? 'broken' : undefined}>
      <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} size={20} />
      <EllipsisText>
        <OwnerName certificate={known} />
      </EllipsisText>
    </span>
  );
}
