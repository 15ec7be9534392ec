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
  // The issuer's name gives way first.
  '& .texts > .beside': { display: 'flex', whiteSpace: 'pre' },
  '& .beside > * + *::before': { content: '" · "', color: palette.text.secondary },
  '& .broken': { color: look.status.bad.textOnTint },
}));

interface CertificateLinesProps {
  readonly certificate: PkiItem;
  /** Narrower than a row: issuer and date get lines of their own. */
  readonly isInCard?: boolean;
  /** What speaks against choosing it although it is valid. */
  readonly remark?: string;
}

/** Who has the certificate, who has issued it and until when it is good; for one that is not valid, why. */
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
