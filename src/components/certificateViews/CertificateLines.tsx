import { styled } from '@mui/material/styles';
import { isPast } from '../../shared/isPast';
import { shortTime } from '../../shared/shortTime';
import type { PkiItem } from '../../types/pkiItem';
import { CutText } from '../common/CutText';
import { CertificateIcon } from './CertificateIcon';

const Lines = styled('span')(({ theme: { look, palette, typography } }) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 16,
  '& .texts': { minWidth: 0 },
  '& .texts > * + *': { ...typography.caption, color: palette.text.secondary },
  '& .broken': { color: look.status.bad.textOnTint },
}));

/** Who has the certificate, who has issued it and until when it is good; for one that is not valid, why. */
export function CertificateLines({ certificate }: { readonly certificate: PkiItem }) {
  const { category, status, reason, subjectFriendlyName, issuerFriendlyName, notAfter } = certificate;
  return (
    <Lines>
      <CertificateIcon category={category} status={status} />
      <span className="texts">
        <CutText>{subjectFriendlyName}</CutText>
        <CutText>{issuerFriendlyName}</CutText>
        <CutText>
          {notAfter && (
            <span className={isPast(notAfter) ? 'broken' : undefined}>Годен до {shortTime(notAfter)}</span>
          )}
          {status === undefined && ' · Проверяется'}
          {status === false && ` · ${reason ?? 'Недействителен'}`}
        </CutText>
      </span>
    </Lines>
  );
}
