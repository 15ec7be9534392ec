import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import {
  withStatusOrImportHint,
  withCurrentStatus,
  needsImport,
} from '../../store/certificates/withCurrentStatus';
import { useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateFacts } from './CertificateFacts';
import { CertificateLines } from './CertificateLines';
import { ChainCompositionList } from './ChainCompositionList';
import { MoreButton } from './MoreButton';
import { useCertificateChain } from './useCertificateChain';

const Card = styled('article')(({ theme: { look } }) => ({
  padding: 16,
  border: `1px solid ${look.line.strong}`,
  borderRadius: look.radius.small,
  '& + &': { marginTop: 12 },
  '& .foot': { display: 'flex', justifyContent: 'space-between', alignItems: 'center', marginLeft: 40 },
  '& .details': { marginTop: 16 },
}));

interface ContactCertificateCardProps {
  readonly certificate: PkiItem;
  /** Route of the tab that shows the card. */
  readonly fullRoute: string;
  /** Removes the certificate from the contact. Set only in the contact editor. */
  readonly onRemove?: () => void;
}

/** Card for one certificate of a contact. Its details are folded at first. */
export function ContactCertificateCard({ certificate, fullRoute, onRemove }: ContactCertificateCardProps) {
  const [isOpen, setIsOpen] = useState(false);
  // A certificate that has to be imported first has no chain. An attempt to load one would only show an error, and the card
  // already says what is wrong.
  const isMissing = useAppSelector((state) => needsImport(state, certificate));
  const chain = useCertificateChain(isMissing ? undefined : certificate, fullRoute);
  const { status, reason, isUnproven } = useAppSelector((state) =>
    chain?.[0] ? withCurrentStatus(state, chain[0]) : withStatusOrImportHint(state, certificate),
  );
  return (
    <Card aria-label={certificate.subjectFriendlyName}>
      <CertificateLines certificate={{ ...certificate, status, reason, isUnproven }} isInCard />
      <div className="foot">
        <MoreButton isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} />
        {onRemove && (
          <Button variant="text" startIcon={<Trash2 size={18} />} onClick={onRemove}>
            Удалить
          </Button>
        )}
      </div>
      {isOpen && (
        <div className="details">
          <CertificateFacts certificate={certificate} labelWidth={140} isCompact />
          <ChainCompositionList certChain={chain} />
        </div>
      )}
    </Card>
  );
}
