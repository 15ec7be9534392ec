import { type ReactNode, useState } from 'react';
import { closeCertificateInfo, openCertificateInfo } from '../../store/certificates/certificateInfo';
import { useAppDispatch } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { PanelBody } from '../common/layout';
import { PanelHead } from '../common/PanelHead';
import { CertificateChain } from './CertificateChain';
import { CertificateFacts } from './CertificateFacts';
import { CertificateIcon } from './CertificateIcon';
import { useCertificateChain } from './useCertificateChain';

interface CertificateInfoPanelProps {
  readonly certForRender: PkiItem;
  /** Of the tab that shows it. */
  readonly fullRoute: string;
  readonly closeButton?: ReactNode;
}

/** The details of a certificate, laid over the list in which it was opened. */
export function CertificateInfoPanel({ certForRender, fullRoute, closeButton }: CertificateInfoPanelProps) {
  const dispatch = useAppDispatch();
  // Its issuers are shown in the same panel: the way up is known by then.
  const [opened] = useState(certForRender);
  const chain = useCertificateChain(opened, fullRoute);
  const { category, status } = certForRender;
  return (
    <>
      <PanelHead
        title={status === false ? 'Сертификат не действителен' : 'Сертификат действителен'}
        picture={<CertificateIcon category={category} status={status} size={34} />}
        back={() => dispatch(closeCertificateInfo(fullRoute))}
      >
        {closeButton}
      </PanelHead>
      <PanelBody>
        <CertificateFacts certificate={certForRender} />
        {chain && (
          <CertificateChain
            chain={chain}
            shown={certForRender.hash}
            onOpen={(member) => dispatch(openCertificateInfo(fullRoute, member))}
          />
        )}
      </PanelBody>
    </>
  );
}
