import type { ReactNode } from 'react';
import { shortTime } from '../../shared/dates';
import { isPast } from '../../shared/isPast';
import { asKnownNow } from '../../store/certificates/asKnownNow';
import { useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateCategoryIcon } from '../certificateViews/CertificateCategoryIcon';
import { CutText } from '../common/CutText';
import { ItemLine } from './ItemLine';

interface CertificateLineProps {
  readonly certificate: PkiItem;
  /** Icon buttons. */
  readonly children?: ReactNode;
}

/** A chosen certificate: whose it is, who has issued it, until when it is good, and why it is not. */
export function CertificateLine({ certificate, children }: CertificateLineProps) {
  const { category, status, reason, subjectFriendlyName, issuerFriendlyName, notAfter } = useAppSelector(
    (state) => asKnownNow(state, certificate),
  );
  return (
    <ItemLine>
      <CertificateCategoryIcon category={category} status={status} />
      <div className="texts">
        <CutText>{subjectFriendlyName}</CutText>
        <div className="note">
          <CutText>{issuerFriendlyName}</CutText>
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
