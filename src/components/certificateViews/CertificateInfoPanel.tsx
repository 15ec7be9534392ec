import { ExternalLink } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { withCurrentStatus } from '../../store/certificates/withCurrentStatus';
import { closeCertificateInfo, openCertificateInfo } from '../../store/certificates/certificateInfo';
import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { PkiItem } from '../../types/pkiItem';
import { AppIconButton } from '../common/actions/AppIconButton';
import { PanelBody } from '../common/layout';
import { CertificateChainList } from './CertificateChainList';
import { CertificateFacts } from './CertificateFacts';
import { CertificateHead } from './CertificateHead';
import { RefreshButton } from './RefreshButton';
import { SaveToAddressBookMenu } from './SaveToAddressBookMenu';
import { useCertificateChain } from './useCertificateChain';

interface CertificateInfoPanelProps {
  readonly certForRender: PkiItem;
  /** Route of the tab that shows the panel. */
  readonly fullRoute: string;
  /** Chain of the certificate. If omitted, the panel loads it. */
  readonly certChain?: readonly PkiItem[];
  /** The certificate came with a letter, so the panel offers to save it among those of other users. */
  readonly isCertFromMailSign?: boolean;
  /** Close button of the surrounding panel. */
  readonly closeButton?: ReactNode;
}

/**
 * Details of a certificate, shown over the view that has called `openCertificateInfo`. A click on an issuer shows the details of
 * the issuer instead; the back button returns to the view.
 */
export function CertificateInfoPanel({
  certForRender,
  fullRoute,
  certChain,
  isCertFromMailSign,
  closeButton,
}: CertificateInfoPanelProps) {
  const dispatch = useAppDispatch();
  const [opened] = useState(certForRender);
  const found = useCertificateChain(certChain ? undefined : opened, fullRoute);
  const chain = certChain ?? found;
  const known = useAppSelector((state) => withCurrentStatus(state, certForRender));
  const { status, reason, isUnproven } = chain?.find(({ hash }) => hash === certForRender.hash) ?? known;
  return (
    <>
      <CertificateHead
        certificate={{ ...certForRender, status, reason, isUnproven }}
        notValid="не действителен"
        isChecked={chain !== undefined}
        back={() => dispatch(closeCertificateInfo(fullRoute))}
      >
        {isCertFromMailSign ? (
          <SaveToAddressBookMenu certificate={certForRender} route={fullRoute} />
        ) : (
          <>
            <RefreshButton />
            <SystemViewerButton certificate={certForRender} route={fullRoute} />
          </>
        )}
        {closeButton}
      </CertificateHead>
      <PanelBody>
        <CertificateFacts certificate={certForRender} />
        {certForRender.type !== 'CRL' && (
          <CertificateChainList
            chain={chain}
            shown={certForRender.hash}
            onOpen={(issuer) => dispatch(openCertificateInfo(fullRoute, issuer))}
          />
        )}
      </PanelBody>
    </>
  );
}

/** Opens the certificate in the viewer of Windows. Other systems have no such viewer, so the button is hidden there. */
function SystemViewerButton({
  certificate,
  route,
}: {
  readonly certificate: PkiItem;
  readonly route: string;
}) {
  const dispatch = useAppDispatch();
  const platform = useAppSelector(({ user }) => user.aboutInfo.systemInfo.platform);
  if (platform !== 'win32') return null;
  return (
    <AppIconButton
      title="В новой вкладке"
      icon={<ExternalLink />}
      clickAction={() =>
        void dispatch(withFailureNotice(route, () => requestMain('viewCertificate', certificate)))
      }
    />
  );
}
