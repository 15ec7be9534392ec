import { type ReactNode, useState } from 'react';
import { subjectRows } from '../../shared/certificates/certificateNames';
import { longTime } from '../../shared/text/dates';
import type { PkiItem } from '../../types/pkiItem';
import { Facts } from '../common/panels/Facts';
import { PanelSection } from '../common/panels/PanelSection';
import { detailRows } from './detailRows';
import { ExpiryDate } from './ExpiryDate';
import { MoreButton } from './MoreButton';

interface CertificateFactsProps {
  readonly certificate: PkiItem;
  readonly labelWidth?: number;
  /** For contact cards, where the user has already unfolded the details: shows all rows except the start of validity. */
  readonly isCompact?: boolean;
}

/** Lists owner, issuer and properties of a certificate. Less important rows are folded at first. */
export function CertificateFacts({
  certificate,
  labelWidth = 164,
  isCompact = false,
}: CertificateFactsProps) {
  const [isOpen, setOpen] = useState(isCompact);
  // A request is stored with a self-signed certificate that is valid for one minute, so its issuer and dates mean nothing.
  const isRequest = certificate.category === 'Request';
  const { notBefore, notAfter } = certificate;
  const validity: readonly (readonly [label: string, value: ReactNode])[] = [
    ['Действителен c', longTime(notBefore)],
    ['Действителен до', notAfter && <ExpiryDate moment={notAfter} format={longTime} />],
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
