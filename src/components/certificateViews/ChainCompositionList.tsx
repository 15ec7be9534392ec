/*
 * Lists the certificates of a chain from top to bottom in the order in which they arrive. A reason
 * is printed only where `status` is exactly `false`, so a member with an undefined status gets an
 * icon but no reason. As long as the chain is undefined, the default empty array leaves the title
 * without rows.
 */
import { styled } from '@mui/material/styles';
import type { PkiItem } from '../../types/pkiItem';
import { EllipsisText } from '../common/text/EllipsisText';
import { PanelSection } from '../common/panels/PanelSection';
import { CertificateCategoryIcon } from './CertificateCategoryIcon';

/**
 * The connecting line depends on the icon size of 20: `left: 10` is the middle of the icon, and
 * `top: 26` starts 6 below it. It ends 4 above the next row, because the padding of 16 belongs to
 * the item.
 */
const List = styled('ol')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  listStyle: 'none',
  margin: 0,
  padding: 0,
  '& li': { position: 'relative', display: 'flex', alignItems: 'flex-start', gap: 12, paddingBottom: 16 },
  '& li:last-child': { paddingBottom: 0 },
  // Line from this icon to the next one.
  '& li:not(:last-child)::before': {
    content: '""',
    position: 'absolute',
    left: 10,
    top: 26,
    bottom: 4,
    borderLeft: `1px solid ${look.line.field}`,
  },
  '& .texts': { minWidth: 0 },
  '& .issuer, & .reason': { ...typography.caption, color: palette.text.secondary },
}));

/** The members of a chain in the given order, each with its issuer. */
export const ChainCompositionList = ({ certChain = [] }: { readonly certChain?: readonly PkiItem[] }) => (
  <PanelSection title="Состав цепочки сертификации">
    <List>
      {certChain.map(
        ({ hash, category, status, isUnproven, reason, subjectFriendlyName, issuerFriendlyName }) => (
          <li key={hash}>
            <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} size={20} />
            <span className="texts">
              <EllipsisText>{subjectFriendlyName}</EllipsisText>
              <EllipsisText className="issuer">{issuerFriendlyName}</EllipsisText>
              {status === false && <span className="reason">{reason}</span>}
            </span>
          </li>
        ),
      )}
    </List>
  </PanelSection>
);
