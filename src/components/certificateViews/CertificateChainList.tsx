/*
 * Draws a certificate chain as an indented tree, with the root at the top and the shown
 * certificate at the bottom. The chain arrives in the opposite order, so the component cuts off
 * what lies below the shown certificate and reverses the rest. A row's level then gives both its
 * indent and the place of its connecting line. Rows above the last one become buttons if the
 * caller passes a handler; until the chain arrives, a placeholder stands in.
 */
import Skeleton from '@mui/material/Skeleton';
import { styled } from '@mui/material/styles';
import { ChevronRight } from 'lucide-react';
import type { PkiItem } from '../../types/pkiItem';
import { EllipsisText } from '../common/text/EllipsisText';
import { PanelSection } from '../common/panels/PanelSection';
import { CertificateCategoryIcon } from './CertificateCategoryIcon';
import { notValidWord } from './verdictOf';

/**
 * The connector starts 16px left of a row's own indent. At level 1 that is 26 - 16 = 10px, under
 * the issuer's icon, which spans 8 to 28px. Change the 16 together with this step.
 */
const STEP = 26;
/**
 * A connector begins 10px above its row and is 46 / 2 + 10 = 33px high, so it ends 23px down, at
 * the middle of a row of minimum height.
 */
const ROW = 46;

const List = styled('ol')(({ theme: { look, palette, typography } }) => ({
  listStyle: 'none',
  // Aligns the icons with the heading.
  margin: '0 0 0 -8px',
  padding: 0,
  '& li': { position: 'relative' },
  // Line from the icon of the issuer down to this one.
  '& li + li::before': {
    content: '""',
    position: 'absolute',
    left: 'calc(var(--indent) - 16px)',
    top: -10,
    width: 12,
    height: ROW / 2 + 10,
    borderLeft: `1px solid ${look.line.field}`,
    borderBottom: `1px solid ${look.line.field}`,
    borderRadius: '0 0 0 3px',
  },
  '& .member': {
    ...typography.body2,
    display: 'flex',
    alignItems: 'center',
    gap: 12,
    width: 'calc(100% - var(--indent))',
    minHeight: ROW,
    marginLeft: 'var(--indent)',
    padding: '4px 16px 4px 8px',
    border: 0,
    borderRadius: look.radius.small,
    background: 'none',
    color: 'inherit',
    textAlign: 'left',
  },
  '& button.member:hover': { backgroundColor: look.row.hover, cursor: 'pointer' },
  '& .member.shown': { backgroundColor: look.row.selected },
  '& .texts': { flex: 1, minWidth: 0 },
  '& button.member > svg:last-child': { color: look.icon.quiet },
  '& .verdict': { ...typography.caption, display: 'block', color: look.status.good.textOnTint },
  '& .verdict.broken': { color: look.status.bad.textOnTint },
  '& .verdict.unknown, & .reason': { ...typography.caption, display: 'block', color: palette.text.secondary },
}));

const verdict = (certificate: PkiItem) => {
  const { status, isUnproven } = certificate;
  // Must come before the truth test below, which would show a certificate that is still being
  // checked as not valid.
  if (status === undefined) return <span className="verdict unknown">Проверяется</span>;
  return status ? (
    <span className="verdict">Действителен</span>
  ) : (
    <span className={`verdict ${isUnproven ? 'unknown' : 'broken'}`}>{notValidWord(certificate)}</span>
  );
};

/**
 * Rendered only without a chain, when there are no members, so it is the sole item and gets no
 * connector.
 */
const Waiting = () => (
  <li className="member">
    <Skeleton variant="rectangular" width={20} height={20} />
    <Skeleton variant="rectangular" width="60%" height={12} />
  </li>
);

interface CertificateChainListProps {
  /** From the certificate itself to its root; undefined while it is loading. */
  readonly chain: readonly PkiItem[] | undefined;
  /**
   * Thumbprint of the certificate whose details are shown; by default, the first one of `chain`. The list contains only this
   * certificate and its issuers.
   */
  readonly shown?: string;
  /** Shows the details of a member. */
  readonly onOpen?: (member: PkiItem) => void;
}

/** Lists a certificate chain from the root down to the shown certificate, with verdicts and reasons. */
export function CertificateChainList({ chain, shown = chain?.[0]?.hash, onOpen }: CertificateChainListProps) {
  // Stays -1 while the chain is loading, and also if the chain is empty or lacks `shown`; in the
  // last two cases the list is empty and has no placeholder.
  const place = chain?.findIndex(({ hash }) => hash === shown) ?? -1;
  // For the chain [leaf, intermediate, root] with the intermediate shown, `place` is 1 and the
  // result is [root, intermediate], indented by 0 and 26px. Any `place` other than -1 implies a
  // defined chain, hence the assertion. Both calls return new arrays, so the prop keeps its order.
  const members = place === -1 ? [] : chain!.slice(place).toReversed();
  return (
    <PanelSection title="Цепочка сертификации">
      <List aria-busy={!chain}>
        {!chain && <Waiting />}
        {members.map((member, level) => {
          // The slice starts at the shown certificate, so after the reversal it is the last
          // member.
          const isShown = level === members.length - 1;
          const content = (
            <>
              <CertificateCategoryIcon
                category={member.category}
                status={member.status}
                isUnproven={member.isUnproven}
                size={20}
              />
              <span className="texts">
                <EllipsisText>{member.subjectFriendlyName}</EllipsisText>
                {verdict(member)}
                {member.status === false && member.reason && <span className="reason">{member.reason}</span>}
              </span>
            </>
          );
          // The shown row is plain even with `onOpen`, so a click can only lead to an issuer. The
          // cast is needed because the React style type does not know custom properties.
          return (
            <li key={member.hash} style={{ '--indent': `${level * STEP}px` } as React.CSSProperties}>
              {isShown || !onOpen ? (
                <div className={isShown ? 'member shown' : 'member'} aria-current={isShown || undefined}>
                  {content}
                </div>
              ) : (
                <button type="button" className="member" onClick={() => onOpen(member)}>
                  {content}
                  <ChevronRight size={18} aria-hidden />
                </button>
              )}
            </li>
          );
        })}
      </List>
    </PanelSection>
  );
}
