import { useState } from 'react';
import { subjectRows } from '../../shared/certificateNames';
import { timeInWords } from '../../shared/timeInWords';
import type { PkiItem } from '../../types/pkiItem';
import { Facts } from '../common/Facts';
import { PanelSection } from '../common/PanelSection';
import { detailRows } from './detailRows';
import { MoreButton } from './MoreButton';

interface CertificateFactsProps {
  readonly certificate: PkiItem;
  readonly labelWidth?: number;
  /** Stands in what has been unfolded already, below the line that tells until when it is good. */
  readonly isCompact?: boolean;
}

/** Owner, issuer and the certificate's own facts. What few people read is folded. */
export function CertificateFacts({
  certificate,
  labelWidth = 164,
  isCompact = false,
}: CertificateFactsProps) {
  const [isOpen, setOpen] = useState(isCompact);
  return (
    <>
      <PanelSection title="Владелец">
        <Facts labelWidth={labelWidth} rows={subjectRows(certificate)} />
      </PanelSection>
      <PanelSection title="Издатель">
        <Facts labelWidth={labelWidth} rows={[['Имя', certificate.issuerFriendlyName ?? '']]} />
      </PanelSection>
      <PanelSection title="Сертификат">
        <Facts
          labelWidth={labelWidth}
          rows={[
            ...(isCompact ? [] : [['Действителен c', timeInWords(certificate.notBefore)] as const]),
            ['Действителен до', timeInWords(certificate.notAfter)],
            ...(isOpen ? detailRows(certificate) : []),
          ]}
        />
        {!isCompact && <MoreButton isOpen={isOpen} onToggle={() => setOpen(!isOpen)} />}
      </PanelSection>
    </>
  );
}
