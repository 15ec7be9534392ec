import { useState } from 'react';
import { OIDs } from '../../constants/certificateNames';
import { subjectRows } from '../../shared/certificateNames';
import { timeInWords } from '../../shared/timeInWords';
import type { PkiItem } from '../../types/pkiItem';
import { Facts } from '../common/Facts';
import { PanelSection } from '../common/PanelSection';
import { MoreButton } from './MoreButton';

type Row = readonly [label: string, value: string];

const algorithm = (label: string, oid = ''): Row[] => (Object.hasOwn(OIDs, oid) ? [[label, OIDs[oid]!]] : []);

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
  const details: readonly Row[] = [
    ['Серийный номер', certificate.serial ?? ''],
    ...algorithm('Алгоритм подписи', certificate.signatureAlgorithm),
    ...algorithm('Алгоритм открытого ключа', certificate.publicKeyAlgorithm),
    ...algorithm('Хэш-алгоритм подписи', certificate.signatureDigestAlgorithm),
    ['Отпечаток', certificate.hash ?? ''],
    ['Закрытый ключ', certificate.key ? 'Присутствует' : 'Отсутствует'],
  ];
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
            ...(isOpen ? details : []),
          ]}
        />
        {!isCompact && <MoreButton isOpen={isOpen} onToggle={() => setOpen(!isOpen)} />}
      </PanelSection>
    </>
  );
}
