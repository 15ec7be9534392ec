/*
 * Shows the certificate selected in a list and lets the user move from it to its issuers. The
 * opened issuer is kept in the store under the route, while local state remembers from which
 * selection it was opened; the issuer is shown only while the two belong together. Meanwhile the
 * details of the selected certificate are hidden rather than removed, so the key test result and
 * unfolded rows are still there on return. One loaded chain serves the heading, the list, the
 * printed report and the issuer panel.
 */
import { FlaskConical, Printer } from 'lucide-react';
import { Activity, useState } from 'react';
import { withCurrentStatus } from '../../store/certificates/withCurrentStatus';
import { openCertificateInfo } from '../../store/certificates/certificateInfo';
import { requestMain } from '../../store/requests/requestMain';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { notifyFailure } from '../../store/user/notifyFailure';
import type { KeyTestResult } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { AppIconButton } from '../common/actions/AppIconButton';
import { PanelBody } from '../common/layout';
import { printReport } from '../printing/printReport';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { CertificateChainList } from './CertificateChainList';
import { CertificateFacts } from './CertificateFacts';
import { CertificateHead } from './CertificateHead';
import { CertificateInfoPanel } from './CertificateInfoPanel';
import { KeyTestLine } from './KeyTestLine';
import { RefreshButton } from './RefreshButton';
import { useCertificateChain } from './useCertificateChain';
import { useOpenedInfo } from './useOpenedInfo';

interface CertificateDetailsViewProps {
  /** The certificate selected in the list. */
  readonly certsForRender?: PkiItem;
  /** Route of the tab that shows the panel. */
  readonly fullRoute: string;
}

/** Details of the certificate selected in a list. A click on an issuer shows the details of the issuer instead. */
export function CertificateDetailsView({ certsForRender, fullRoute }: CertificateDetailsViewProps) {
  const dispatch = useAppDispatch();
  const chain = useCertificateChain(certsForRender, fullRoute);
  // Hash of the certificate that was selected when an issuer was opened, not the hash of the
  // issuer.
  const [openedFrom, setOpenedFrom] = useState<string>();
  // Without the first test, two undefined values would count as the same. If an issuer is opened
  // from A and then B is selected, this turns false and the state is reset during rendering; the
  // condition below is then false, so rendering does not loop. Selecting A again later does not
  // bring the issuer back.
  const isSame = openedFrom !== undefined && openedFrom === certsForRender?.hash;
  // Closes the details of an issuer when another certificate is selected.
  if (openedFrom !== undefined && !isSame) setOpenedFrom(undefined);
  const info = useOpenedInfo(fullRoute);
  // Ignores an entry of this route that was not opened from the current selection.
  const opened = isSame ? info : undefined;
  // Has to stay below the hooks, which React needs in the same order on every render.
  if (!certsForRender) return <EmptyTabPlaceholder tab="certificateInfo" />;
  return (
    <>
      <Activity mode={opened ? 'hidden' : 'visible'}>
        {/* When another certificate is selected, the new `key` makes React discard the result of the private key test. */}
        <DetailsHead key={certsForRender.hash} certificate={certsForRender} chain={chain} route={fullRoute} />
        <PanelBody>
          <CertificateFacts certificate={certsForRender} />
          {/* A request has no issuer yet. */}
          {certsForRender.category !== 'Request' && (
            <CertificateChainList
              chain={chain}
              onOpen={(issuer) => {
                // Both calls are needed: without this one, the issuer put into the store would be
                // ignored. Further clicks inside the issuer panel change only the store, so the
                // selected certificate remains the starting point.
                setOpenedFrom(certsForRender.hash);
                dispatch(openCertificateInfo(fullRoute, issuer));
              }}
            />
          )}
        </PanelBody>
      </Activity>
      {opened && <CertificateInfoPanel certForRender={opened} certChain={chain} fullRoute={fullRoute} />}
    </>
  );
}

interface DetailsHeadProps {
  readonly certificate: PkiItem;
  readonly chain: readonly PkiItem[] | undefined;
  readonly route: string;
}

function DetailsHead({ certificate, chain, route }: DetailsHeadProps) {
  const dispatch = useAppDispatch();
  // The first member of the chain is the certificate itself, so it is preferred once loaded; until
  // then the certificate from the list is used.
  const { status, reason, isUnproven } = useAppSelector((state) =>
    withCurrentStatus(state, chain?.[0] ?? certificate),
  );
  // Replaces just the three status fields. The heading and the report get this copy, while the key
  // test gets the original `certificate`.
  const checked = { ...certificate, status, reason, isUnproven };
  const [keyTest, setKeyTest] = useState<KeyTestResult>();
  const [isTesting, setIsTesting] = useState(false);

  // The button is disabled during a test, and the old result is cleared first so that it does not
  // stay visible beside the new run. If another certificate is selected meanwhile, this component
  // is replaced through its `key` and the late result is dropped, but a failure is still reported
  // to the route.
  async function testKey(): Promise<void> {
    setIsTesting(true);
    setKeyTest(undefined);
    try {
      setKeyTest(await requestMain('privateKeyContainerTest', certificate));
    } catch (error) {
      dispatch(notifyFailure(route, error));
    } finally {
      // Runs after a failure too; otherwise the button would stay disabled.
      setIsTesting(false);
    }
  }

  // A missing status reads as still being checked until the chain is there, and as not checked
  // afterwards. Printing waits for the chain because the report includes it.
  return (
    <>
      {keyTest && <KeyTestLine result={keyTest} close={() => setKeyTest(undefined)} />}
      <CertificateHead certificate={checked} notValid="недействителен" isChecked={chain !== undefined}>
        {chain && (
          <AppIconButton
            title="Печать"
            icon={<Printer />}
            clickAction={() => dispatch(printReport(route, { selectedCert: { ...checked, chain } }))}
          />
        )}
        {certificate.key && (
          <AppIconButton
            title="Протестировать"
            icon={<FlaskConical />}
            disabled={isTesting}
            clickAction={() => void testKey()}
          />
        )}
        <RefreshButton />
      </CertificateHead>
    </>
  );
}
