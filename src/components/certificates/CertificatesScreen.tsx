/*
 * Arranges the certificate screen around one store value, `menuChoosed`. It decides which table is
 * drawn, and it is also the key under which the side panel finds the selected row. The key section
 * brings its own toolbar and panel, so the ones used here are drawn only for the other sections.
 * Without a provider the menu and the toolbar are left out, while the table stays.
 */
import { useAppSelector } from '../../store/state';
import { selectIsProviderMissing } from '../../store/user/selectors';
import { CertificateDetailsView } from '../certificateViews/CertificateDetailsView';
import { DetailsPanel } from '../common/panels/DetailsPanel';
import { SideBySide, Stacked } from '../common/layout';
import { SectionDrawer } from '../common/panels/SectionDrawer';
import { useTabRoute } from '../shell/tabPlace';
import { CertificateMenu } from './CertificateMenu';
import { CertificateTable } from './CertificateTable';
import { CertificateToolbar } from './CertificateToolbar';
import { KeyContainersTable } from './containers/KeyContainersTable';
import { CrlInfoPanel } from './CrlInfoPanel';
import { CrlTable } from './CrlTable';

/** Certificates, revocation lists, requests and keys, each kind in a section of its own. */
export function CertificatesScreen() {
  const isProviderMissing = useAppSelector(selectIsProviderMissing);
  const section = useAppSelector(({ certificate }) => certificate.menuChoosed);
  return (
    <SideBySide>
      {!isProviderMissing && (
        <SectionDrawer>
          <CertificateMenu />
        </SectionDrawer>
      )}
      <Stacked>
        {section === 'KEYS' ? (
          <KeyContainersTable />
        ) : (
          <>
            {!isProviderMissing && <CertificateToolbar />}
            <SideBySide>
              {section === 'CRL' ? <CrlTable /> : <CertificateTable />}
              <CertificateSidePanel />
            </SideBySide>
          </>
        )}
      </Stacked>
    </SideBySide>
  );
}

/** Details of the selected row. A toolbar button shows and hides the panel. */
function CertificateSidePanel() {
  const route = useTabRoute();
  const isShown = useAppSelector(({ user }) => user.showRightPanel);
  // The selected id is kept per section. `find` gives undefined when nothing is selected or the
  // row has left the list. The type test below then fails, so an empty selection goes to
  // CertificateDetailsView and not to CrlInfoPanel.
  const selected = useAppSelector(({ certificate: { userCertsList, selectedCertId, menuChoosed } }) =>
    userCertsList.find(({ id }) => id === selectedCertId[menuChoosed]),
  );
  if (!isShown) return null;
  return (
    <DetailsPanel label="Сертификат">
      {selected?.type === 'CRL' ? (
        <CrlInfoPanel certificate={selected} />
      ) : (
        <CertificateDetailsView certsForRender={selected} fullRoute={route} />
      )}
    </DetailsPanel>
  );
}
