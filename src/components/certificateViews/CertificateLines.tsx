import { styled } from '@mui/material/styles';
import { shortTime } from '../../shared/text/dates';
import { isPast } from '../../shared/text/isPast';
import type { PkiItem } from '../../types/pkiItem';
import { EllipsisText } from '../common/text/EllipsisText';
import { CertificateCategoryIcon } from './CertificateCategoryIcon';
import { OwnerName } from './OwnerName';
import { verdictOf } from './verdictOf';

const Lines = styled('span')(({ theme: { look, palette, typography } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 16,
  '& .texts': { minWidth: 0 },
  '& .texts > * + *': { ...typography.caption, color: palette.text.secondary },
  '& .below > *, & .texts > *': { display: 'block' },
  // If the line is too long, only the issuer's name is cut, not the date.
  '& .texts > .beside': { display: 'flex', whiteSpace: 'pre' },
  '& .beside > * + *::before': { content: '" · "', color: palette.text.secondary },
  '& .broken': { color: look.status.bad.textOnTint },
}));

interface CertificateLinesProps {
  readonly certificate: PkiItem;
  /** For narrow cards: issuer and date are on separate lines. */
  readonly isInCard?: boolean;
  /** Warning about a valid certificate, for example that it is not for encryption. */
  readonly remark?: string;
}

/** Shows owner, issuer and expiry date of a certificate, and the reason if it is not valid. */
export function CertificateLines({ certificate, isInCard = false, remark }: CertificateLinesProps) {
  const { category, status, isUnproven, issuerFriendlyName, notAfter } = certificate;
  const verdict = status ? remark : verdictOf(certificate);
  return (
    <Lines>
      <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} />
      <span className="texts">
        <EllipsisText>
          <OwnerName certificate={certificate} />
        </EllipsisText>
        <span className={isInCard ? 'below' : 'beside'}>
          <EllipsisText>{issuerFriendlyName}</EllipsisText>
          {notAfter && (
            <span className={isPast(notAfter) ? 'broken' : undefined}>Годен до {shortTime(notAfter)}</span>
          )}
        </span>
        {verdict && (isInCard ? <span>{verdict}</span> : <EllipsisText>{verdict}</EllipsisText>)}
      </span>
    </Lines>
  );
}
