import { useState } from 'react';
import { subjectRows } from '../../shared/certificates/certificateNames';
import { longTime } from '../../shared/text/dates';
import type { PkiItem } from '../../types/pkiItem';
import { Facts } from '../common/panels/Facts';
import { PanelSection } from '../common/panels/PanelSection';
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
  // It is listed under a certificate of a minute that signs itself: issuer and dates of that mean nothing.
  const isRequest = certificate.category === 'Request';
  const validity: readonly (readonly [label: string, value: string])[] = [
    ['Действителен c', longTime(certificate.notBefore)],
    ['Действителен до', longTime(certificate.notAfter)],
  ];
  return (
    <>
      <PanelSection title="Владелец">
        <Facts labelWidth={labelWidth} rows={subjectRows(certificate)} />
      </PanelSection>
      {!isRequest && (
        <PanelSection title="Издатель">
          <Facts labelWidth={labelWidth} rows={[['Имя', certificate.issuerFriendlyName ?? '']]} />
        </PanelSection>
      )}
      <PanelSection title="Сертификат">
        <Facts
          labelWidth={labelWidth}
          rows={[
            ...(isRequest ? [] : validity.slice(isCompact ? 1 : 0)),
            ...(isOpen || isRequest ? detailRows(certificate) : []),
          ]}
        />
        {!isCompact && !isRequest && <MoreButton isOpen={isOpen} onToggle={() => setOpen(!isOpen)} />}
      </PanelSection>
    </>
  );
}
