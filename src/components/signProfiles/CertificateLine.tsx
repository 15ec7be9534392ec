/*
 * Renders one chosen certificate as a line with icon, owner, issuer and expiry date. The given
 * item first passes through withStatusOrImportHint with the store state, and the icon, texts and
 * colours are then drawn from that result. Callers append their own buttons as children, so the
 * line itself changes nothing.
 */
import type { ReactNode } from 'react';
import { shortTime } from '../../shared/text/dates';
import { isPast } from '../../shared/text/isPast';
import { withStatusOrImportHint } from '../../store/certificates/withCurrentStatus';
import { useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateCategoryIcon } from '../certificateViews/CertificateCategoryIcon';
import { OwnerName } from '../certificateViews/OwnerName';
import { EllipsisText } from '../common/text/EllipsisText';
import { ItemLine } from './ItemLine';

interface CertificateLineProps {
  readonly certificate: PkiItem;
  /** Icon buttons at the end of the line. */
  readonly children?: ReactNode;
}

/** Shows owner, issuer and expiry date of a chosen certificate, and the reason if it is not valid. */
export function CertificateLine({ certificate, children }: CertificateLineProps) {
  // Read the displayed fields from this result, not from the prop, or the line would miss what the
  // store adds.
  const known = useAppSelector((state) => withStatusOrImportHint(state, certificate));
  const { category, status, isUnproven, reason, issuerFriendlyName, notAfter } = known;
  // The date span may not shrink, so a long issuer name gives way first. The reason appears for a
  // status of exactly false; an undefined status shows none.
  return (
    <ItemLine>
      <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} />
      <div className="texts">
        <EllipsisText>
          <OwnerName certificate={known} />
        </EllipsisText>
        <div className="note">
          <EllipsisText>{issuerFriendlyName}</EllipsisText>
          {notAfter && (
            <span style={{ flexShrink: 0, whiteSpace: 'pre' }}>
              {' · '}
              <span className={isPast(notAfter) ? 'broken' : undefined}>Годен до {shortTime(notAfter)}</span>
            </span>
          )}
        </div>
        {status === false && <div className="note">{reason ?? 'Сертификат недействителен'}</div>}
      </div>
      {children}
    </ItemLine>
  );
}
