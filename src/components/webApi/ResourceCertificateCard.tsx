/*
 * Summarises the server certificate of a web service and unfolds its details on demand. The
 * validity check drives the icon, the colours and the verdict, and the reason is added only when
 * the check fails. A service without a certificate still gets a card, but with no button to unfold
 * it. Once unfolded, the card lists the certificate's facts and its chain, where `onOpen` is
 * handed on for the issuers.
 */
import { styled } from '@mui/material/styles';
import { Cloud, CloudOff } from 'lucide-react';
import { useState } from 'react';
import { readableNames } from '../../shared/text/readableNames';
import type { PkiItem } from '../../types/pkiItem';
import type { TrustedServiceRecord } from '../../types/trustedService';
import { CertificateChainList } from '../certificateViews/CertificateChainList';
import { MoreButton } from '../certificateViews/MoreButton';
import { EllipsisText } from '../common/text/EllipsisText';
import { Facts } from '../common/panels/Facts';
import { PanelSection } from '../common/panels/PanelSection';
import { serviceCertificateRows } from './serviceCertificateRows';
import { isServiceCertificateValid, whyServiceCertificateInvalid } from './resourceVerdict';

/**
 * The base colours are those of an invalid certificate, and the extra class `valid` overrides
 * them. A missing class therefore shows the negative state, not the positive one.
 */
const Card = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  gap: 12,
  '& > .picture': {
    flexShrink: 0,
    display: 'grid',
    placeItems: 'center',
    width: 34,
    height: 34,
    borderRadius: '50%',
    color: palette.background.paper,
    backgroundColor: look.certificate.invalid,
    '&.valid': { backgroundColor: look.status.good.text },
  },
  '& > .texts': { minWidth: 0 },
  '& .note': { ...typography.caption, color: palette.text.secondary },
  '& .verdict': { color: look.status.bad.text },
  '& .verdict.valid': { color: look.status.good.text },
}));

interface ResourceCertificateCardProps {
  /**
   * The name, the certificate and the chain are all taken from this record; nothing is loaded
   * here.
   */
  readonly service: TrustedServiceRecord;
  /** Shows the details of an issuer. */
  readonly onOpen?: (issuer: PkiItem) => void;
}

/** Shows the server certificate that identifies a web service. */
export function ResourceCertificateCard({ service, onOpen }: ResourceCertificateCardProps) {
  const { name, certificate, chain } = service;
  // Survives a change of `service` while the card stays mounted, which is why the details below
  // also test `certificate` before they are shown.
  const [isOpen, setIsOpen] = useState(false);
  const isValid = isServiceCertificateValid(certificate);
  const Icon = isValid ? Cloud : CloudOff;
  // With 'valid' the class names become "picture valid" and "verdict valid"; with the empty string
  // only the base rules apply.
  const state = isValid ? 'valid' : '';
  return (
    <>
      <Card>
        <span className={`picture ${state}`}>
          <Icon size={18} aria-hidden />
        </span>
        <div className="texts">
          <EllipsisText>{readableNames(name)}</EllipsisText>
          <EllipsisText className="note">{certificate?.issuerFriendlyName}</EllipsisText>
          <div className={`verdict ${state}`}>Сертификат {isValid ? 'действителен' : 'недействителен'}</div>
          {!isValid && <div className="note">{whyServiceCertificateInvalid(certificate)}</div>}
          {certificate && <MoreButton isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} />}
        </div>
      </Card>
      {isOpen && certificate && (
        <div style={{ marginTop: 24 }}>
          <PanelSection title="Сведения о сертификате">
            <Facts labelWidth={164} rows={serviceCertificateRows(certificate)} />
          </PanelSection>
          <CertificateChainList chain={chain} onOpen={onOpen} />
        </div>
      )}
    </>
  );
}
