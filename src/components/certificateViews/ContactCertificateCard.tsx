import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { asKeptNow, withCurrentStatus, isNotInStore } from '../../store/certificates/withCurrentStatus';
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
  /** Of the tab that shows it. */
  readonly fullRoute: string;
  /** Takes it from the contact that is being edited. */
  readonly onRemove?: () => void;
}

/** One certificate of a contact, whose details unfold. */
export function ContactCertificateCard({ certificate, fullRoute, onRemove }: ContactCertificateCardProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Of one that has to be imported first there is no chain, and the card says so itself: nobody needs a failure besides.
  const isMissing = useAppSelector((state) => isNotInStore(state, certificate));
  const chain = useCertificateChain(isMissing ? undefined : certificate, fullRoute);
  const { status, reason, isUnproven } = useAppSelector((state) =>
    chain?.[0] ? withCurrentStatus(state, chain[0]) : asKeptNow(state, certificate),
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
