import type { ReactNode } from 'react';
import type { PkiItem } from '../../types/pkiItem';
import { PanelHead } from '../common/panels/PanelHead';
import { CertificateCategoryIcon } from './CertificateCategoryIcon';

interface CertificateHeadProps {
  /** The certificate with its current status. */
  readonly certificate: PkiItem;
  /** End of the title if the certificate is invalid: "недействителен". */
  readonly notValid: string;
  /** The check has ended, even if it has failed. */
  readonly isChecked: boolean;
  readonly back?: () => void;
  readonly children: ReactNode;
}

/** Says whether the certificate is valid, and why not. */
export function CertificateHead({
  certificate: { category, status, reason, isUnproven },
  notValid,
  isChecked,
  back,
  children,
}: CertificateHeadProps) {
  const unknown = isChecked ? 'не проверен' : 'проверяется';
  const broken = isUnproven ? 'не проверен' : notValid;
  const verdict = status === undefined ? unknown : status ? 'действителен' : broken;
  const isRequest = category === 'Request';
  return (
    <PanelHead
      title={isRequest ? 'Запрос создан' : `Сертификат ${verdict}`}
      note={!isRequest && status === false && reason}
      picture={
        <CertificateCategoryIcon category={category} status={status} isUnproven={isUnproven} size={34} />
      }
      back={back}
    >
      {children}
    </PanelHead>
  );
}
